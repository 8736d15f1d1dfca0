/*
 * Runs a chart without controls behind a headline and tells its owner when it is ready, charted or
 * lost. The component passes its callbacks to showHeroChart, which opens the map at the first
 * view, adds the chart layers, starts the drift and returns the function that undoes it all.
 * "ready" comes with the layers, "charted" once their source holds features.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import styles from './HeroChart.module.css';
import { HERO_LAYER_SPECS, HERO_SOURCE, heroLayers } from './hero-layers.ts';
import type { HeroMapStatus } from './hero-status.ts';
import { HERO_VIEWS } from './hero-views.ts';
import { holdsFeatures, openLiveMap, type RendererMap } from './live-map.ts';
import { basemapCredit, chartsCredit, type MapCredits, publicTiles } from './public-tiles.ts';

const TILE_SET = 'mirl-hero';
const DRIFT_MS = 42_000;
/** Letters and symbols of the basemap may be long in coming; the chart doesn't wait for them. */
const STYLE_PATIENCE_MS = 4000;

/**
 * Several specs draw from the same source layer; the set brings nine specs down to five names.
 */
const SOURCE_LAYERS = [...new Set(HERO_LAYER_SPECS.map(({ sourceLayer }) => sourceLayer))];

interface HeroChartProps {
  onStatusChange: (status: HeroMapStatus) => void;
  onCredits: (credits: MapCredits) => void;
  reducedMotion: boolean;
}

/** A chart that nobody can move, drifting slowly between two views of one coast. */
export default function HeroChart(props: HeroChartProps) {
  const element = useRef<HTMLDivElement>(null);
  const [isReady, setReady] = useState(false);
  // The map is opened once, so callbacks are looked up here at the time of the call. The wish for
  // less motion is read only at the opening.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  useEffect(
    () =>
      showHeroChart(element.current!, {
        isStill: latest.current.reducedMotion,
        tell: (status) => {
          if (status === 'ready') setReady(true);
          latest.current.onStatusChange(status);
        },
        credit: (credits) => latest.current.onCredits(credits),
      }),
    [],
  );
  return (
    <div className={styles.fade} data-ready={isReady || undefined} aria-hidden="true">
      <div ref={element} className={styles.map} />
    </div>
  );
}

interface Show {
  isStill: boolean;
  tell: (status: HeroMapStatus) => void;
  credit: (credits: MapCredits) => void;
}

function showHeroChart(element: HTMLElement, { isStill, tell, credit }: Show): () => void {
  let live: ReturnType<typeof openLiveMap>;
  const lost = () => tell('unavailable');
  try {
    live = openLiveMap({ element, onLost: lost, interactive: false, ...HERO_VIEWS[0] });
  } catch {
    lost();
    return () => undefined;
  }
  const { map, close } = live;
  const leaving = new AbortController();
  let hasStyle = false;
  let isReady = false;
  let isCharted = false;
  let endDrift = () => {};

  // Can run twice, first from the timer and again on "load". The second run adds whatever layers
  // are still absent and stops before it would credit, report or start a second drift.
  const showCharts = () => {
    const { sources } = map.getStyle();
    addCharts(map);
    if (isReady) return;
    isReady = true;
    credit({ basemap: basemapCredit(sources) });
    tell('ready');
    if (!isStill) endDrift = drift(map);
  };
  map.once('styledata', () => {
    hasStyle = true;
  });
  map.once('load', showCharts);
  const patience = setTimeout(() => {
    // With no style yet there is nothing to add layers to; "load" then remains the way in.
    if (hasStyle) showCharts();
  }, STYLE_PATIENCE_MS);
  map.on('sourcedata', ({ sourceId, isSourceLoaded }) => {
    if (isCharted || sourceId !== HERO_SOURCE || !isSourceLoaded) return;
    if (!holdsFeatures(map, HERO_SOURCE, SOURCE_LAYERS)) return;
    isCharted = true;
    tell('charted');
    void chartsCredit(TILE_SET, leaving.signal).then((charts) => {
      if (!leaving.signal.aborted) credit({ charts });
    });
  });
  return () => {
    leaving.abort();
    clearTimeout(patience);
    endDrift();
    close();
  };
}

function addCharts(map: RendererMap): void {
  if (!map.getSource(HERO_SOURCE)) {
    const tiles = [publicTiles(TILE_SET)];
    map.addSource(HERO_SOURCE, { type: 'vector', tiles, minzoom: 9, maxzoom: 14 });
  }
  for (const layer of heroLayers()) if (!map.getLayer(layer.id)) map.addLayer(layer);
  map.triggerRepaint();
}

/** One long movement after the other. A page that nobody sees stands still. */
function drift(map: RendererMap): () => void {
  // The map opens at view 0, so the first movement goes to view 1; with two views the order is 1,
  // 0, 1 and so on.
  let at = 0;
  const next = () => {
    // Leaves before the count goes up, so no view is skipped while the page is hidden.
    if (document.hidden) return;
    at = (at + 1) % HERO_VIEWS.length;
    // Even speed, and as long as the interval, so one movement takes over where the last one ends.
    map.easeTo({ ...HERO_VIEWS[at], duration: DRIFT_MS, easing: (progress) => progress });
  };
  next();
  const timer = setInterval(next, DRIFT_MS);
  return () => clearInterval(timer);
}
