import type { PrintOrientation, PrintPreviewSettings } from '../../../shared/contracts/requests/print.ts'

export const PRINT_PREVIEW_SCALE_OPTIONS = Array.from({ length: 15 }, (_, step) => 100 - 5 * step)

/** What the presets mean, for the measuring page and the preview alike. The paper has no margin of its own. */
export const PRESETS = {
  margin: {
    default: { paddingYMm: 16, paddingXMm: 14 },
    narrow: { paddingYMm: 10, paddingXMm: 8 },
    'extra-narrow': { paddingYMm: 6, paddingXMm: 4 },
  },
  density: {
    default: { cellPaddingYPx: 6, cellPaddingXPx: 8, fitCellPx: 32, voucherRowPx: 38.4, voucherGapPx: 10 },
    compact: { cellPaddingYPx: 4, cellPaddingXPx: 6, fitCellPx: 28, voucherRowPx: 34, voucherGapPx: 8 },
    'ultra-compact': {
      cellPaddingYPx: 2,
      cellPaddingXPx: 4,
      fitCellPx: 24,
      voucherRowPx: 30,
      voucherGapPx: 6,
    },
  },
}

export const PAPER_MM = {
  portrait: { width: 210, height: 297 },
  landscape: { width: 297, height: 210 },
}

/** Whatever is not understood takes its default. Runs in the preview page too, from its own source. */
export function normalizePrintPreviewSettings(
  settings: unknown,
  fallbackOrientation: PrintOrientation = 'portrait',
): PrintPreviewSettings {
  const { orientation, scalePercent, marginPreset, densityPreset } = Object(settings)
  const scale = typeof scalePercent === 'string' ? Number(scalePercent) : scalePercent
  return {
    orientation: ['portrait', 'landscape'].includes(orientation) ? orientation : fallbackOrientation,
    scalePercent: Number.isInteger(scale) && scale >= 30 && scale <= 100 && scale % 5 === 0 ? scale : 100,
    marginPreset: ['narrow', 'extra-narrow'].includes(marginPreset) ? marginPreset : 'default',
    densityPreset: ['compact', 'ultra-compact'].includes(densityPreset) ? densityPreset : 'default',
  }
}

export function buildDefaultPreviewSettings(orientation: PrintOrientation): PrintPreviewSettings {
  return normalizePrintPreviewSettings(undefined, orientation)
}

export function resolveBookPrintOrientation(columnCount: number): PrintOrientation {
  return columnCount >= 8 ? 'landscape' : 'portrait'
}

/** The settings as the stylesheet reads them. Runs in the preview page too, from its own source. */
export function buildStyleVariables(settings: PrintPreviewSettings, presets: typeof PRESETS): string {
  const margin = presets.margin[settings.marginPreset]
  const density = presets.density[settings.densityPreset]
  return [
    `--preview-scale: ${settings.scalePercent / 100}`,
    `--preview-padding-y: ${margin.paddingYMm}mm`,
    `--preview-padding-x: ${margin.paddingXMm}mm`,
    `--preview-cell-padding-y: ${density.cellPaddingYPx}px`,
    `--preview-cell-padding-x: ${density.cellPaddingXPx}px`,
    `--preview-fit-cell-height: ${density.fitCellPx}px`,
    `--preview-voucher-row-height: ${density.voucherRowPx}px`,
    `--voucher-table-gap: ${density.voucherGapPx}px`,
  ].join('; ')
}
