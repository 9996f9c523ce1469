import { TABLE_FONT_SIZE_PX } from './sheetStyle.ts'

const MIN_FONT_SIZE_PX = 8

/** A text that `fitText` shrinks when its cell is too small for it. */
export function wrapFitText(className: string, html: string): string {
  const sizes = `data-base-font-size="${TABLE_FONT_SIZE_PX}" data-min-font-size="${MIN_FONT_SIZE_PX}"`
  return `<span class="${className}" ${sizes}>${html}</span>`
}

/**
 * Runs in a page, from its own source. All texts take each step together: asking after every single change would lay
 * the page out once for each of them.
 */
export function fitText(parts: Iterable<ParentNode>): void {
  const selector = '.voucher-amount-text, .voucher-fit-text, .print-fit-text'
  let texts = [...parts]
    .flatMap((part) => [...part.querySelectorAll<HTMLElement>(selector)])
    .map((span) => ({
      span,
      size: Number(span.dataset.baseFontSize),
      minSize: Number(span.dataset.minFontSize),
    }))
  // The span is as wide as its cell without the padding; what reaches into that touches the next figure.
  const overflows = (span: HTMLElement) =>
    span.scrollWidth > span.clientWidth + 1 || span.scrollHeight > span.parentElement!.clientHeight + 1
  while (texts.length > 0) {
    for (const { span, size } of texts) span.style.fontSize = `${size}px`
    texts = texts.filter(({ span, size, minSize }) => size > minSize && overflows(span))
    for (const text of texts) text.size -= 0.5
  }
}
