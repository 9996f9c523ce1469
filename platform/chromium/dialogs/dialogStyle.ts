/** The look of the dialogs: the colours, corners and sizes of the application's own style sheet. */
export const dialogStyle = `
:root {
  --ink: #1c2733; --muted: #566473; --faint: #8c98a5;
  --line: #e1e6eb; --edge: #c9d1d9; --ground: #f5f7f9; --sheet: #ffffff;
  --hover: #f2f6fa; --picked: #e3eefa;
  --accent: #1f5f99; --accent-pressed: #174a79;
  --bad: #b42a21; --bad-pressed: #8f1f18; --waiting: #8a5800;
  --ring: rgb(31 95 153 / 18%); --shade: rgb(28 39 51 / 40%);
  --shadow-dialog: 0 20px 56px rgb(28 39 51 / 34%);
  color-scheme: light;
}
* { box-sizing: border-box; margin: 0; scrollbar-width: thin; scrollbar-color: var(--edge) transparent; }
html, body { height: 100%; }
body {
  display: grid; grid-template: 100% / 100%; place-items: center; overflow: hidden;
  color: var(--ink); font-size: 14px; line-height: 20px; font-variant-numeric: tabular-nums;
  font-family: "Segoe UI", "Noto Sans", system-ui, "PingFang SC", "Microsoft YaHei", "Noto Sans CJK SC",
    "Source Han Sans SC", sans-serif;
  -webkit-font-smoothing: antialiased; user-select: none; cursor: default;
}
.over body { background: var(--shade); }
.alone body { background: var(--sheet); }
.selectable { user-select: text; cursor: text; }

.panel {
  display: flex; flex-direction: column; max-width: calc(100vw - 40px); max-height: calc(100vh - 40px);
  padding: 20px 24px 16px; border: 0; border-radius: 12px; background: var(--sheet); color: inherit; box-shadow: var(--shadow-dialog);
}
.alone main.panel { width: 100%; height: 100%; max-width: none; max-height: none; border-radius: 0; box-shadow: none; }
.message, .password { width: 480px; }
.files { width: 760px; height: 560px; gap: 12px; }
h1, h2 { font-weight: 600; font-size: 18px; line-height: 26px; }
h2 { font-size: 16px; line-height: 24px; margin-bottom: 8px; }

.buttons { display: flex; align-items: center; justify-content: flex-end; gap: 8px; margin-top: 20px; }
button, input, select {
  height: 32px; padding: 0 12px; border: 1px solid var(--edge); border-radius: 6px; background: var(--sheet);
  color: inherit; font: inherit; outline: none; white-space: nowrap;
}
button { overflow: hidden; text-overflow: ellipsis; cursor: default; }
button:hover { background: var(--hover); }
input, select { padding: 0 10px; }
input { min-width: 0; user-select: text; }
input::placeholder { color: var(--faint); }
::selection { background: var(--picked); }
:is(button, input, select):focus { border-color: var(--accent); box-shadow: 0 0 0 3px var(--ring); }
input.wrong { border-color: var(--bad); }
.primary { border-color: var(--accent); background: var(--accent); color: var(--sheet); }
.primary:is(:hover, :active) { background: var(--accent-pressed); }
.danger { border-color: var(--bad); background: var(--bad); color: var(--sheet); }
.danger:is(:hover, :active) { background: var(--bad-pressed); }
.icon {
  flex: none; width: 16px; height: 16px; fill: none; stroke: currentColor; stroke-width: 2;
  stroke-linecap: round; stroke-linejoin: round;
}

.message h1 { display: flex; gap: 8px; }
.sign { display: flex; align-items: center; height: 26px; color: var(--accent); }
.sign .icon { width: 20px; height: 20px; }
.sign.error { color: var(--bad); }
.sign.warning { color: var(--waiting); }
.message p { overflow: auto; margin-top: 8px; white-space: pre-wrap; overflow-wrap: anywhere; }

.password label { margin: 12px 0 4px; color: var(--muted); font-size: 13px; }
.password p { margin-top: 4px; color: var(--muted); }
.note { min-height: 20px; }
p.note.bad { color: var(--bad); }
.password .buttons { margin-top: 12px; }
.alone main > .buttons { margin-top: auto; }

.bar { display: flex; align-items: center; gap: 8px; }
.bar button, nav button { display: flex; align-items: center; gap: 8px; }
.bar :is(label, .type) { color: var(--muted); }
.bar input { flex: 1; }
.type:empty { display: none; }
.path { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; color: var(--muted); }
.middle { display: flex; flex: 1; gap: 12px; min-height: 0; }
nav { display: flex; flex: none; flex-direction: column; gap: 4px; width: 128px; }
nav button { border-color: transparent; color: var(--muted); padding: 0 8px; }
.list {
  position: relative; display: flex; flex: 1; flex-direction: column; min-width: 0;
  border: 1px solid var(--line); border-radius: 10px; overflow: hidden;
}
.rows { position: relative; flex: 1; overflow-y: scroll; }
.track { position: relative; }
.row {
  display: grid; grid-template-columns: 16px 1fr 128px 72px; gap: 8px; align-items: center;
  width: 100%; height: 32px; padding: 0 12px; border-bottom: 1px solid var(--line);
}
.track .row { position: absolute; }
.folder .row { grid-template-columns: 16px 1fr 128px; }
.folder .row > :last-child { display: none; }
.row:hover { background: var(--hover); }
.row[aria-selected="true"] { background: var(--picked); }
.row .icon, .row span:not(.name) { color: var(--muted); }
.row span:last-child { text-align: right; }
.name { overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.row.head {
  position: sticky; top: 0; z-index: 1;
  background: var(--ground); font-weight: 600; font-size: 13px;
}
.row.head > :first-child { grid-column: span 2; }
.empty { position: absolute; inset: 50% 0 auto; text-align: center; color: var(--faint); pointer-events: none; }
.files .buttons { margin-top: 0; }
.files .note { flex: 1; overflow: hidden; text-overflow: ellipsis; white-space: nowrap; }
.files .buttons button { max-width: 280px; }
.busy .list { opacity: 0.6; }

dialog.question { width: 400px; margin: auto; }
dialog.question::backdrop { background: var(--shade); }
@media (prefers-reduced-motion: no-preference) { .list { transition: opacity 100ms; } }
`
