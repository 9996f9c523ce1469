/*
 * Builds the HTML of a page with one or two vouchers. Each voucher becomes a framed sheet with its
 * heading, a table of entries, a row of sums and the signatures. Short vouchers are filled up with
 * blank lines, and a double page with a single voucher gets an empty frame below it. The fixed
 * pieces are built once, when the module loads.
 */
import { escapeHtml } from '../../../../shared/escapeHtml.ts'
import { toVoucherLabel } from '../../../../shared/vouchers/voucherLabel.ts'
import type { PrintVoucher, PrintVoucherEntry, PrintVoucherSegment } from '../printDocument.ts'
import { formatAmount } from './cellText.ts'
import { wrapFitText } from './fitText.ts'
import { buildColumnGroup, buildSection, textElement } from './markup.ts'

/**
 * A voucher with 4 entries gets 2 blank lines, one with 6 or more gets none.
 */
const VOUCHER_MIN_ENTRY_ROWS = 6
/**
 * Percentages in the order of the labels below; they add up to 100.
 */
const COLUMN_GROUP = buildColumnGroup([31.67, 35, 16.665, 16.665])
const COLUMN_LABELS = ['摘要', '会计科目', '借方金额', '贷方金额'].map((label) => textElement('th', label))
/**
 * Goes through the same code as a real entry, so both kinds of line keep the same cells. The space
 * between the empty code and name is trimmed away, and zero amounts are left blank. This runs
 * while the module loads and relies on `buildEntryLine` and its helpers being hoisted function
 * declarations.
 */
const BLANK_LINE = buildEntryLine({
  summary: '',
  subjectCode: '',
  subjectName: '',
  debitAmount: 0,
  creditAmount: 0,
})
/**
 * The second class lets the preview find this frame and hide it in print where the sheet has no
 * room.
 */
const EMPTY_SHEET = '<article class="voucher-sheet-inner voucher-sheet-empty"></article>'

/** One page, with the one or two vouchers that the segment holds. */
export function buildVoucherSegmentHtml(
  { vouchers, ledgerName, layout, doubleGapPx }: PrintVoucherSegment,
  pageBreak: boolean,
): string {
  // The default fills the second place when there is one voucher. A single layout leaves that
  // place out.
  const [first, second = EMPTY_SHEET] = vouchers.map((voucher) => buildVoucherSheetHtml(voucher, ledgerName))
  const content =
    layout === 'double'
      ? `<div class="print-document voucher-page double" style="row-gap: ${escapeHtml(String(doubleGapPx))}px">${first}${second}</div>`
      : `<div class="print-document voucher-page single">${first}</div>`
  return buildSection(content, { pageBreak })
}

function buildVoucherSheetHtml(voucher: PrintVoucher, ledgerName: string): string {
  const { entries, voucherWord, voucherNumber, totalDebit, totalCredit } = voucher
  // The sums come from the voucher and are not added up here. A sum of zero goes through
  // `formatAmount`, while a zero in an entry stays blank.
  return [
    '<article class="voucher-sheet-inner">',
    '<header class="voucher-sheet-header"><div class="voucher-title">记账凭证</div>',
    '<div class="voucher-meta voucher-meta-triple">',
    textElement('span', `单位名称：${ledgerName}`, 'voucher-meta-left'),
    textElement('span', `日期：${voucher.voucherDate}`, 'voucher-meta-center'),
    textElement('span', `编号：${toVoucherLabel(voucherWord, voucherNumber)}`, 'voucher-meta-right'),
    '</div></header>',
    `<table class="voucher-table">${COLUMN_GROUP}<thead><tr>${COLUMN_LABELS.join('')}</tr></thead><tbody>`,
    entries.map(buildEntryLine).join(''),
    BLANK_LINE.repeat(Math.max(0, VOUCHER_MIN_ENTRY_ROWS - entries.length)),
    '</tbody><tfoot><tr><td colspan="2">合计</td>',
    buildAmountCell(formatAmount(totalDebit)),
    buildAmountCell(formatAmount(totalCredit)),
    '</tr></tfoot></table>',
    '<footer class="voucher-sheet-footer">',
    textElement('span', `制单：${voucher.creatorName}`),
    textElement('span', `审核：${voucher.auditorName}`),
    textElement('span', `记账：${voucher.bookkeeperName}`),
    '</footer></article>',
  ].join('')
}

function buildEntryLine(entry: PrintVoucherEntry): string {
  const texts = [entry.summary, `${entry.subjectCode} ${entry.subjectName}`].map(buildTextCell)
  // An entry of 100 on the debit side shows its amount there and a blank on the credit side.
  const amounts = [entry.debitAmount, entry.creditAmount].map((yuan) =>
    buildAmountCell(yuan > 0 ? formatAmount(yuan) : '&nbsp;'),
  )
  return `<tr>${texts.join('')}${amounts.join('')}</tr>`
}

function buildTextCell(text: string): string {
  const html = escapeHtml(text.trim())
  return `<td class="voucher-fit-cell">${html ? wrapFitText('voucher-fit-text', html) : '&nbsp;'}</td>`
}

/**
 * Takes finished HTML and does not escape it; the callers pass formatted amounts or a non-breaking
 * space.
 */
function buildAmountCell(html: string): string {
  return `<td class="align-right voucher-amount-cell">${wrapFitText('voucher-amount-text', html)}</td>`
}
