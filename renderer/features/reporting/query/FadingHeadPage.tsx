/*
 * Draws the same buttons twice, in the page's head and in a pinned bar, and blends from one to the
 * other by a single number. That number runs from 0 at the top to 1 once the page has scrolled far
 * enough.
 */
import { type ReactNode, useState } from 'react'
import { Page, PageHead, Toolbar } from '../../../ui/index.ts'

/**
 * The blend is complete after this distance: at 60 px fade is 0.5, so both sets are half visible
 * and the bar sits 5 px above its place.
 */
const FADE_SCROLL_PX = 120
const MOVES = 'transition-[opacity,translate] duration-180 motion-reduce:transition-none'

export interface FadingHeadPageProps {
  title: string
  note: string
  buttons: ReactNode
  children: ReactNode
}

/** A page whose buttons stay at hand: as its head scrolls away, they appear in a bar pinned to the top. */
export function FadingHeadPage({ title, note, buttons, children }: FadingHeadPageProps) {
  // The bar is inert up to 0.05, or 6 px, so that barely visible buttons take no clicks or focus.
  // Its wrapper has no height and so does not push the head down.
  const [fade, setFade] = useState(0)
  return (
    <Page
      onScroll={({ currentTarget }) =>
        setFade(Math.min(1, Math.max(0, currentTarget.scrollTop / FADE_SCROLL_PX)))
      }
    >
      <div className="sticky top-0 z-20 -mb-3 flex h-0 shrink-0 items-start justify-end">
        <Toolbar
          inert={fade <= 0.05}
          className={`rounded-panel bg-sheet p-2 shadow-popup ${MOVES}`}
          style={{
            opacity: fade,
            translate: `0 ${-10 * (1 - fade)}px`,
            visibility: fade ? 'visible' : 'hidden',
          }}
        >
          {buttons}
        </Toolbar>
      </div>
      <div
        className={`flex shrink-0 flex-col gap-3 ${MOVES}`}
        style={{ opacity: 1 - fade, translate: `0 ${-14 * fade}px` }}
      >
        <PageHead title={title} note={note} />
        <Toolbar>{buttons}</Toolbar>
      </div>
      {children}
    </Page>
  )
}
