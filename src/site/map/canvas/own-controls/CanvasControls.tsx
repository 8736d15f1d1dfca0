/*
 * Lays the chart's own controls over the canvas and connects them to the map and to the page's
 * state. Mode, band and colour table are reported upwards through callbacks, while zooming goes
 * straight to the renderer. One listener on the map feeds both the readout of the pointer's
 * position and that of the feature under it. The map may still be null: what needs it is then left
 * out or does nothing, and the rest is drawn all the same.
 */
import type { MapMouseEvent, Map as RendererMap } from 'maplibre-gl';
import { useEffect, useState } from 'react';
import { Link } from 'react-router';
import {
  type ColourTableName,
  S52_COLOUR_TABLES,
} from '../../../../portrayal/catalogue/colour-tables.ts';
import { chartDataCredits } from '../../../../portrayal/catalogue/tile-credits.ts';
import type { ChartBand } from '../../../../portrayal/style/chart-bands.ts';
import { CLIPBOARD_NOTES } from '../../../ui/clipboard-note.ts';
import { useHasScreen } from '../../../ui/has-screen.ts';
import { NavDisclaimerPill } from '../../../ui/NavDisclaimer.tsx';
import { useCopyNote } from '../../../ui/use-copy-note.ts';
import { CheckGlyph, CopyGlyph } from '../canvas-glyphs.tsx';
import type { ChartCanvasState } from '../canvas-state.ts';
import type { MapMode } from '../chart-settings.ts';
import { BandZoomLadder } from './BandZoomLadder.tsx';
import styles from './CanvasControls.module.css';
import { ChartDataCredit, MapModePanel } from './MapModePanel.tsx';
import { ProjectionToggle } from './ProjectionToggle.tsx';
import { ScaleBar } from './ScaleBar.tsx';
import { chartFeatureAt, useChartPopup } from './use-chart-popup.tsx';

interface CanvasControlsProps {
  map: RendererMap | null;
  region: string;
  state: ChartCanvasState;
  colorTable: ColourTableName;
  isLocked: boolean;
  /**
   * Which layers lie beneath the chart; used for the credits alone.
   */
  underlays: { land: boolean; relief: boolean; base: boolean };
  onMode(mode: MapMode): void;
  onBand(band: ChartBand): void;
  onColorTable(table: ColourTableName): void;
}

/** The canvas's own controls, for pages that bring none. */
export function CanvasControls(props: CanvasControlsProps) {
  const { map, region, state, colorTable, isLocked, underlays, onMode, onBand, onColorTable } =
    props;
  const { mode, band, zoom } = state;
  const pointer = usePointer(map, region);
  const popup = useChartPopup(map, region);
  // Pressing the band that is already chosen leaves chart mode. With Coastal chosen, Coastal again
  // goes back to continuous, while Harbor stays in chart mode and changes the band.
  const chooseBand = (chosen: ChartBand) => {
    const isLeaving = mode === 'chart' && chosen === band;
    onMode(isLeaving ? 'continuous' : 'chart');
    // On leaving, the band is kept as it was.
    if (!isLeaving) onBand(chosen);
  };
  return (
    <>
      {/* The browser colours its own bars like this. */}
      <meta name="theme-color" content={S52_COLOUR_TABLES[colorTable].UIBCK} />
      <MapModePanel
        region={region}
        mode={mode}
        band={band}
        colorTable={colorTable}
        isLocked={isLocked}
        onMode={onMode}
        onBand={onBand}
        onColorTable={onColorTable}
      />
      <NavDisclaimerPill className={styles.disclaimer} />
      <ProjectionToggle />
      <BandZoomLadder
        zoom={zoom}
        mapMode={mode}
        selectedBand={band}
        onZoomChange={(wanted) => map?.zoomTo(wanted)}
        onBandClick={chooseBand}
      />
      <div className={styles.bottom}>
        {pointer.feature && <HoverReadout {...pointer.feature} />}
        {map && <ScaleBar map={map} />}
        {pointer.at && <CursorReadout {...pointer.at} />}
        <CreditLine region={region} underlays={underlays} />
      </div>
      {popup}
    </>
  );
}

