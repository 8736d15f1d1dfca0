/*
 * Lays out everything known about one place, from the notice about missing data down to the footer
 * with its sources. The tide is asked for once for the whole card, and the station it names goes
 * to useWaterTo, which finds out whether the water to it is closed. Both answers travel in
 * `around` to each section item, where the clearance under a span needs them. Parts without
 * content are left out, heading and all.
 */
import { type ReactNode, useEffect, useState } from 'react';
import type { LatLon, Position } from '../../../lib/geodesy.ts';
import { type DistanceUnits, formatDistance } from '../../../lib/units.ts';
import type { ChartedFacility } from '../../marinas/charted-facility.ts';
import { useTide } from '../../tides/use-tide.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import type { AirGapSurroundings } from '../air-gap/AirGapBlock.tsx';
import type { WaterToStation } from '../air-gap/air-gap.ts';
import type { InspectReport } from '../inspect-report.ts';
import type { InspectSection } from '../inspect-sections.ts';
import { COVERAGE_NOTICES, INSPECT_WORDS as WORDS } from '../inspect-words.ts';
import { chartedDepthWords, formatInspectPosition, seabedWords } from './card-words.ts';
import styles from './InspectCard.module.css';
import { InspectSectionItem, ItemHead } from './InspectSectionItem.tsx';

export interface InspectCardProps {
  report: InspectReport;
  units: DistanceUnits;
  /**
   * Null where no boat is in force or its air draft is not known, so it must not be read as zero.
   */
  airDraftMetres: number | null;
  /** Marinas within the circle, the nearest first. */
  facilities: readonly ChartedFacility[];
  /**
   * Shown only below marinas that are listed: with none in the circle the whole part is gone, and
   * the credit with it.
   */
  facilitiesCredit: string | null;
  /** Whether something closes the water between here and a tide station. */
  isClosedOff(station: Position): Promise<boolean>;
  onReportIssue(): void;
  onClose(): void;
}

/** What is charted at a place, and what could not be read there. */
export function InspectCard(props: InspectCardProps) {
  const { report, units, airDraftMetres, facilities, onReportIssue, onClose } = props;
  const { lat, lon, coverage, sections, depth, seabed, cellIds, chartSource } = report;
  // Hooks must run on every render, so useTide is told whether a span needs the tide instead of
  // being called only then.
  const hasSpans = sections.some(({ airGap }) => airGap);
  const tide = useTide(lat, lon, hasSpans);
  // Until the tide has a bundle there is no station, and the water stays at 'asking'.
  const water = useWaterTo(tide.bundle?.station ?? null, props);
  const around: AirGapSurroundings = { chartSource, tide, water, airDraftMetres, units };
  // While tiles are still loading, sections already found turn the notice into 'partlyLoaded'.
  // With none found it stays 'loading', so an empty card is not taken for an empty chart.
  const state = coverage === 'loading' && sections.length > 0 ? 'partlyLoaded' : coverage;
  const notice = state === 'charted' ? null : COVERAGE_NOTICES[state];
  // Picks the sections of the given kinds and keeps their order. A kind named in none of the calls
  // below would not appear on the card, so a new kind needs a place there.
  const items = (...kinds: InspectSection['kind'][]) =>
    sections
      .filter(({ kind }) => kinds.includes(kind))
      .map((section, index) => (
        <InspectSectionItem key={index} section={section} around={around} />
      ));
  return (
    <>
      <header className={styles.head}>
        <div>
          <p className={styles.eyebrow}>{WORDS.eyebrow}</p>
          <p className={styles.position}>{formatInspectPosition(lat, lon)}</p>
        </div>
        <IconButton
          icon="xmark"
          label={WORDS.close}
          data-testid="inspect.close"
          onClick={onClose}
        />
      </header>
      {notice && (
        <section className={styles.notice} data-testid="inspect.notice">
          <h3>{notice.headline}</h3>
          <p>{notice.detail}</p>
        </section>
      )}
      {depth && (
        <section className={styles.part}>
          <h3>{WORDS.depth}</h3>
          <p className={styles.depth}>{chartedDepthWords(depth, units)}</p>
          <p className={styles.caveat}>{WORDS.depthCaveat}</p>
        </section>
      )}
      <Part heading={WORDS.dangers} items={items('danger')} />
      <Part
        heading={WORDS.facilities}
        items={facilities.map((facility) => (
          <Facility key={facility.id} facility={facility} units={units} />
        ))}
        credit={props.facilitiesCredit}
      />
      <Part heading={WORDS.objects} items={items('navaid', 'bridge', 'cable', 'object')} />
      <Part heading={WORDS.areas} items={items('area')} />
      {seabed && (
        <section className={styles.part}>
          <h3>{WORDS.seabed}</h3>
          <p>{seabedWords(seabed)}</p>
        </section>
      )}
      <footer className={styles.foot}>
        <p>
          {WORDS.scope} ± {formatDistance(report.radiusMetres, units)}
        </p>
        {cellIds.length > 0 && (
          <p>
            {WORDS.readFrom} {cellIds.join(', ')}
          </p>
        )}
        <button type="button" className={styles.report} onClick={onReportIssue}>
          {WORDS.report}
        </button>
      </footer>
    </>
  );
}

