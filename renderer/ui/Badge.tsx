/*
 * Draws a small rounded label whose colours follow its tone, neutral unless one is given.
 */
import type { ReactNode } from 'react'
import { classes } from './classes.ts'

export type BadgeTone = 'neutral' | 'good' | 'current' | 'bad' | 'waiting'

/** A state in one word. */
export function Badge({ tone = 'neutral', children }: { tone?: BadgeTone; children: ReactNode }) {
  return (
    <span
      className={classes(
        'inline-flex h-[22px] shrink-0 items-center rounded-full border px-2 text-note whitespace-nowrap',
        TONES[tone],
      )}
    >
      {children}
    </span>
  )
}

/**
 * Being a `Record`, it must name every tone: a new `BadgeTone` without classes here doesn't
 * compile. Border, ground and text colour change together.
 */
const TONES: Record<BadgeTone, string> = {
  neutral: 'border-edge bg-sheet text-muted',
  good: 'border-good/35 bg-good-weak text-good',
  current: 'border-accent/35 bg-accent-weak text-accent',
  bad: 'border-bad/35 bg-bad-weak text-bad',
  waiting: 'border-waiting/35 bg-waiting-weak text-waiting',
}
