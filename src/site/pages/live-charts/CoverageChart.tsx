/*
 * Opens a live map once per mounting, lays the cell outlines over its basemap and reports upward
 * how that went. The component keeps the map in a ref and moves it when another frame is chosen,
 * while showCoverage owns the listeners, the timer and the closing. One status, "charted" or
 * "empty", is settled on per map; "unavailable" can be told besides.
 */
import { useEffect, useLayoutEffect, useRef } from 'react';
import {
  COVERAGE_CELLS,
  COVERAGE_FRAMES,
  COVERAGE_SOURCE,
  type CoverageFrame,
  type CoverageMapStatus,
  coverageLayers,
} from './coverage-layers.ts';
import { holdsFeatures, openLiveMap, type RendererMap, ZoomControl } from './live-map.ts';
import { basemapCredit, chartsCredit, type MapCredits, publicTiles } from './public-tiles.ts';

const TILE_SET = 'mirl-coverage';
const ZOOMS = { minzoom: 0, maxzoom: 8 };
const PADDING = 24;
const FRAME_MS = 900;
const PATIENCE_MS = 12_000;

interface CoverageChartProps {
  frame: CoverageFrame;
  onStatusChange: (status: CoverageMapStatus) => void;
  onCredits: (credits: MapCredits) => void;
}

/** Every issued cell by its own outline; a coast in several scales shines brighter. */
export default function CoverageChart(props: CoverageChartProps) {
  const element = useRef<HTMLDivElement>(null);
  const map = useRef<RendererMap | null>(null);
  // The map is opened by an effect that runs once, so its callbacks go through this ref. They
  // reach the newest props without the map being opened again.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  useEffect(() => {
    const opened = showCoverage(element.current!, {
      tell: (status) => latest.current.onStatusChange(status),
      credit: (credits) => latest.current.onCredits(credits),
    });
    map.current = opened?.map ?? null;
    return () => {
      map.current = null;
      opened?.close();
    };
  }, []);
  const { frame } = props;
  // Starts at the first frame, so mounting causes no animated move; showCoverage fits the opening
  // view itself.
  const shown = useRef(frame);
  useEffect(() => {
    if (shown.current === frame) return;
    shown.current = frame;
    // Somebody pressed for it, so it may move.
    const options = { padding: PADDING, duration: FRAME_MS, essential: true };
    map.current?.fitBounds(frame.bounds, options);
  }, [frame]);
  return <div ref={element} aria-hidden="true" style={{ position: 'absolute', inset: 0 }} />;
}

interface Show {
  tell: (status: CoverageMapStatus) => void;
  credit: (credits: MapCredits) => void;
}

function showCoverage(element: HTMLElement, { tell, credit }: Show) {
  let live: ReturnType<typeof openLiveMap>;
  const lost = () => tell('unavailable');
  try {
    live = openLiveMap({
      element,
      onLost: lost,
      center: [-98, 39],
      zoom: 2,
      minZoom: ZOOMS.minzoom,
      maxZoom: ZOOMS.maxzoom,
      dragRotate: false,
      pitchWithRotate: false,
      cooperativeGestures: true,
    });
  } catch {
    lost();
    return null;
  }
  const { map, close } = live;
  const leaving = new AbortController();
  // The first result stands. Cells that arrive after the patience has run out don't turn "empty"
  // into "charted".
  let isSettled = false;
  const settle = (status: 'charted' | 'empty') => {
    if (isSettled) return;
    isSettled = true;
    tell(status);
  };
  map.addControl(new ZoomControl({ showCompass: false }), 'top-right');
  map.touchZoomRotate.disableRotation();
  map.once('style.load', () => {
    const style = getComputedStyle(document.documentElement);
    const layers = coverageLayers((name) => style.getPropertyValue(`--${name}`));
    if (layers.length === 0) return settle('empty');
    // Read before the cells are added, so the basemap is credited from its own sources alone.
    const { sources } = map.getStyle();
    map.addSource(COVERAGE_SOURCE, { type: 'vector', tiles: [publicTiles(TILE_SET)], ...ZOOMS });
    for (const layer of layers) map.addLayer(layer);
    credit({ basemap: basemapCredit(sources) });
  });
  map.on('sourcedata', ({ sourceId, isSourceLoaded }) => {
    if (isSettled || sourceId !== COVERAGE_SOURCE || !isSourceLoaded) return;
    // A source can count as loaded without holding a single cell, so features are asked for as
    // well.
    if (!holdsFeatures(map, COVERAGE_SOURCE, [COVERAGE_CELLS])) return;
    settle('charted');
    void chartsCredit(TILE_SET, leaving.signal).then((charts) => {
      if (!leaving.signal.aborted) credit({ charts });
    });
  });
  // Runs from the opening of the map, so it also ends the wait for a style that never loads.
  const patience = setTimeout(() => settle('empty'), PATIENCE_MS);
  const start = requestAnimationFrame(() => {
    // The fit is worked out from the size the map knows, so that size is refreshed first.
    map.resize();
    map.fitBounds(COVERAGE_FRAMES[0].bounds, { padding: PADDING, animate: false });
  });
  return {
    map,
    close: () => {
      leaving.abort();
      clearTimeout(patience);
      cancelAnimationFrame(start);
      close();
    },
  };
}
