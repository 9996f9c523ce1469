import type { Api } from '../shared/contracts/api.ts'
import { PRINT_PREVIEW_REQUESTS } from '../shared/contracts/ipc.ts'
import { buildApi } from './buildApi.ts'
import { offerObjects } from './offerObjects.ts'

type PreviewOperation = 'previewModel' | 'updatePreviewSettings' | 'print' | 'exportPdf'

/** What the page of a print preview window finds on its global object: `printPreview.print(jobId)`. */
export interface PrintPreviewObjects {
  printPreview: Pick<Api['print'], PreviewOperation>
}

const operations = PRINT_PREVIEW_REQUESTS.map((name) => name.replace('print:', ''))

/** Runs in the page from its own source text. */
export const printPreviewBridgeScript = `(port) => (${offerObjects})({
  printPreview: () => (${buildApi})(port, ${JSON.stringify({ print: operations })}).print,
})`
