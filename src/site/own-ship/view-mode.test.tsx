// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { RELIEF_TILE_SET } from '../../portrayal/catalogue/tile-sets.ts';
import { horizonZoom } from './horizon.ts';
import { useHorizonCamera, useTerrain, type ViewMode } from './view-mode.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** A map that holds its zoom within its bounds, and the terrain and sources that it is given. */
function mapOf(height: number) {
  const listeners = new Map<string, () => void>();
  const state = { height, zoom: 14, terrain: null as object | null, sources: new Set<string>() };
  const map = {
    style: {},
    on: (event: string, listener: () => void) => listeners.set(event, listener),
    off: (event: string) => listeners.delete(event),
    once: (event: string, listener: () => void) => listeners.set(event, listener),
    getContainer: () => ({ clientHeight: state.height }),
    getCenter: () => ({ lng: 0, lat: 0 }),
    getVerticalFieldOfView: () => 36.87,
    getZoom: () => state.zoom,
    setMinZoom(least: number | null) {
      state.zoom = Math.max(state.zoom, least ?? 0);
    },
    setMaxZoom(most: number | null) {
      state.zoom = Math.min(state.zoom, most ?? 24);
    },
    setMaxPitch: () => {},
    easeTo: ({ zoom }: { zoom: number }) => Object.assign(state, { zoom }),
    getSource: (id: string) => (state.sources.has(id) ? {} : undefined),
    getTerrain: () => state.terrain,
    setTerrain: (terrain: object | null) => Object.assign(state, { terrain }),
  };
  const fire = (event: string) => listeners.get(event)?.();
  return { map: map as unknown as RendererMap, state, fire };
}

function run<Props extends object>(use: (props: Props) => void) {
  const Trial = (props: Props) => {
    use(props);
    return null;
  };
  const root = createRoot(document.createElement('div'));
  return (props: Props) => act(() => root.render(<Trial {...props} />));
}

it('has the sea end as far away when a phone is turned', () => {
  const { map, state, fire } = mapOf(844);
  run(() => useHorizonCamera(map, { is3d: true, isHorizon: true } as ViewMode))({});
  fire('moveend');
  state.height = 390;
  fire('resize');
  expect(state.zoom).toBeCloseTo(horizonZoom(0, 390, 36.87));
});

it('raises the land of a map that is made anew once its heights are there', () => {
  const show = run(({ map, isLayered }: { map: RendererMap; isLayered: boolean }) =>
    useTerrain(map, true, isLayered),
  );
  for (const { map, state } of [mapOf(800), mapOf(800)]) {
    show({ map, isLayered: false });
    expect(state.terrain).toBeNull();
    state.sources.add(RELIEF_TILE_SET);
    show({ map, isLayered: true });
    expect(state.terrain).toMatchObject({ source: RELIEF_TILE_SET });
  }
});
