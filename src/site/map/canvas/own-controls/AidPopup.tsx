/*
 * Renders what a popup says about a charted object, with a fuller form for aids to navigation and
 * a plain list for the rest. Both take descriptions that are already decoded, and share the detail
 * rows and the footer. Rows and sections without a value drop out by themselves, so the popups
 * pass on what they have without checking each time. The aid's form adds badges, a preview of its
 * light and a timing diagram that can be folded away. The badges' symbols are loaded on demand,
 * and the text does not wait for them.
 */
import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import type { NavAidDescription } from '../../../../portrayal/aids/aid-description.ts';
import { describeDayboard } from '../../../../portrayal/aids/aid-words.ts';
import type { FlashPattern } from '../../../../portrayal/aids/flash-pattern.ts';
import {
  type LightSector,
  type LonLat,
  sectorSpan,
} from '../../../../portrayal/aids/light-sectors.ts';
import type { ChartObjectDescription } from '../../../../portrayal/words/charted-objects.ts';
import { classes } from '../../../ui/classes.ts';
import { ChevronGlyph } from '../../../ui/glyphs.tsx';
import styles from './AidPopup.module.css';
import { formatDms } from './format-dms.ts';
import { FlashTimeline, LightFlashPreview } from './LightFlash.tsx';

/** An aid to navigation in words, with its light as it is seen at night. */
export function NavAidPopup({
  decoded,
  flashPattern,
}: {
  decoded: NavAidDescription;
  /**
   * Null leaves out the light's badge, the preview and the timing diagram together.
   */
  flashPattern: FlashPattern | null;
}) {
  const { name, fullName, type, fogSignalAbbr, radarReflector, coordinates } = decoded;
  // The diagram starts open, and the choice lasts as long as this popup stays mounted.
  const [showsTiming, setShowsTiming] = useState(true);
  // An empty string falls through as null does, so the title ends at the type when the aid has no
  // name.
  const title = fullName || name || type;
  // The flags yield false when unset, and the filter drops that along with null and empty words,
  // so no stray dots appear between the kinds.
  const kinds = [
    type,
    decoded.shape,
    decoded.category,
    decoded.isDirectional && 'Directional',
    decoded.isSectorLight && 'Sector',
  ].filter(Boolean);
  const light = [flashPattern?.notation, fogSignalAbbr].filter(Boolean).join(' · ');
  // White has no tint, since it would not show on a light badge; undefined leaves the badge to its
  // stylesheet.
  const lightColour = decoded.lightColourHex === '#ffffff' ? undefined : decoded.lightColourHex;
  return (
    <article className={styles.popup} data-testid="chart.aidPopup">
      <h3 className={styles.title}>{title}</h3>
      {fullName && name && name !== fullName && <p className={styles.shortName}>{name}</p>}
      <p className={styles.kinds}>{kinds.join(' · ')}</p>
      {(flashPattern || fogSignalAbbr || radarReflector) && (
        <div className={styles.chips}>
          {flashPattern && <AidChip icon="light-major" label={light} color={lightColour} />}
          {fogSignalAbbr && <AidChip icon="fog-signal" label={fogSignalAbbr} />}
          {radarReflector && <AidChip icon="radar-transponder" label="Ra Ref" />}
        </div>
      )}
      {flashPattern && (
        <>
          <div className={styles.flash}>
            <LightFlashPreview pattern={flashPattern} />
            <button
              type="button"
              className={classes(styles.timing, showsTiming && styles.open)}
              aria-label="Toggle timing diagram"
              aria-expanded={showsTiming}
              onClick={() => setShowsTiming(!showsTiming)}
            >
              Timing
              <ChevronGlyph size={14} />
            </button>
          </div>
          {showsTiming && <FlashTimeline pattern={flashPattern} />}
        </>
      )}
      <SectorTable sectors={decoded.sectors} />
      <dl className={styles.details}>
        <DetailRow label="Colour" value={decoded.colour} />
        <DetailRow label="Pattern" value={decoded.colourPattern} />
        <DetailRow label="Shape" value={decoded.shape} />
        <DetailRow label="Construction" value={decoded.construction} />
        <DetailRow
          label="Dayboard"
          value={decoded.dayboard && describeDayboard(decoded.dayboard)}
        />
        <TopmarkRow shape={decoded.topmark} meaning={decoded.topmarkMeaning} />
        <DetailRow label="Light" value={decoded.lightCharacterFull} />
        <DetailRow
          label="Orientation"
          value={decoded.orientation === null ? null : `${decoded.orientation}°`}
        />
        <DetailRow label="Fog Signal" value={fogSignalAbbr ? null : decoded.fogSignal} />
        <DetailRow label="Depth" value={decoded.depth === null ? null : `${decoded.depth}m`} />
        <DetailRow label="Status" value={decoded.status} />
        <DetailRow label="System" value={decoded.markingSystem} />
      </dl>
      {decoded.information && <p className={styles.information}>{decoded.information}</p>}
      <PopupFooter coordinates={coordinates} code={decoded.layerName} />
    </article>
  );
}

