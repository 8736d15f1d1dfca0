// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { LandControl, ReliefControl } from '../../chart-frame/controls/GroundControls.tsx';
import { readPreference, writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { AisTargetsControl } from './AisTargetsControl.tsx';
import { SavedItemsVisibilityControl } from './SavedItemsVisibilityControl.tsx';
import { SymbolSizeControl } from './SymbolSizeControl.tsx';
import { SYMBOL_SIZES } from './symbol-sizes.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
beforeEach(() => {
  localStorage.clear();
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  act(() => root.unmount());
  document.body.replaceChildren();
});

const show = (content: ReactNode) => act(() => root.render(content));
const find = <Found extends HTMLElement = HTMLElement>(selector: string) =>
  document.querySelector<Found>(selector)!;
const press = (selector: string) => act(() => find(selector).click());

it('sizes symbols in steps that end at the limits, and by a slider once it is let go', () => {
  const [size] = SYMBOL_SIZES;
  const part = (name: string) => `[data-testid="settings.symbolSize.landLabels.${name}"]`;
  const kept = () => readPreference(size.preference);
  writePreference(size.preference, 55);
  show(<SymbolSizeControl size={size} />);
  press(part('minus'));
  expect(kept()).toBe(50);
  expect(find<HTMLButtonElement>(part('minus')).disabled).toBe(true);

  const slider = find<HTMLInputElement>(part('slider'));
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(slider, '125');
  act(() => void slider.dispatchEvent(new Event('input', { bubbles: true })));
  expect([find(part('value')).textContent, kept()]).toEqual(['125%', 50]);
  act(() => void slider.dispatchEvent(new Event('change', { bubbles: true })));
  expect(kept()).toBe(125);
  press(part('value'));
  expect(kept()).toBe(100);
});

it('keeps relief, but offers it on the land that can carry it only', () => {
  show(
    <>
      <LandControl />
      <ReliefControl />
    </>,
  );
  press('[aria-label=Land] button');
  press('[aria-label=Relief] button');
  expect(readPreference(PREFERENCES.relief)).toBe(true);
  expect(document.body.textContent).toContain('Kept, but only drawn on ZEREvore');
});

it('says what the instrument feed has heard of other vessels', () => {
  writePreference(PREFERENCES.aisTargets, true);
  show(<AisTargetsControl isListening vessels={1} />);
  expect(document.body.textContent).toContain('1 vessel has reported. Only vessels');
});

it('locks what only an account can save', () => {
  show(
    <SavedItemsVisibilityControl kind="routes" isSignedIn={false} isShown onChange={() => {}} />,
  );
  expect(find('[role=group]').getAttribute('aria-label')).toBe(
    'Routes: Hidden, locked. Not available.',
  );
});
