// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, it, vi } from 'vitest';
import { readSearchAnswer } from '../backend/transports/search-answer.ts';
import { SearchError, type SearchQuestion } from '../backend/transports/search-transport.ts';
import { ChartPictureProvider, ChartScreenProvider } from '../chart-frame/chart-screen.ts';
import { PlaceSearchPanel } from './PlaceSearchPanel.tsx';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

const camera = { flyTo: vi.fn(), fitBounds: vi.fn(), middle: () => null };
const picture = { canvas: null, center: { lat: 42, lon: -71 } };
const screen = { camera } as unknown as Parameters<typeof ChartScreenProvider>[0]['value'];
const place = (name: string, more: object = {}) => ({
  name,
  lon: -71,
  lat: 42,
  bbox: [-71, 42, -71, 42],
  layer: 'SEAARE',
  match: 'prefix',
  distance_m: 3704,
  bearing_deg: 5.4,
  scamin: 22_000,
  ...more,
});

let answer: () => Promise<object>;
const questions: SearchQuestion[] = [];
const transport = {
  async search(question: SearchQuestion) {
    questions.push(question);
    return readSearchAnswer((await answer()) as Record<string, unknown>);
  },
};

let panel: HTMLElement;
const field = () => panel.querySelector('input')!;
const rows = () => [...panel.querySelectorAll('[role=option]')].map((row) => row.textContent);
const press = (key: string) =>
  act(async () => {
    field().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  });
async function search(text: string) {
  await act(async () => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(field(), text);
    field().dispatchEvent(new Event('input', { bubbles: true }));
  });
  await press('Enter');
}

beforeEach(async () => {
  questions.length = 0;
  panel = document.createElement('div');
  await act(async () =>
    createRoot(panel).render(
      <ChartScreenProvider value={screen}>
        <ChartPictureProvider value={picture}>
          <PlaceSearchPanel transport={transport} isOpen />
        </ChartPictureProvider>
      </ChartScreenProvider>,
    ),
  );
});

it('asks only for two letters and more, lists what was found, and moves the chart by the keys', async () => {
  const bay = place('Bay', { kind: 'place', bbox: [-71.2, 41.9, -70.9, 42.1], scamin: null });
  answer = async () => ({ results: [place('Race'), bay], total_count: 9 });
  await search(' a ');
  expect(questions).toHaveLength(0);
  await search(' ra ');
  expect(questions).toMatchObject([{ q: 'ra', near: [-71, 42] }]);
  expect(rows()).toEqual(['RaceSEAARE · 2.00 nm · 005°', 'BaySEAARE · 2.00 nm · 005°']);
  expect(panel.textContent).toContain('SHOWING 2 OF 9');
  // On a phone the explanation would stand where they are looked for.
  expect(panel.textContent).not.toContain('Searches names charted');
  await press('ArrowDown');
  await press('Enter');
  expect(camera.flyTo).toHaveBeenCalledWith(
    expect.objectContaining({ lat: 42 }),
    expect.closeTo(14.7, 1),
  );
  await press('ArrowDown');
  await press('Enter');
  expect(camera.fitBounds).toHaveBeenCalledWith([-71.2, 41.9, -70.9, 42.1], 12);
  expect(panel.textContent).toContain('Nothing has been checked about this water');
  // On a phone the panel makes room for the place, until something else is looked for.
  expect(panel.querySelector('[data-yields=true]')).not.toBeNull();
  // Past the last row Return searches again.
  await press('ArrowDown');
  await press('Enter');
  expect(questions).toHaveLength(2);
  // Whoever types again looks for something else, whatever row was active.
  await press('ArrowDown');
  await search('port');
  expect(questions[2]).toMatchObject({ q: 'port' });
  expect(panel.querySelector('[data-yields=true]')).toBeNull();
});

it('shows no ranges from a place without charts', async () => {
  const coverage = { covered: false, message: 'No chart here.' };
  answer = async () => ({ results: [place('Race')], coverage });
  await search('race');
  expect(panel.textContent).toContain('NO ZAVO COVERAGE AT THIS VIEWNo chart here.');
  expect(rows()).toEqual(['RaceSEAARE']);
});

it('says that a silent service did not answer, and can be asked again', async () => {
  answer = () => Promise.reject(new SearchError('network', 'Silence.'));
  await search('race');
  expect(panel.textContent).toContain('Charted-place search did not answer');
  answer = async () => ({ results: [place('Port Orange', { match: 'fuzzy' })] });
  await search('portland');
  expect(panel.textContent).toMatch(/no name matching “portland”.*none of them matches/s);
  expect(rows()).toEqual([]);
});
