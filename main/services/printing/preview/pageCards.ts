import type { PrintPreviewModel } from '../../../../shared/contracts/requests/print.ts'
import type { fitText } from '../pages/fitText.ts'

/**
 * Runs in the preview page, from its own source. Answers the function that shows a model's pages. A card's text is
 * fitted when the card comes into sight, and before printing on every card that may need it.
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
  // Words wrap, and their cells grow with them: only a long amount can be too large for its cell. Laying every card out
  // for the screen first would double the time and the memory of printing.
  addEventListener('beforeprint', () => {
    const alwaysFits = '99,999,999.99'
    const cards = [...list.children].filter((card) =>
      [...card.querySelectorAll('.voucher-amount-text')].some(
        ({ textContent }) => textContent.length > alwaysFits.length,
      ),
    )
    for (const card of cards) card.classList.add('is-laid-out')
    fitTexts(cards)
  })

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