function Part({
  heading,
  items,
  credit = null,
}: {
  heading: string;
  items: readonly ReactNode[];
  credit?: string | null;
}) {
  // Callers pass their lists unchecked and rely on this to drop the heading of an empty one.
  if (items.length === 0) return null;
  return (
    <section className={styles.part}>
      <h3>{heading}</h3>
      <ul>{items}</ul>
      {credit && <p className={styles.caveat}>{credit}</p>}
    </section>
  );
}

function Facility({ facility, units }: { facility: ChartedFacility; units: DistanceUnits }) {
  const { name, isNamed, source, currency, distanceMetres, membersNote } = facility;
  const away = WORDS.away(formatDistance(distanceMetres, units));
  // A named marina gives undefined here, which leaves the attribute out; an unnamed one gives
  // true, for the stylesheet to select.
  return (
    <li className={styles.item} data-class="HRBFAC">
      <ItemHead type={WORDS.marina} objectClass="HRBFAC" />
      <h4 data-unnamed={!isNamed || undefined}>{name}</h4>
      <p className={styles.caveat}>{[source, currency, away].join(' · ')}</p>
      {membersNote && <p className={styles.caveat}>{membersNote}</p>}
    </li>
  );
}

/** Looked up once for each station: the water around a bridge is a long drawing. */
function useWaterTo(
  station: LatLon | null,
  { isClosedOff }: Pick<InspectCardProps, 'isClosedOff'>,
): WaterToStation {
  const [water, setWater] = useState<WaterToStation>('asking');
  // Plain numbers are compared by value, so a new station object at the same place does not start
  // the drawing again.
  const [latitude, longitude] = [station?.lat, station?.lon];
  // The function is a dependency as well, so the caller has to keep it the same between renders. A
  // fresh one each time would fetch and draw all the tiles again on every render.
  useEffect(() => {
    if (latitude === undefined || longitude === undefined) return;
    // Belongs to this run alone. If the station changes while its tiles load, the late answer
    // finds it false and is dropped.
    let isCurrent = true;
    const answer = (known: WaterToStation) => isCurrent && setWater(known);
    // Clears the answer for the station before, which would otherwise stand for the new one until
    // the drawing is done.
    answer('asking');
    // A failure, such as a tile that does not load, ends as 'unknown' and never as 'open', which
    // would be a claim about the water.
    isClosedOff({ latitude, longitude }).then(
      (isClosed) => answer(isClosed ? 'closed' : 'open'),
      () => answer('unknown'),
    );
    // React runs this before the next run of the effect and when the card goes away.
    return () => {
      isCurrent = false;
    };
  }, [isClosedOff, latitude, longitude]);
  return water;
}
