import { readFile } from 'node:fs/promises'
import { extname, join, normalize } from 'node:path'
import type { CDPEvents } from 'puppeteer-core'
import type { Session } from '../browser/browserPipe.ts'

/** The application's own pages and what belongs to them. Names that end in ".invalid" exist on no network. */
export const UI_ORIGIN = 'https://app.invalid'

export interface ServedDocument {
  read(): Promise<Uint8Array | string>
  headers: Record<string, string>
}

export interface PageServer {
  /** Answers all requests of a browser's pages from here, and refuses what is not ours. */
  attach(root: Session): Promise<void>
  /** Makes a document loadable until the returned function is called. */
  serve(address: string, document: ServedDocument): () => void
}

type Request = CDPEvents['Fetch.requestPaused']

/** Documents load only at the addresses under which they are served now; everything else comes from the UI's folder. */
export function createPageServer(uiFolder: string): PageServer {
  const documents = new Map<string, ServedDocument>()

  /** What is served without a user name is there for every one. */
  function findDocument(address: string): ServedDocument | undefined {
    return documents.get(address) ?? documents.get(Object.assign(new URL(address), { username: '' }).href)
  }

  async function answer(root: Session, { requestId, request, resourceType }: Request): Promise<void> {
    try {
      const address = request.url.replace(/[?#].*$/, '')
      const document =
        resourceType === 'Document' ? findDocument(address) : findUiFile(uiFolder, address, request.method)
      if (!document) throw new Error(`Refused: ${request.url}`)
      const body = Buffer.from((await document.read()) as Uint8Array)
      const headers = {
        'content-type': contentTypeOf(address),
        'cache-control': 'no-store',
        ...document.headers,
      }
      await root.send('Fetch.fulfillRequest', {
        requestId,
        responseCode: 200,
        responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
        body: body.toString('base64'),
      })
    } catch {
      // "Aborted" leaves the page where it is; every other reason would put up the browser's own error page.
      await root.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
  }

  return {
    async attach(root) {
      root.on('Fetch.requestPaused', (request) => {
        answer(root, request).catch(() => {
          // The page that asked is gone.
        })
      })
      await root.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
    },
    serve(address, document) {
      documents.set(address, document)
      return () => void (documents.get(address) === document && documents.delete(address))
    },
  }
}

function findUiFile(uiFolder: string, address: string, method: string): ServedDocument | undefined {
  if (method !== 'GET' || !address.startsWith(`${UI_ORIGIN}/`)) return undefined
  const path = normalize(decodeURIComponent(new URL(address).pathname))
  if (path.includes('\0') || path.split(/[\\/]/).includes('..')) return undefined
  return { read: () => readFile(join(uiFolder, path)), headers: {} }
}

const CONTENT_TYPES: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

function contentTypeOf(address: string): string {
  return CONTENT_TYPES[extname(new URL(address).pathname)] ?? 'text/html; charset=utf-8'
}
