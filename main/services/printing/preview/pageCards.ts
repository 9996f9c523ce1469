import type { PrintPreviewModel } from '../../../../shared/contracts/requests/print.ts'
import type { fitText } from '../pages/fitText.ts'

/**
 * Runs in the preview page, from its own source. Answers the function that shows a model's pages. A card's text is
 * fitted when the card comes into sight, and on every card before printing.
 */
export function preparePageCards(fitTexts: typeof fitText): (model: PrintPreviewModel) => void {
  const list = document.getElementById('page-list')!
  const inSight = new Set<Element>()
  const watch = new IntersectionObserver(
    (changes) => {
      for (const { target, isIntersecting } of changes) {
        if (isIntersecting) fitTexts([target])
        inSight[isIntersecting ? 'add' : 'delete'](target)
      }
    },
    { root: list.parentElement, rootMargin: '50%' },
  )
  addEventListener('resize', () => fitTexts(inSight))
  // The paper must show what was measured, also on the cards that nobody has looked at. They are laid out a few at a
  // time, so that the browser never holds all of them for the screen as well as for the paper.
  addEventListener('beforeprint', () => {
    const waiting = [...list.children]
    while (waiting.length > 0) {
      const cards = waiting.splice(0, 50)
      for (const card of cards) card.classList.add('is-laid-out')
      fitTexts(cards)
      for (const card of cards) markRoomForEmptyFrame(card)
      for (const card of cards) card.classList.remove('is-laid-out')
    }
  })

  /** Below a long voucher, a wide gap or on turned paper the empty frame would take a sheet of its own. */
  function markRoomForEmptyFrame(card: Element): void {
    const frame = card.querySelector('.voucher-sheet-empty')
    if (!frame) return
    const { minHeight, paddingTop } = getComputedStyle(frame.closest('.print-segment')!)
    const room = Number.parseFloat(minHeight) - 2 * Number.parseFloat(paddingTop)
    // The paper's height is rounded, so the last pixels can't be counted on.
    frame.classList.toggle('has-room', frame.parentElement!.offsetHeight + 2 < room)
  }

  return ({ pages, pageCount, settings }) => {
    watch.disconnect()
    inSight.clear()
    list.className = `page-list orientation-${settings.orientation}`
    list.innerHTML = pages
      .map(({ pageNumber, pageHtml }) => {
        const label = `<div class="page-label">第 ${pageNumber} / ${pageCount} 页</div>`
        return `<div class="page-card" data-page-number="${pageNumber}">${label}${pageHtml}</div>`
      })
      .join('')
    for (const card of list.children) watch.observe(card)
  }
}
