/** For a generated page, whose texts may come from an import: it loads nothing, and runs no script but its own. */
export function buildPagePolicy(scriptNonce?: string): string {
  return [
    "default-src 'none'",
    `script-src ${scriptNonce ? `'nonce-${scriptNonce}'` : "'none'"}`,
    "style-src 'unsafe-inline'",
    'img-src data:',
    "base-uri 'none'",
    "form-action 'none'",
    // The window engine looks for these very letters, to let its dialogs cover the page.
    "frame-src 'none'",
    "object-src 'none'",
  ].join('; ')
}