interface HoveredFeature {
  layer: string;
  properties: Readonly<Record<string, unknown>>;
}

/** Where the pointer is, and what of the chart lies under it. */
function usePointer(map: RendererMap | null, region: string) {
  // Kept apart from the feature, because the position follows the pointer even while the map moves
  // and the feature does not.
  const [at, setAt] = useState<{ lng: number; lat: number } | null>(null);
  const [feature, setFeature] = useState<HoveredFeature | null>(null);
  useEffect(() => {
    if (!map) return;
    const follow = ({ point, lngLat }: MapMouseEvent) => {
      setAt({ lng: lngLat.lng, lat: lngLat.lat });
      // A chart in motion is neither read nor clicked, and looking costs frames.
      if (map.isMoving()) return;
      // The same lookup that the popup's module offers, so the hand cursor and the readout go by
      // one answer.
      const found = chartFeatureAt(map, region, point);
      // An empty string removes the inline cursor and lets the stylesheet decide again.
      map.getCanvas().style.cursor = found ? 'var(--mirl-cursor-pointer, pointer)' : '';
      setFeature(found ? { layer: found.sourceLayer ?? '', properties: found.properties } : null);
    };
    map.on('mousemove', follow);
    // The same function must be passed to take the listener off. A new map or region runs this
    // before listening afresh.
    return () => void map.off('mousemove', follow);
  }, [map, region]);
  return { at, feature };
}

const MOST_ENTRIES = 8;

function HoverReadout({ layer, properties }: HoveredFeature) {
  // Filtered before it is cut, so that hidden keys take none of the eight places.
  const entries = Object.entries(properties)
    .filter(([key]) => key !== 'layer' && !key.startsWith('_'))
    .slice(0, MOST_ENTRIES);
  return (
    <div className={styles.hover}>
      <strong>{layer}</strong>
      {entries.map(([key, value]) => (
        <div key={key}>
          {key}: {String(value)}
        </div>
      ))}
    </div>
  );
}

/**
 * Written latitude first, with five decimals, which is about a metre of latitude.
 */
function CursorReadout({ lng, lat }: { lng: number; lat: number }) {
  const { note, copy } = useCopyNote();
  // Where the browser keeps the clipboard to itself, the button stays as it was.
  const isCopied = note === CLIPBOARD_NOTES.copied;
  // The address is read at the press and not at render, so the link holds the view as the address
  // bar has it then.
  return (
    <div className={styles.cursor}>
      <button
        type="button"
        title={isCopied ? 'Copied!' : 'Copy link to this view'}
        aria-label="Copy link to this view"
        onClick={() => copy(location.href)}
      >
        {isCopied ? <CheckGlyph size={14} /> : <CopyGlyph size={14} />}
      </button>
      {lat.toFixed(5)}, {lng.toFixed(5)}
    </div>
  );
}

/**
 * Credits the chart's data and whatever lies beneath it. Relief is credited only together with
 * land. The space before each dot is made a non-breaking one, which ties the dot to the word
 * before it.
 */
function CreditLine({
  region,
  underlays: { land, relief, base },
}: Pick<CanvasControlsProps, 'region' | 'underlays'>) {
  // The link is shown only where the site has such a page.
  const hasScreen = useHasScreen();
  // No line begins with a dot.
  const credits = chartDataCredits({ land, relief: relief && land, base })?.replaceAll(
    ' ·',
    '\u00a0·',
  );
  // The link keeps its click to itself, so handlers further out do not see it.
  return (
    <div className={styles.credit}>
      <ChartDataCredit region={region} />
      {hasScreen('/attribution') && (
        <>
          {'\u00a0· '}
          <Link to="/attribution" onClick={(event) => event.stopPropagation()}>
            Attribution
          </Link>
        </>
      )}
      {credits && <span data-testid="map.contextAttribution">{`\u00a0· ${credits}`}</span>}
    </div>
  );
}
