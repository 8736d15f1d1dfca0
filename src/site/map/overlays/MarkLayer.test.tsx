// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { mapSize } from '../../../lib/map/screen-view.ts';
import { MarkLayer, type MarkLayerProps } from './MarkLayer.tsx';
import { keptMarks } from './mark-places.ts';
import { PinPainter } from './pin-painter.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** A flat chart of 1000 × 800 px with 100 px to the degree. */
function flatMap(): RendererMap {
  const container = document.body.appendChild(document.createElement('div'));
  Object.defineProperties(container, {
    clientWidth: { value: 1000 },
    clientHeight: { value: 800 },
  });
  const map = {
    project: ([longitude, latitude]: [number, number]) => ({
      x: 500 + longitude * 100,
      y: 400 - latitude * 100,
    }),
    unproject: ([x, y]: [number, number]) => ({ lng: (x - 500) / 100, lat: (400 - y) / 100 }),
    getCenter: () => ({ lng: 0, lat: 0 }),
    getZoom: () => 5,
    getBearing: () => 0,
    getPitch: () => 0,
    getVerticalFieldOfView: () => 36,
    getContainer: () => container,
    getCanvasContainer: () => container,
    isMoving: () => false,
    on: () => map,
    off: () => map,
  };
  return map as unknown as RendererMap;
}

const REEF = { id: 'reef', name: 'Reef', lat: 1, lon: 1 };
const onPick = vi.fn();
const onMove = vi.fn(async () => {});
let root: Root;
let map: RendererMap;

const show = (props: Partial<MarkLayerProps>) =>
  act(() =>
    root.render(
      <MarkLayer
        map={map}
        marks={[REEF]}
        selectedIds={new Set()}
        onPick={onPick}
        size={1}
        look={{}}
        {...props}
      />,
    ),
  );
const pin = () => document.querySelector<HTMLElement>('[data-mark]')!;
const said = () => document.querySelector('[role=status]')?.textContent?.trim();
const press = (key: string, target: HTMLElement = pin(), shiftKey = false) =>
  act(async () => {
    const init = { key, shiftKey, bubbles: true, cancelable: true };
    if (target.dispatchEvent(new KeyboardEvent('keydown', init)) && key === 'Enter') target.click();
  });

beforeEach(() => {
  map = flatMap();
  root = createRoot(document.createElement('div'));
});
afterEach(() => {
  act(() => root.unmount());
  document.body.replaceChildren();
  vi.clearAllMocks();
});

it('moves a mark by keys, and stores it only when it is put down', async () => {
  show({ onMove });
  await press('ArrowRight');
  await press('ArrowRight');
  expect(said()).toContain('Moving Reef. Now at 1.00000° N  1.08000° E.');
  await press('Escape');
  expect([said(), onMove.mock.calls]).toEqual(['Move cancelled. Reef is back where it was.', []]);
  await press('ArrowRight');
  await press('ArrowUp', pin(), true);
  await press('Enter');
  expect(onMove).toHaveBeenCalledExactlyOnceWith('reef', expect.closeTo(1.4), expect.closeTo(1.04));
  expect(said()).toBe('Reef placed at 1.40000° N  1.04000° E.');
  expect(onPick).not.toHaveBeenCalled();
  await press('Enter');
  expect(onPick).toHaveBeenCalledOnce();
});

it('lets a finger take along a mark that was tapped, and move the chart from any other', async () => {
  const onChart = vi.fn();
  map.getContainer().addEventListener('touchstart', onChart);
  const at = (clientX: number, finger = 1) => ({
    bubbles: true,
    pointerId: finger,
    isPrimary: finger === 1,
    pointerType: 'touch',
    clientX,
    clientY: 300,
  });
  const swipe = async (end = 'pointerup', finger = 1) => {
    const [from, to] = [at(600, finger), at(700, finger)];
    await act(async () => void pin().dispatchEvent(new PointerEvent('pointerdown', from)));
    await act(async () => void pin().dispatchEvent(new Event('touchstart', { bubbles: true })));
    await act(async () => void window.dispatchEvent(new PointerEvent('pointermove', to)));
    await act(async () => void window.dispatchEvent(new PointerEvent(end, to)));
    return [onMove.mock.calls.length, onChart.mock.calls.length];
  };
  show({ onMove });
  expect(await swipe()).toEqual([0, 1]);
  // The list has picked it, and the chart has moved there.
  show({ onMove, selectedIds: new Set(['reef']) });
  expect(await swipe()).toEqual([0, 2]);
  await act(async () => pin().click());
  const draw = vi.spyOn(PinPainter.prototype, 'draw');
  // A call comes in, or the system takes the finger for its own.
  expect(await swipe('pointercancel')).toEqual([0, 2]);
  expect(draw.mock.lastCall?.[1].marks).toEqual([REEF]);
  expect(await swipe()).toEqual([1, 2]);
  // With a second finger, both have the chart, whichever of them is on the mark.
  await act(async () => void pin().dispatchEvent(new PointerEvent('pointerdown', at(600))));
  await act(async () => void window.dispatchEvent(new PointerEvent('pointermove', at(580))));
  expect(await swipe('pointerup', 2)).toEqual([1, 3]);
  await act(async () => void window.dispatchEvent(new PointerEvent('pointerup', at(500))));
  expect(onMove).toHaveBeenCalledOnce();
  expect(draw.mock.lastCall?.[1].marks).toEqual([REEF]);
  show({ onMove });
  show({ onMove, selectedIds: new Set(['reef']) });
  expect(await swipe()).toEqual([1, 4]);
});

