import { PRINT_PREVIEW_REQUESTS } from '../shared/contracts/ipc.ts'
import { buildApi } from './buildApi.ts'
import { offerObjects } from './offerObjects.ts'

const operations = PRINT_PREVIEW_REQUESTS.map((name) => name.replace('print:', ''))

/** Runs in the preview's page from its own source text, and offers it `printPreview.print(jobId)` and the like. */
export const printPreviewBridgeScript = `(port) => (${offerObjects})({
  printPreview: () => (${buildApi})(port, ${JSON.stringify({ print: operations })}).print,
})`
