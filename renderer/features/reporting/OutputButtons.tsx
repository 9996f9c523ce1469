/*
 * Draws a print preview button and one export button for each format, and leaves the work to the
 * caller's handlers. The count disables them all at zero and adds the word for a batch above one.
 */
import type { ReportExportFormat } from '../../../shared/contracts/requests/report.ts'
import { Button } from '../../ui/index.ts'

export interface OutputButtonsProps {
  /** How many statements the buttons act on. */
  count: number
  /**
   * The format being exported, or null. Its button shows busy while the other format's is
   * disabled. The preview button takes no notice of it and has isPreviewDisabled instead.
   */
  exportingFormat: ReportExportFormat | null
  isPreviewDisabled?: boolean
  onPreview: () => void
  onExport: (format: ReportExportFormat) => void
}

const FORMATS = [
  ['xlsx', 'Excel'],
  ['pdf', 'PDF'],
] as const

/** The three ways in which statements leave the screen. */
export function OutputButtons({
  count,
  exportingFormat,
  isPreviewDisabled = false,
  onPreview,
  onExport,
}: OutputButtonsProps) {
  const batch = count > 1 ? '批量' : ''
  return (
    <>
      <Button disabled={count === 0 || isPreviewDisabled} onClick={onPreview}>
        {`${batch}打印预览`}
      </Button>
      {FORMATS.map(([format, name]) => (
        <Button
          key={format}
          disabled={count === 0 || (exportingFormat !== null && exportingFormat !== format)}
          busy={exportingFormat === format}
          busyText={`${batch}导出中...`}
          onClick={() => onExport(format)}
        >
          {`${batch}导出 ${name}`}
        </Button>
      ))}
    </>
  )
}
