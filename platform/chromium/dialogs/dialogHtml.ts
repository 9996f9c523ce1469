import { escapeHtml } from '../../../shared/escapeHtml.ts'
import { dialogIcons } from './dialogIcons.ts'
import { dialogStyle } from './dialogStyle.ts'
import type { FileJob } from './fileQuestions.ts'
import { createFileList } from './page/fileList.ts'
import { showFilePage } from './page/filePage.ts'
import { type MessageJob, showMessagePage } from './page/messagePage.ts'
import { createPageKit } from './page/pageKit.ts'
import { type PasswordJob, showPasswordPage } from './page/passwordPage.ts'

export type DialogJob =
  | { kind: 'message'; job: MessageJob }
  | { kind: 'password'; job: PasswordJob }
  | { kind: 'files'; job: FileJob }

/**
 * A dialog as one page that asks for nothing from outside. Its functions travel as their own source text: so a
 * dialog also opens where nothing is built, and before anything else of the application works.
 */
export function buildDialogHtml(dialog: DialogJob, place: 'over' | 'alone'): string {
  const script = `const kit = (${createPageKit})(window.panel, ${JSON.stringify(dialogIcons)});
${startScript(dialog)}`
  return `<!doctype html>
<html lang="zh-CN" class="${place}">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'; img-src data:">
<title>${escapeHtml(dialog.job.title)}</title>
<style>${dialogStyle}</style>
</head>
<body>
<script>${script.replaceAll('</', '<\\/').replaceAll('<!--', '<\\!--')}</script>
</body>
</html>`
}

function startScript({ kind, job }: DialogJob): string {
  const data = JSON.stringify(job)
  switch (kind) {
    case 'message':
      return `(${showMessagePage})(kit, ${data})`
    case 'password':
      return `(${showPasswordPage})(kit, ${data})`
    case 'files':
      return `(${showFilePage})(kit, ${data}, ${createFileList})`
  }
}
