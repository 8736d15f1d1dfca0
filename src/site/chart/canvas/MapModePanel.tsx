import { type ReactNode, useState } from 'react';
import type { ColourTableName } from '../../portrayal/catalogue/colour-tables.ts';
import {
  CHART_BAND_COLOURS,
  CHART_BAND_ORDER,
  CHART_BANDS,
  type ChartBand,
} from '../../portrayal/style/chart-bands.ts';
import { useHasScreen } from '../../shell/has-screen.ts';
import { ChevronGlyph } from '../../ui/glyphs.tsx';
import {
  AnchorGlyph,
  InfoGlyph,
  MoonGlyph,
  NavigationGlyph,
  SunGlyph,
  SunsetGlyph,
} from './canvas-glyphs.tsx';
import type { MapMode } from './chart-configuration.ts';
import { CHART_SOURCE_CREDITS } from './chart-source-credits.ts';
import styles from './MapModePanel.module.css';

interface MapModePanelProps {
  region: string;
  mode: MapMode;
  band: ChartBand;
  colorTable: ColourTableName;
  isLocked: boolean;
  onMode(mode: MapMode): void;
  onBand(band: ChartBand): void;
  onColorTable(table: ColourTableName): void;
}

const COLOUR_CHOICES = [
  { table: 'DAY', name: 'Day', Glyph: SunGlyph },
  { table: 'DUSK', name: 'Dusk', Glyph: SunsetGlyph },
  { table: 'NIGHT', name: 'Night', Glyph: MoonGlyph },
] as const;

export function MapModePanel(props: MapModePanelProps) {
  const { region, mode, band, colorTable, isLocked, onMode, onBand, onColorTable } = props;
  return (
    <section className={styles.panel} aria-label="Chart view">
      <h2>Map Mode</h2>
      <div className={styles.choices}>
        <Choice isChosen={mode === 'continuous'} onChoose={() => onMode('continuous')}>
          <NavigationGlyph />
          Continuous
        </Choice>
        <Choice isChosen={mode === 'chart'} onChoose={() => onMode('chart')}>
          <AnchorGlyph />
          Chart
        </Choice>
      </div>
      {mode === 'chart' && (
        <>
          <h2>Scale Band</h2>
          <div className={styles.bands}>
            {CHART_BAND_ORDER.map((each) => (
              <button
                key={each}
                type="button"
                aria-pressed={each === band}
                style={each === band ? bandLook(each) : undefined}
                onClick={() => onBand(each)}
              >
                {CHART_BANDS[each].label}
              </button>
            ))}
          </div>
          <p>
            {isLocked
              ? 'Locked to current view. Coarser bands fill gaps where Harbor cells are absent.'
              : `Showing ${CHART_BANDS[band].label} cells, with coarser bands filling gaps. Zoom is free.`}
          </p>
        </>
      )}
      <h2>Color Table</h2>
      <div className={styles.choices}>
        {COLOUR_CHOICES.map(({ table, name, Glyph }) => (
          <Choice key={table} isChosen={table === colorTable} onChoose={() => onColorTable(table)}>
            <Glyph />
            {name}
          </Choice>
        ))}
      </div>
      <p>Region: {region}</p>
      <Attribution region={region} />
    </section>
  );
}

function Choice({
  isChosen,
  onChoose,
  children,
}: {
  isChosen: boolean;
  onChoose(): void;
  children: ReactNode;
}) {
  return (
    <button type="button" aria-pressed={isChosen} onClick={onChoose}>
      {children}
    </button>
  );
}

const DARK_BANDS: readonly ChartBand[] = ['Overview', 'General'];

const bandLook = (band: ChartBand) => ({
  background: CHART_BAND_COLOURS[band],
  color: DARK_BANDS.includes(band) ? '#ffffff' : '#0b1116',
});

function Attribution({ region }: { region: string }) {
  const [isOpen, setOpen] = useState(false);
  const hasScreen = useHasScreen();
  return (
    <>
      <button
        type="button"
        className={isOpen ? styles.attributionOpen : styles.attribution}
        title={isOpen ? 'Hide attribution' : 'Show attribution'}
        aria-expanded={isOpen}
        aria-controls="map-attribution-body"
        onClick={() => setOpen(!isOpen)}
      >
        <InfoGlyph />
        Attribution
        <ChevronGlyph size={14} />
      </button>
      {isOpen && (
        <ul id="map-attribution-body" className={styles.credits}>
          <li>
            <ChartDataCredit region={region} />
          </li>
          <li>
            <OutsideLink to="https://maplibre.org/">MapLibre</OutsideLink>
          </li>
          <li>
            <OutsideLink to="https://carto.com/attributions">© CARTO</OutsideLink>
          </li>
          <li>
            <OutsideLink to="https://www.openstreetmap.org/copyright">
              © OpenStreetMap contributors
            </OutsideLink>
          </li>
          {hasScreen('/attribution') && (
            <li>
              <OutsideLink to="/attribution">ZAVO attribution & sources →</OutsideLink>
            </li>
          )}
        </ul>
      )}
    </>
  );
}

export function ChartDataCredit({ region }: { region: string }) {
  const office = CHART_SOURCE_CREDITS[region];
  return (
    <>Chart data {office ? <OutsideLink to={office.site}>{office.name}</OutsideLink> : region}</>
  );
}

const OutsideLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <a href={to} target="_blank" rel="noreferrer">
    {children}
  </a>
);