it('leaves marks where they are when they can only be picked', async () => {
  show({ ordinals: new Map([['reef', '1·3']]) });
  await press('ArrowRight');
  await press('Enter');
  expect([said(), onPick.mock.calls.length]).toEqual(['', 1]);
  expect(pin().getAttribute('aria-label')).toBe(
    'Reef, 1.00000° N  1.00000° E. Mark 1·3 in this plan.',
  );
});

it('drops a mark where the chart is pressed, or under the crosshair', async () => {
  const onDrop = vi.fn(async () => ({ ok: true }));
  show({ onDrop });
  const crosshair = document.activeElement as HTMLElement;
  expect(said()).toContain('Crosshair at 0.00000° N');
  await press('ArrowDown', crosshair, true);
  await press('Enter', crosshair);
  const ground = document.querySelector('[data-testid="chart.dropGround"]');
  const click = { bubbles: true, clientX: 700, clientY: 300, detail: 1 };
  await act(async () => void ground?.dispatchEvent(new MouseEvent('click', click)));
  expect(onDrop.mock.calls).toEqual([
    [expect.closeTo(-0.4), 0],
    [1, 2],
  ]);
  expect(said()).toBe('Mark dropped at 1.00000° N  2.00000° E.');
  await act(async () => pin().click());
  expect([onDrop.mock.calls.length, onPick.mock.calls.length]).toEqual([2, 1]);
});

it('keeps a button for marks near the chart, and for the one in use', () => {
  const marks = ['near', 'far', 'held'].map((id) => ({ id }));
  const points = [-200, -2_000, -2_000].map((x) => ({ x, y: 0 }));
  const size = { width: 1_000, height: 800 };
  const kept = keptMarks(null, marks, points, size, ['held']);
  expect([...(kept ?? [])]).toEqual(['near', 'held']);
  expect(keptMarks(kept, marks, points, size, ['held'])).toBe(kept);
});

it('takes a picture that was long in the making along with a chart that zooms, for a while', () => {
  const layer = document.createElement('div');
  const canvas = layer.appendChild(document.createElement('canvas'));
  const painter = new PinPainter(layer);
  const scene = { marks: [REEF], selected: new Set<string>(), heldId: null, ordinals: null };
  const pins = { ...scene, size: 1, look: {} };
  const clock = vi.spyOn(performance, 'now').mockReturnValue(0);
  const [before] = painter.draw(map, pins, true);
  clock.mockReturnValue(50);
  painter.rest(0);
  const zoomed = {
    ...map,
    getZoom: () => 6,
    project: ([longitude, latitude]: [number, number]) => ({
      x: 480 + longitude * 200,
      y: 410 - latitude * 200,
    }),
  } as unknown as RendererMap;
  expect(painter.slide(zoomed, pins)).toBe('-20px 10px');
  // Where the picture is taken, its pin stands as if it had been drawn anew.
  const { translate, scale, transformOrigin } = canvas.style;
  const [across, down] = translate.split(' ').map(Number.parseFloat);
  const [x, y] = transformOrigin.split(' ').map(Number.parseFloat);
  const taken = {
    x: x! + Number(scale) * (before!.x - x!) + across!,
    y: y! + Number(scale) * (before!.y - y!) + down!,
  };
  expect(taken).toEqual(painter.draw(zoomed, pins, false)[0]);
  clock.mockReturnValue(2000);
  expect(painter.slide({ ...zoomed, getZoom: () => 6.1 } as RendererMap, pins)).toBeNull();
});

it('covers the whole chart also after the page has been made smaller', () => {
  const layer = document.createElement('div');
  const canvas = layer.appendChild(document.createElement('canvas'));
  const painter = new PinPainter(layer);
  // As many pixels of the screen as before, and more of the page.
  const zoomed = (devicePixelRatio: number) => {
    vi.stubGlobal('devicePixelRatio', devicePixelRatio);
    const [clientWidth, clientHeight] = [1920 / devicePixelRatio, 1080 / devicePixelRatio];
    return Object.assign(map, {
      getCanvas: () => ({ width: 1920, height: 1080 }),
      getContainer: () => ({ clientWidth, clientHeight }),
    });
  };
  const pins = { marks: [REEF], selected: new Set<string>(), heldId: null, ordinals: null };
  const widths = [1.5, 1].map((ratio) => {
    painter.draw(zoomed(ratio), { ...pins, size: 1, look: {} }, true);
    return [mapSize(map).width, canvas.style.width];
  });
  vi.unstubAllGlobals();
  expect(widths).toEqual([
    [1280, '1280px'],
    [1920, '1920px'],
  ]);
});
