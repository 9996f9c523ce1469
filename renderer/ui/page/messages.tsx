import { CircleAlert, CircleCheck, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { classes } from '../classes.ts'

export type MessageTone = 'good' | 'bad' | 'waiting' | 'neutral'

export interface Message {
  tone: MessageTone
  text: string
}

/** One line that tells how the last action ended. It keeps its room while there is nothing to tell. */
export function MessageLine({ message, className }: { message: Message | null; className?: string }) {
  return (
    <p
      role="status"
      aria-live={message?.tone === 'bad' ? 'assertive' : 'polite'}
      className={classes('min-h-5 text-body', message && TEXT_TONES[message.tone], className)}
    >
      {message?.text}
    </p>
  )
}

export interface NoticeProps {
  tone: MessageTone
  /** A way on, such as a button "重试". */
  action?: ReactNode
  className?: string
  children: ReactNode
}

/** A state that stays until something is done about it: a closed period, a failed load. */
export function Notice({ tone, action, className, children }: NoticeProps) {
  const Icon = ICONS[tone]
  return (
    <div
      role={tone === 'bad' ? 'alert' : 'status'}
      className={classes(
        'flex min-h-9 items-center gap-2.5 rounded-control py-0.5 pr-1 pl-3 text-body',
        GROUND_TONES[tone],
        TEXT_TONES[tone],
        className,
      )}
    >
      {Icon && <Icon size={16} className="shrink-0" aria-hidden />}
      <span className="min-w-0 py-1.5 pr-2">{children}</span>
      {action}
    </div>
  )
}

const ICONS = { good: CircleCheck, bad: CircleAlert, waiting: TriangleAlert, neutral: undefined }

const TEXT_TONES: Record<MessageTone, string> = {
  good: 'text-good',
  bad: 'text-bad',
  waiting: 'text-waiting',
  neutral: 'text-muted',
}

const GROUND_TONES: Record<MessageTone, string> = {
  good: 'bg-good-weak',
  bad: 'bg-bad-weak',
  waiting: 'bg-waiting-weak',
  neutral: 'bg-ground',
}
