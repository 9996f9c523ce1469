/** A stored time where the user sits. One without a zone is in UTC. */
export function formatTime(stored: string): string {
  const time = new Date(stored.includes('T') ? stored : `${stored.replace(' ', 'T')}Z`)
  return Number.isNaN(time.getTime()) ? stored : time.toLocaleString('zh-CN', { hourCycle: 'h23' })
}
