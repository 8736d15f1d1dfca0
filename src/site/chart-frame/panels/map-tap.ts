/** Which presses are meant for the chart itself. */

const CONTROLS = [
  'a[href]',
  'button',
  'input',
  'select',
  'textarea',
  'label',
  'summary',
  '[contenteditable]:not([contenteditable="false"])',
  '[tabindex]:not([tabindex="-1"])',
];
const CONTROL_ROLES = [
  ...['button', 'link', 'menu', 'menuitem', 'menuitemcheckbox', 'menuitemradio'],
  ...['option', 'checkbox', 'radio', 'switch', 'slider', 'tab'],
];
const INTERACTIVE = [...CONTROLS, ...CONTROL_ROLES.map((role) => `[role="${role}"]`)].join();

const CHART_SURFACE = '.maplibregl-canvas, .maplibregl-canvas-container, [data-mirl-chart-surface]';

/** True for a press on the chart that no marker or control over it takes. */
export function isMapTapTarget(target: EventTarget | null): boolean {
  if (!(target instanceof Element)) return false;
  const surface = target.closest(CHART_SURFACE);
  if (!surface) return false;
  const control = target.closest(INTERACTIVE);
  return control === null || control.contains(surface);
}

export const anyMenuOpen = (): boolean =>
  [...document.querySelectorAll('[role="menu"]')].some(
    (menu) => !menu.closest('[aria-hidden="true"]'),
  );
