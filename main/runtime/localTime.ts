/** Local time as YYYY-MM-DD HH:mm:ss, for people. */
export function formatLocalDateTime(date = new Date()): string {
  const pad = (value: number, width = 2) => String(value).padStart(width, '0')
  const day = [pad(date.getFullYear(), 4), pad(date.getMonth() + 1), pad(date.getDate())].join('-')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => pad(part)).join(':')}`
}

/** The local day as YYYY-MM-DD. */
export function formatLocalDate(date = new Date()): string {
  return formatLocalDateTime(date).slice(0, 10)
}
