/** What a page tells the main process about an error of its own. Nothing is answered. */
export interface RendererErrorReport {
  type: 'error' | 'unhandledrejection'
  message?: string
  stack?: string | null
  filename?: string | null
  lineno?: number | null
  colno?: number | null
  reason?: string
  href?: string
}
