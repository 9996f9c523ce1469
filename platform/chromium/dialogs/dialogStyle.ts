/** The look of the dialogs: the colours, corners and sizes of the application's own style sheet. */
export const dialogStyle = `
:root {
  --color-ink: #1c2733;
  --color-muted: #566473;
  --color-faint: #8c98a5;
  --color-line: #e1e6eb;
  --color-edge: #c9d1d9;
  --color-ground: #f5f7f9;
  --color-sheet: #ffffff;
  --color-hover: #f2f6fa;
  --color-picked: #e3eefa;
  --color-accent: #1f5f99;
  --color-accent-pressed: #174a79;
  --color-bad: #b42a21;
  --color-bad-pressed: #8f1f18;
  --color-waiting: #8a5800;
  --color-ring: rgb(31 95 153 / 18%);
  --color-shade: rgb(28 39 51 / 40%);
  --radius-control: 6px;
  --radius-panel: 10px;
  --radius-dialog: 12px;
  --shadow-dialog: 0 20px 56px rgb(28 39 51 / 34%);
  --font-sans: "Segoe UI", "Noto Sans", "PingFang SC", "Microsoft YaHei UI", "Microsoft YaHei", "Noto Sans CJK SC", "Source Han Sans SC", system-ui, sans-serif;
  color-scheme: light;
}
* { box-sizing: border-box; margin: 0; scrollbar-width: thin; scrollbar-color: var(--color-edge) transparent; }
html, body { height: 100%; }
body {
  display: grid; grid-template: 100% / 100%; place-items: center; overflow: hidden;
  color: var(--color-ink); font-size: 14px; line-height: 20px; font-variant-numeric: tabular-nums;
  font-family: var(--font-sans);
  -webkit-font-smoothing: antialiased; user-select: none; cursor: default;
}
.over body { background: var(--color-shade); }
.alone body { background: var(--color-sheet); }
.selectable { user-select: text; cursor: text; }

.panel {
  display: flex; flex-direction: column; max-width: calc(100vw - 40px); max-height: calc(100vh - 40px);
  padding: 20px 24px 16px; border: 0; border-radius: var(--radius-dialog); background: var(--color-sheet); color: inherit; box-shadow: var(--shadow-dialog);
}
.alone main.panel { width: 100%; height: 100%; max-width: none; max-height: none; border-radius: 0; box-shadow: none; }
.message, .password { width: 480px; }
.files { width: 760px; height: 560px; gap: 12px; }
h1, h2 { font-weight: 600; font-size: 18px; line-height: 26px; }
h2 { font-size: 16px; line-height: 24px; margin-bottom: 8px; }

.buttons { display: flex; align-items: center; justify-content: flex-end; gap: 8px; margin-top: 20px; }
button, input, select {
  height: 32px; padding: 0 12px; border: 1px solid var(--color-edge); border-radius: var(--radius-control); background: var(--color-sheet);
  color: inherit; font: inherit; outline: none; white-space: nowrap;
}
button { overflow: hidden; text-overflow: ellipsis; cursor: default; }
button:hover { background: var(--color-hover); }
input, select { padding: 0 10px; }
input { min-width: 0; user-select: text; }
input::placeholder { color: var(--color-faint); }
::selection { background: var(--color-picked); }
:is(button, input, select):focus { border-color: var(--color-accent); box-shadow: 0 0 0 3px var(--color-ring); }
input.wrong { border-color: var(--color-bad); }
.primary { border-color: var(--color-accent); background: var(--color-accent); color: var(--color-sheet); }
.primary:is(:hover, :active) { background: var(--color-accent-pressed); }
.danger { border-color: var(--color-bad); background: var(--color-bad); color: var(--color-sheet); }
.danger:is(:hover, :active) { background: var(--color-bad-pressed); }
.icon {
  flex: none; width: 16px; height: 16px; fill: none; stroke: currentColor; stroke-width: 2;
  stroke-linecap: round; stroke-linejoin: round;
}

.message h1 { display: flex; gap: 8px; }
.sign { display: flex; align-items: center; height: 26px; color: var(--color-accent); }
.sign .icon { width: 20px; height: 20px; }
.sign.error { color: var(--color-bad); }
.sign.warning { color: var(--color-waiting); }
.message p { overflow: auto; margin-top: 8px; white-space: pre-wrap; overflow-wrap: anywhere; }

.password label { margin: 12px 0 4px; color: var(--color-muted); font-size: 13px; }
.password p { margin-top: 4px; color: var(--color-muted); }
.note { min-height: 20px; }
p.note.bad { color: var(--color-bad); }
.password .buttons { margin-top: 12px; }
.alone main > .buttons { margin-top: auto; }

.bar { display: flex; align-items: center; gap: 8px; }
.bar button, nav button { display: flex; align-items: center; gap: 8px; }
.bar :is(label, .type) { color: var(--color-muted); }
.bar input { flex: 1; }
.type:empty { display: none; }
.path { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; color: var(--color-muted); }
.middle { display: flex; flex: 1; gap: 12px; min-height: 0; }
nav { display: flex; flex: none; flex-direction: column; gap: 4px; width: 128px; }
nav button { border-color: transparent; color: var(--color-muted); padding: 0 8px; }
.list {
  position: relative; display: flex; flex: 1; flex-direction: column; min-width: 0;
  border: 1px solid var(--color-line); border-radius: var(--radius-panel); overflow: hidden;
}
.rows { position: relative; flex: 1; overflow-y: scroll; }
.track { position: relative; }
.row {
  display: grid; grid-template-columns: 16px 1fr 128px 72px; gap: 8px; align-items: center;
  width: 100%; height: 32px; padding: 0 12px; border-bottom: 1px solid var(--color-line);
}
.track .row { position: absolute; }
.folder .row { grid-template-columns: 16px 1fr 128px; }
.folder .row > :last-child { display: none; }
.row:hover { background: var(--color-hover); }
.row[aria-selected="true"] { background: var(--color-picked); }
.row .icon, .row span:not(.name) { color: var(--color-muted); }
.row span:last-child { text-align: right; }
.name { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.row.head {
  position: sticky; top: 0; z-index: 1;
  background: var(--color-ground); font-weight: 600; font-size: 13px;
}
.row.head > :first-child { grid-column: span 2; }
.empty { position: absolute; inset: 50% 0 auto; text-align: center; color: var(--color-faint); pointer-events: none; }
.files .buttons { margin-top: 0; }
.files .note { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.files .buttons button { max-width: 280px; }
.busy .list { opacity: 0.6; }

dialog.question { width: 400px; margin: auto; }
dialog.question::backdrop { background: var(--color-shade); }
@media (prefers-reduced-motion: no-preference) { .list { transition: opacity 100ms; } }
`
