/** The page's colour of a meaning, or one of the strip's own where the page has none. */
const colour = (name: string, own: string): string => `var(--mirl-${name}, hsl(${own}))`;

/** The strip lies under the menu bar, which the page knows as its safe area. */
export const STRIP_STYLE = `
:host { all: initial; position: fixed; inset: env(safe-area-inset-top, 0px) 0 auto 0;
  z-index: 2147483647; display: block; box-sizing: border-box;
  --card: ${colour('surface', '222 22% 9%')}; --text: ${colour('foreground', '210 20% 92%')};
  --soft: ${colour('muted', '216.8 14.4% 57.8%')}; --line: ${colour('border', '217 16% 16%')};
  --main: ${colour('primary', '175.2 61.8% 47.3%')};
  --on-main: ${colour('primary-foreground', '218 27% 6%')};
  --alert: ${colour('warning', '43.4 93.1% 60.4%')};
  background: var(--card); color: var(--text); border-bottom: 1px solid var(--line);
  box-shadow: 0 4px 16px rgb(0 0 0 / 25%); font: 400 14px/1.35 Inter, system-ui, sans-serif; }
.row { display: flex; flex-wrap: wrap; align-items: center; gap: 8px 16px; min-height: 60px;
  padding: 8px 16px; box-sizing: border-box; }
.words { display: flex; flex-wrap: wrap; flex: 1 1 20rem; gap: 2px 12px; align-items: baseline; }
[part=headline] { font-weight: 600; }
[part=detail] { color: var(--soft); font-variant-numeric: tabular-nums; }
:host([data-tone=warning]) [part=headline] { color: var(--alert); }
[part=actions] { display: flex; gap: 8px; margin-left: auto; }
button { all: unset; box-sizing: border-box; display: inline-grid; place-items: center;
  min-height: 44px; padding: 0 18px; border-radius: 8px; border: 1px solid var(--line);
  font-weight: 600; cursor: pointer; }
button:hover { border-color: var(--text); }
button.primary { background: var(--main); color: var(--on-main); border-color: var(--main); }
button:focus-visible { outline: 2px solid var(--text); outline-offset: 2px; }
[part=track] { height: 6px; overflow: hidden; background: var(--line); }
[part=track][hidden] { display: none; }
[part=fill] { height: 100%; background: var(--main); transform-origin: left; transform: scaleX(0); }
[part=fill].held { background: var(--alert); }
[part=fill].still { background: repeating-linear-gradient(135deg,
  color-mix(in srgb, var(--soft) 55%, transparent) 0 6px, transparent 6px 12px); }
[part=fill].faint { opacity: 0.35; }
`;
