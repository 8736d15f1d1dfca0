/*
 * Puts the card beside the place that was asked about and joins it to the chart around it. The
 * shared inspection state holds what is shown, and setting it to null takes the card away. While
 * the card stands, it holds the keyboard focus, answers Escape and marks its place on the map. It
 * also supplies what InspectCard cannot know by itself: the marinas nearby, the boat's air draft
 * and a way to ask whether water is closed.
 */
import type { VectorTileSource } from 'maplibre-gl';
import { useCallback, useEffect, useMemo, useRef } from 'react';
import { haversineMetres, type Position, positionOf } from '../../../lib/geodesy.ts';
import type { TilePlace } from '../../../lib/map/tile-place.ts';
import { useBoatInForce } from '../../boats/use-boat-in-force.ts';
import { ChromeLayer } from '../../chart-frame/ChromeLayer.tsx';
import { buildReportChartContext } from '../../chart-frame/chart-context.ts';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { usePressing } from '../../chart-frame/pressing-matters.ts';
import { usePinnedElement } from '../../map/overlays/use-pinned-element.ts';
import { toChartedFacility } from '../../marinas/charted-facility.ts';
import { useMarinas } from '../../marinas/marinas-context.tsx';
import { PREFERENCES } from '../../preferences/table.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { fetchChartTile } from '../../tiles/chart-tile.ts';
import { createMirlTokenProvider } from '../../tiles/mirl-tile-token.ts';
import { cardClass } from '../../ui/Card.tsx';
import { classes } from '../../ui/classes.ts';
import { useEscapeHandler } from '../../ui/escape-stack.tsx';
import type { InspectReport } from '../inspect-report.ts';
import { INSPECT_WORDS } from '../inspect-words.ts';
import { type Inspected, useInspectionState } from '../inspection-context.tsx';
import { useChartInspect } from '../use-chart-inspect.ts';
import styles from './InspectCard.module.css';
import { InspectCard } from './InspectCard.tsx';
import { useInspectCardPlacement } from './use-inspect-card-placement.ts';

/** The card of the place that was asked about, beside a mark on it. */
export function InspectCardPlace() {
  // The hooks for focus and Escape live in PlacedCard, so they are in force only while something
  // is shown.
  const { shown } = useInspectionState();
  return (
    shown && (
      <ChromeLayer layer="inspect" anchor="top-leading">
        <PlacedCard shown={shown} />
      </ChromeLayer>
    )
  );
}

function PlacedCard({ shown: { report, at } }: { shown: Inspected }) {
  const { userId, map, region, report: openReport } = useChartScreen();
  const { units } = useChartInspect();
  const { show } = useInspectionState();
  // With nothing shown PlacedCard unmounts, and the cleanup of its focus effect hands the keyboard
  // back to the chart.
  const close = () => show(null);
  const [complexity] = usePreference(PREFERENCES.complexity);
  const boat = useBoatInForce(userId);
  const { facilities, credit } = useFacilities(report);
  const card = useRef<HTMLDivElement>(null);
  // Until there is a place, the card is rendered at the corner with no opacity, so that its
  // element exists and has a size before it is seen.
  const place = useInspectCardPlacement(card, at, report);
  // Kept the same between renders because useWaterTo asks again whenever it changes. Another
  // report gives a new function, and so a new answer for the new bridge.
  const isClosedOff = useCallback(
    async (station: Position) => {
      // With what reads a tile, which nothing else on the page needs.
      const { isWaterClosed } = await import('../air-gap/read-closed-water.ts');
      const here = positionOf(report);
      // The source goes by the region's name, and the first of its tile templates is used.
      const [template = ''] = map?.getSource<VectorTileSource>(region)?.tiles ?? [];
      // One provider serves all the tile reads of a question.
      const provider = createMirlTokenProvider(userId, region);
      // This `place` is a tile and hides the card's place on the screen.
      const readTile = (place: TilePlace) => fetchChartTile(provider, template, place);
      return isWaterClosed(readTile, here, station);
    },
    [map, userId, region, report],
  );
  useEscapeHandler(true, close);
  usePressing(true);
  // Those who came by the keyboard go on from here, and back to the chart.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another place is read out anew
  useEffect(() => {
    // The card has a tabIndex of -1, so it takes focus from code without being a stop for the Tab
    // key. Scrolling is prevented because the card may still stand unseen at the corner.
    card.current?.focus({ preventScroll: true });
    // This also runs when another report replaces this one. The chart then has the focus for a
    // moment, until the effect above gives it to the card again.
    return () => map?.getCanvas().focus({ preventScroll: true });
  }, [map, report]);
  return (
    <>
      <InspectMarkPing report={report} />
      <div
        ref={card}
        role="dialog"
        aria-label={INSPECT_WORDS.card}
        tabIndex={-1}
        className={classes(cardClass(true), styles.card, 'mirl-chrome-interactive')}
        data-testid="inspect.card"
        style={
          place
            ? { left: place.x, top: place.y, width: place.width, maxHeight: place.maxHeight }
            : { top: 0, left: 0, opacity: 0 }
        }
      >
        <div>
          <InspectCard
            report={report}
            units={units}
            facilities={facilities}
            facilitiesCredit={credit}
            isClosedOff={isClosedOff}
            airDraftMetres={boat.kind === 'boat' ? boat.boat.airDraftMeters : null}
            onClose={close}
            onReportIssue={() => {
              // Closing only clears the shared state. The report of this render is still at hand,
              // so the context can be built from it afterwards.
              close();
              openReport(buildReportChartContext(report, { complexity }));
            }}
          />
        </div>
      </div>
    </>
  );
}

function InspectMarkPing({ report: { lat, lon } }: { report: InspectReport }) {
  const { map } = useChartScreen();
  // The key on the span below changes with the position, so React makes a new span for another
  // place, and an animation on it starts from the beginning.
  const mark = usePinnedElement<HTMLDivElement>(map, lat, lon);
  return (
    <div ref={mark} className={styles.mark} aria-hidden="true" data-testid="inspect.mark">
      <span key={`${lat} ${lon}`} />
    </div>
  );
}

/** The charted marinas within the circle, the nearest first. */
function useFacilities({ lat, lon, radiusMetres }: InspectReport) {
  const { pois, answer } = useMarinas();
  // Depends on the numbers and not on the report, so a new report for the same place and radius
  // keeps the list.
  return useMemo(() => {
    const here = positionOf({ lat, lon });
    // The distance is worked out first, as both the filter and the sort need it. The edge counts
    // as inside: with a radius of 220 m, a marina at exactly 220 m is listed. The sort works on a
    // new array and leaves the shared list in its order.
    const facilities = pois
      .map((poi) => {
        const there = positionOf(poi);
        return toChartedFacility(poi, haversineMetres(here, there));
      })
      .filter(({ distanceMetres }) => distanceMetres <= radiusMetres)
      .sort((one, other) => one.distanceMetres - other.distanceMetres);
    // The credit comes from the answer and is null until there is one.
    return { facilities, credit: answer?.attribution ?? null };
  }, [pois, answer, lat, lon, radiusMetres]);
}
