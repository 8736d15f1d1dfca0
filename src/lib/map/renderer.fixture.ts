/*
 * Builds a fake map for tests from plain maps and arrays. A test sets tiles with `show`, sends
 * events with `fire`, then reads in `reloaded`, `aborted` and `refreshed` what was asked of the
 * renderer. Those requests are only written down: they change no tile and fire no event, so a test
 * does both itself.
 */
import type { Map as RendererMap } from 'maplibre-gl';

interface FakeTile {
  state: string;
  tileID: { key: string; canonical: { x: number; y: number; z: number } };
}

/** A renderer's inner parts as far as they are looked at, with tiles that a test can set. */
export function fakeRenderer(sources: Record<string, { type?: string; tiles?: string[] }>) {
  const listeners = new Map<string, Set<(event: object) => void>>();
  const reloaded: string[] = [];
  const aborted: string[] = [];
  const refreshed: unknown[] = [];
  const managers = Object.fromEntries(
    Object.entries(sources).map(([id, { type = 'vector', tiles }]) => {
      const templates = tiles ?? [`https://t/${id}/{z}/{x}/{y}`];
      const held = new Map<string, FakeTile>();
      return [
        id,
        {
          held,
          getIds: () => [...held.keys()],
          getTileByID: (key: string) => held.get(key),
          _reloadTile: (key: string) => reloaded.push(key),
          _source: {
            type,
            tiles: templates,
            abortTile: (tile: FakeTile) => aborted.push(tile.tileID.key),
          },
        },
      ];
    }),
  );
  const on = (name: string, listener: (event: object) => void) => {
    // A set holds a listener once, even if it is added twice for the same name.
    listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
  };
  const off = (name: string, listener: (event: object) => void) =>
    listeners.get(name)?.delete(listener);
  const refreshTiles = (id: string, places: unknown[]) => refreshed.push([id, places]);
  return {
    map: { style: { tileManagers: managers }, on, off, refreshTiles } as unknown as RendererMap,
    reloaded,
    aborted,
    refreshed,
    fire(name: string, event: object = {}) {
      // Goes through a copy, so listeners can come off or be added meanwhile without changing who
      // hears this event.
      for (const listener of [...(listeners.get(name) ?? [])]) listener(event);
    },
    /** Sets the states of a source's tiles by their keys; all others go. */
    show(id: string, states: Record<string, string>) {
      const held = managers[id]!.held;
      for (const key of held.keys()) if (!(key in states)) held.delete(key);
      for (const [key, state] of Object.entries(states)) {
        const known = held.get(key);
        // Changed in place, so a tile that was fetched earlier shows its new state too. A new tile
        // takes its x from its key: "7" gives x 7, y 0, z 5, and a key that is no number gives
        // NaN.
        if (known) known.state = state;
        else held.set(key, { state, tileID: { key, canonical: { x: Number(key), y: 0, z: 5 } } });
      }
    },
    tile: (id: string, key: string) => managers[id]!.held.get(key),
  };
}
