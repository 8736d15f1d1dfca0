import { type ReactNode, useState } from 'react';
import type { ColourTableName } from '../../../../portrayal/catalogue/colour-tables.ts';
import {
  CHART_BAND_COLOURS,
  CHART_BAND_ORDER,
  CHART_BANDS,
  type ChartBand,
} from '../../../../portrayal/style/chart-bands.ts';
import { classes } from '../../../ui/classes.ts';
import { ChevronGlyph } from '../../../ui/glyphs.tsx';
import { useHasScreen } from '../../../ui/has-screen.ts';
import {
  AnchorGlyph,
  InfoGlyph,
  MoonGlyph,
  NavigationGlyph,
  SunGlyph,
  SunsetGlyph,
} from '../canvas-glyphs.tsx';
import type { MapMode } from '../chart-settings.ts';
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
  const [isOpen, setOpen] = useState(false);
  return (
    <section className={classes(styles.panel, isOpen && styles.open)} aria-label="Chart view">
      <h2>Map Mode</h2>
      <div className={styles.choices}>
        <Choice
          name="Continuous"
          Glyph={NavigationGlyph}
          isChosen={mode === 'continuous'}
          onChoose={() => onMode('continuous')}
        />
        <Choice
          name="Chart"
          Glyph={AnchorGlyph}
          isChosen={mode === 'chart'}
          onChoose={() => onMode('chart')}
        />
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
          <Choice
            key={table}
            name={name}
            Glyph={Glyph}
            isChosen={table === colorTable}
            onChoose={() => onColorTable(table)}
          />
        ))}
      </div>
      <p>Region: {region}</p>
      <Attribution region={region} isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />
    </section>
  );
}

function Choice({
  name,
  Glyph,
  isChosen,
  onChoose,
}: {
  name: string;
  Glyph: typeof SunGlyph;
  isChosen: boolean;
  onChoose(): void;
}) {
  return (
    <button type="button" title={name} aria-pressed={isChosen} onClick={onChoose}>
      <Glyph />
      <span className={styles.name}>{name}</span>
    </button>
  );
}

const DARK_BANDS: readonly ChartBand[] = ['Overview', 'General'];

const bandLook = (band: ChartBand) => ({
  background: CHART_BAND_COLOURS[band],
  color: DARK_BANDS.includes(band) ? '#ffffff' : '#0b1116',
});

function Attribution({
  region,
  isOpen,
  onToggle,
}: {
  region: string;
  isOpen: boolean;
  onToggle(): void;
}) {
  const hasScreen = useHasScreen();
  return (
    <>
      <button
        type="button"
        className={styles.attribution}
        title={isOpen ? 'Hide attribution' : 'Show attribution'}
        aria-expanded={isOpen}
        aria-controls="map-attribution-body"
        onClick={onToggle}
      >
        <InfoGlyph />
        <span className={styles.name}>Attribution</span>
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
