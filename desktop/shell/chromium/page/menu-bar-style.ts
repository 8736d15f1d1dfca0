/** Height that the bar takes from the top of the page, told to it as its safe area. */
export const MENU_BAR_HEIGHT = 30;

// Dim at any hour: it stays on the screen at night, and turns red with the page.
export const MENU_BAR_STYLE = `
:host { all: initial; position: fixed; inset: 0 0 auto 0; z-index: 2147483646;
  --ground: #0b0e13; --text: #a9b3c1; --faint: #6b7686; --line: #232a35; --over: #1b2330;
  font: 13px/1 Inter, system-ui, sans-serif; color: var(--text); user-select: none; }
:host([hidden]) { display: none; }
:host(.red) { --ground: #0a0000; --text: #b03030; --faint: #6e2020;
  --line: #2a0a0a; --over: #240808; }
:host(.hides) { transform: translateY(-100%); }
:host(.hides.near), :host(.hides[data-open]) { transform: none; }
[role=menubar] { display: flex; height: ${MENU_BAR_HEIGHT}px; padding: 0 4px; box-sizing: border-box;
  background: var(--ground); border-bottom: 1px solid var(--line); }
.menu { position: relative; display: flex; }
button { all: unset; box-sizing: border-box; cursor: default; color: inherit; }
.menu > button { padding: 0 12px; display: flex; align-items: center; }
.menu > button:hover, .menu > button:focus-visible, .menu[data-open] > button { background: var(--over); }
.list { display: none; position: absolute; top: 100%; left: 0; min-width: 260px; padding: 6px 0;
  max-height: calc(100vh - ${MENU_BAR_HEIGHT + 16}px); overflow-y: auto;
  background: var(--ground); border: 1px solid var(--line); border-radius: 0 0 8px 8px;
  box-shadow: 0 12px 32px #0009; }
.menu[data-open] > .list { display: block; }
.list button { display: flex; width: 100%; min-height: 34px; padding: 0 16px 0 32px; gap: 32px;
  align-items: center; justify-content: space-between; white-space: nowrap; position: relative; }
.list button:hover, .list button:focus { background: var(--over); }
.list button:disabled { color: var(--faint); background: none; }
.list button[aria-checked=true]::before { content: "✓"; position: absolute; left: 13px; }
.heading { padding: 10px 16px 6px; color: var(--faint); }
kbd { font: inherit; color: var(--faint); }
hr { margin: 6px 0; border: 0; border-top: 1px solid var(--line); }
@media (pointer: coarse) { .list button { min-height: 44px; } .menu > button { padding: 0 16px; } }
`;
