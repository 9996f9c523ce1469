/** What the preview shows around the sheets. None of it is printed. */
export const PREVIEW_STYLE = `
/* It has the focus, so that keys scroll; a ring around it would be printed too. */
.preview-canvas { outline: none; }
@media screen {
  body { display: flex; flex-direction: column; height: 100vh; background: #e5e7eb; }
  .preview-canvas { flex: 1; overflow: auto; padding: 18px 0; }
  /* Only the cards in sight are laid out: a year's vouchers are thousands. */
  .page-card {
    width: calc(var(--paper-width) + 24px);
    margin: 0 auto 2px;
    padding: 0 12px 16px;
    content-visibility: auto;
    contain-intrinsic-height: auto calc(var(--paper-height) + 30px);
  }
  .page-card.is-laid-out { content-visibility: visible; }
  .print-segment { box-shadow: 0 2px 10px rgb(28 39 51 / 0.18); }
}
@media print { .preview-toolbar, .page-label { display: none !important; } }

.page-label {
  width: fit-content;
  margin: 0 auto 8px;
  padding: 2px 12px;
  border-radius: 11px;
  background: #fff;
  color: #566473;
  font-size: 12px;
  font-weight: 600;
  line-height: 18px;
}
.preview-toolbar {
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  gap: 8px;
  padding: 8px 16px;
  border-bottom: 1px solid #c9d1d9;
  background: #fff;
  color: #1c2733;
  font-size: 13px;
  line-height: 20px;
}
/* Title and status share their room, so that no text of theirs moves a control from under the pointer. */
.preview-heading { flex: 1 1 200px; min-width: 0; }
.preview-heading h1 { margin: 0; overflow: hidden; font-size: 14px; text-overflow: ellipsis; white-space: nowrap; }
.preview-status { min-height: 18px; color: #566473; font-size: 12px; line-height: 18px; overflow-wrap: anywhere; }
.preview-status[data-tone="good"] { color: #1b7a48; }
.preview-status[data-tone="bad"] { color: #b42a21; }
.preview-status[data-tone="warning"] { color: #8a5800; }
.preview-toolbar label { display: flex; align-items: center; gap: 6px; margin-right: 4px; color: #566473; }
.preview-toolbar :is(select, button) {
  height: 32px;
  border: 1px solid #c9d1d9;
  border-radius: 6px;
  background: #fff;
  color: #1c2733;
  font: inherit;
  cursor: pointer;
}
.preview-toolbar select { padding: 0 2px 0 4px; }
.preview-toolbar button { padding: 0 12px; }
.preview-toolbar button:hover { background: #f2f6fa; }
.preview-toolbar .primary { border-color: #1f5f99; background: #1f5f99; color: #fff; }
.preview-toolbar .primary:hover { background: #174a79; }
.preview-toolbar :focus-visible { border-color: #1f5f99; outline: 3px solid rgb(31 95 153 / 0.18); }
.preview-toolbar :is(select, button):disabled:disabled {
  border-color: #e1e6eb;
  background: #f5f7f9;
  color: #8c98a5;
  cursor: default;
}
.preview-static-note { flex-basis: 100%; color: #92400e; font-size: 12px; }
`