/** Any other charted object. */
export const FeaturePopup = ({
  type,
  title,
  properties,
  coordinates,
  layerName,
}: ChartObjectDescription & { coordinates: LonLat; layerName: string }) => (
  <article className={styles.popup} data-testid="chart.featurePopup">
    <h3 className={styles.title}>{title}</h3>
    <p className={styles.kinds}>{type}</p>
    <dl className={styles.details}>
      {properties.map(({ label, value }) => (
        <DetailRow key={label} label={label} value={value} />
      ))}
    </dl>
    <PopupFooter coordinates={coordinates} code={layerName} />
  </article>
);

/**
 * Lists the arcs in which a light shows each colour, in the order given.
 */
function SectorTable({ sectors }: { sectors: readonly LightSector[] }) {
  if (sectors.length === 0) return null;
  return (
    <section className={styles.sectors}>
      <h4>Sectors</h4>
      <ul>
        {sectors.map((sector) => {
          // Lights may share an arc, so the notation is part of the row's key beside the two
          // bearings.
          const { sectorStart, sectorEnd, colourHex, notation, allRound } = sector;
          // Taken from the exact bearings and not from the rounded ones printed beside it, so the
          // two may differ by a degree: 10.4 to 20.6 reads 10°–21°, while its span of 10.2 reads
          // 10°.
          const width = Math.round(sectorSpan(sectorStart, sectorEnd));
          return (
            <li key={`${sectorStart} ${sectorEnd} ${notation}`}>
              <span className={styles.swatch} style={{ background: colourHex }} />
              <span>
                {Math.round(sectorStart)}°–{Math.round(sectorEnd)}°
              </span>
              <span className={styles.width}>
                ({width}°{allRound && ', all-round'})
              </span>
              <span className={styles.notation}>{notation}</span>
            </li>
          );
        })}
      </ul>
      <p>Bearings are degrees true as seen from seaward, looking at the light.</p>
    </section>
  );
}

/**
 * Without a shape the whole row goes, even if a meaning is given: the null or empty shape itself
 * becomes the value, which the row below takes as nothing to show.
 */
const TopmarkRow = ({ shape, meaning }: { shape: string | null; meaning: string | null }) => (
  <DetailRow
    label="Topmark"
    value={
      shape && (
        <>
          {shape}
          {meaning && <em>{meaning}</em>}
        </>
      )
    }
  />
);

/**
 * Only null and the empty string hide a row; a 0 is shown. Callers that add a unit must therefore
 * pass null on themselves, as depth and orientation do, or the row would read "nullm".
 */
const DetailRow = ({ label, value }: { label: string; value: ReactNode }) =>
  value === null || value === '' ? null : (
    <div>
      <dt>{label}</dt>
      <dd>{value}</dd>
    </div>
  );

/**
 * Coordinates come as longitude, latitude, but are written latitude first, hence index 1 before
 * index 0. Null leaves just the layer's code.
 */
const PopupFooter = ({ coordinates, code }: { coordinates: LonLat | null; code: string }) => (
  <footer className={styles.footer}>
    {coordinates && (
      <span>
        {formatDms(coordinates[1], true)}, {formatDms(coordinates[0], false)}
      </span>
    )}
    <span>{code}</span>
  </footer>
);

function AidChip({ icon, label, color }: { icon: LegendSymbol; label: string; color?: string }) {
  // Both tones are mixed from the one colour: 55% with the foreground for the text, 16% with
  // transparency for the ground behind it.
  const tint: CSSProperties | undefined = color
    ? {
        // Yellow on white would be lost in the sun.
        color: `color-mix(in srgb, ${color} 55%, var(--mirl-foreground))`,
        background: `color-mix(in srgb, ${color} 16%, transparent)`,
      }
    : undefined;
  return (
    <span className={styles.chip} style={tint}>
      <LegendIcon symbolId={icon} />
      {label}
    </span>
  );
}

type LegendSymbol = 'light-major' | 'fog-signal' | 'radar-transponder';

/** The badge does without its symbol until the glossary has come, which the chart needs for nothing else. */
function LegendIcon({ symbolId, size = 14 }: { symbolId: LegendSymbol; size?: number }) {
  // Null stands both for art that is still loading and for art that could not be had.
  const [svg, setSvg] = useState<string | null>(null);
  useEffect(() => {
    // Imported here and not at the top, so that the glossary's art is fetched when a badge first
    // needs it. If that fails, the badge keeps its label and stays without a symbol.
    import('../../../../portrayal/glossary/glossary-art.ts').then(
      ({ glossaryArt }) => setSvg(glossaryArt(symbolId)),
      () => setSvg(null),
    );
  }, [symbolId]);
  // The markup must be encoded: a raw # would cut the data URL short, and a double quote would end
  // the CSS string.
  const maskImage = svg ? `url("data:image/svg+xml,${encodeURIComponent(svg)}")` : 'none';
  // The box keeps its size while it is empty, so the label does not jump when the symbol comes. It
  // is transparent until then, because without a mask any background would show as a solid square.
  const style = { maskImage, width: size, height: size, opacity: svg ? 1 : 0 };
  return <span className={styles.icon} style={style} />;
}
