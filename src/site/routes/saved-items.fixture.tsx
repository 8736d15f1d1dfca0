import 'fake-indexeddb/auto';
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, vi } from 'vitest';
import { type ChartScreen, ChartScreenProvider } from '../chart-frame/chart-screen.ts';
import { SidePanel } from '../chart-frame/panels/SidePanel.tsx';
import { createOpenPanel, type OpenPanel } from '../chart-frame/panels/use-open-panel.ts';
import { DisplayProvider } from '../display/display-context.ts';
import type { ChartDisplay } from '../display/use-chart-display.ts';
import { createLocalWaypoint } from '../marks/waypoint-actions.ts';
import { Navigator } from '../navigation/navigator.ts';
import { NavigatorProvider } from '../navigation/use-navigator.ts';
import { fixedReading, trialPosition } from '../position/position-reading.fixture.ts';
import { BoatPositionProvider } from '../position/use-boat-position.ts';
import { hostPlatform } from '../storage/host-platform.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { DropCardPlace } from './DropCardPlace.tsx';
import { RouteLines } from './RouteLines.tsx';
import { MarksPanel, RoutesPanel } from './SavedItemsPanels.tsx';
import { SavedItems } from './saved-items.ts';
import { SavedItemsProvider } from './saved-items-context.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const drawn = vi.hoisted(() => ({ lines: [] as readonly unknown[] }));
vi.mock('../map/overlays/use-overlay.ts', () => ({
  useOverlay(_map: unknown, _overlay: unknown, features: readonly unknown[]) {
    drawn.lines = features;
  },
}));
vi.mock('../ui/token-colour.ts', () => ({ tokenColour: () => 'red' }));

/** What the chart was last given to draw. */
export const chart = drawn;
export const onClose = vi.fn();
export let root: Root;
export let items: SavedItems;
export let navigator: Navigator;
export let panels: OpenPanel;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(async () => {
  act(() => root.unmount());
  document.body.replaceChildren();
  await hostPlatform.records.clear('waypoint');
  await hostPlatform.records.clear('route');
  await hostPlatform.records.clear('kv');
  vi.restoreAllMocks();
  onClose.mockClear();
});

function Panel({ children }: { children: ReactNode }) {
  const dropped = useStoreValue(items.dropped);
  return (
    <>
      {children}
      <RouteLines />
      {dropped && <DropCardPlace dropped={dropped} />}
    </>
  );
}

export const marks = () => items.marks.get().records;
export const planned = () => items.planned.get();
export const open = () => items.building.get().open;

export async function show(panel: 'waypoints' | 'routes'): Promise<void> {
  const { position } = trialPosition(fixedReading({ at: Date.now() }));
  panels = createOpenPanel(panel);
  items = new SavedItems({ userId: 'ann', panels });
  navigator = new Navigator({ position, places: items.places, isHidden: () => false });
  const screen: Partial<ChartScreen> = {
    goToPage: () => {},
    userId: 'ann',
    isIdle: true,
    map: { getContainer: () => document.body } as ChartScreen['map'],
    camera: { flyTo: () => {}, fitBounds: () => {}, middle: () => ({ lat: 42, lon: -71 }) },
    panels,
  };
  act(() =>
    root.render(
      <ChartScreenProvider value={screen as ChartScreen}>
        <DisplayProvider value={{ look: 'day' } as unknown as ChartDisplay}>
          <BoatPositionProvider value={position}>
            <NavigatorProvider value={navigator}>
              <SavedItemsProvider items={items}>
                <Panel>
                  <SidePanel open title={panel} onRequestClose={onClose}>
                    {panel === 'routes' ? <RoutesPanel /> : <MarksPanel />}
                  </SidePanel>
                </Panel>
              </SavedItemsProvider>
            </NavigatorProvider>
          </BoatPositionProvider>
        </DisplayProvider>
      </ChartScreenProvider>,
    ),
  );
  await seen(() => items.marks.get().activity === 'loaded');
}

export const text = () => document.body.textContent ?? '';
/** What React has queued is drawn only between the steps of a test. */
export async function seen(isThere: () => boolean): Promise<void> {
  for (let tries = 0; tries < 200 && !isThere(); tries += 1) {
    await act(() => new Promise((resolve) => setTimeout(resolve, 10)));
  }
  if (!isThere()) throw new Error(`It never came: ${isThere}, in: ${text()}`);
}
export const find = (name: string) =>
  [...document.querySelectorAll<HTMLElement>('button, input, select, textarea')].find(
    (control) =>
      control.getAttribute('aria-label') === name ||
      control.textContent === name ||
      document.querySelector(`label[for="${control.id}"]`)?.textContent === name,
  );
export function control(name: string): HTMLElement {
  const found = find(name);
  if (!found) throw new Error(`There is no "${name}" in: ${text()}`);
  return found;
}
export const press = (name: string) => act(async () => control(name).click());
export const type = (name: string, value: string) =>
  act(async () => {
    const field = control(name);
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value') ?? {};
    set?.call(field, value);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
export const key = (target: HTMLElement, name: string, ctrlKey = false) =>
  act(async () => {
    const init = { key: name, ctrlKey, bubbles: true, cancelable: true };
    target.dispatchEvent(new KeyboardEvent('keydown', init));
  });

export async function saveMarks(...names: string[]): Promise<string[]> {
  const ids: string[] = [];
  for (const [lat, name] of names.entries()) {
    const answer = await createLocalWaypoint(hostPlatform, 'ann', { name, lat, lon: 0 }, lat);
    if (answer.ok) ids.push(answer.record.id);
  }
  return ids;
}
