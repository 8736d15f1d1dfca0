import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { type AisTarget, isPlaced } from '../../../instruments/ais/ais-target.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { ChromeLayer } from '../../chart-frame/ChromeLayer.tsx';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { chromeSpace } from '../../chart-frame/chrome-space.ts';
import { RailPart } from '../../chart-frame/RailPart.tsx';
import type { RailClaim } from '../../chart-frame/rail-room.ts';
import { MOB_MARK } from '../../man-overboard/mob-mark.ts';
import { usePreference } from '../../preferences/use-preference.ts';
import { useEscapeHandler } from '../../ui/escape-stack.tsx';
import { useAis, useAisSight, useShownAis } from '../ais-context.tsx';
import { isSounding } from '../alarms/alerts.ts';
import { AisAtonCard, AisTargetCard } from './AisCards.tsx';
import { cardCorner } from './card-corner.ts';

/** Tells of what the user has chosen, away from it, and brings it into sight. */
export function AisCardPlace() {
  const { map } = useChartScreen();
  const { selection, select } = useAis();
  const { vessel, aid } = useChosen();
  const isInRail = useIsInRail();

  const isVesselGone = selection.vessel !== null && !vessel;
  const isAidGone = selection.aid !== null && !aid;
  useEffect(() => {
    if (isVesselGone) select({ vessel: null });
    if (isAidGone) select({ aid: null });
  }, [isVesselGone, isAidGone, select]);
  useEscapeHandler(selection.vessel !== null || selection.aid !== null, () =>
    select({ vessel: null, aid: null }),
  );
  useBroughtIntoSight(vessel);

  const shown = vessel ?? aid;
  if (!map || !shown || isInRail) return null;
  const corner = cardCorner(isPlaced(shown) ? screenView(map).point(shown) : null, boxOf(map));
  return (
    <ChromeLayer layer="ais-card" anchor={corner}>
      <ChosenCard />
    </ChromeLayer>
  );
}

/** Its head and what moves a vessel come before the rest. */
const IN_RAIL: RailClaim = [
  { rank: 'opened', least: 128 },
  { rank: 'result', least: 200 },
];

/** The same card in the rail, which shares out the height that an alarm leaves. */
export function AisRailCard() {
  const { vessel, aid } = useChosen();
  const isInRail = useIsInRail();
  if (!isInRail || !(vessel ?? aid)) return null;
  return <RailPart steps={IN_RAIL}>{() => <ChosenCard />}</RailPart>;
}

/** A phone has no corner left beside an alarm or the way back to who fell over board. */
function useIsInRail(): boolean {
  const { regime, isLow } = useSyncExternalStore(chromeSpace.subscribe, chromeSpace.get);
  const [mobMark] = usePreference(MOB_MARK);
  const hasAlarm = useAisSight(({ alerts }) => alerts.alerts.some(isSounding), false);
  return regime === 'compact' && (mobMark !== null || (hasAlarm && !isLow));
}

function useChosen() {
  const { selection } = useAis();
  const { targets, aids } = useShownAis();
  return {
    vessel: targets.find(({ mmsi }) => mmsi === selection.vessel),
    aid: aids.find(({ mmsi }) => mmsi === selection.aid),
  };
}

function ChosenCard() {
  const { select } = useAis();
  const { vessel, aid } = useChosen();
  if (vessel) return <AisTargetCard target={vessel} onDismiss={() => select({ vessel: null })} />;
  return aid ? <AisAtonCard aid={aid} onDismiss={() => select({ aid: null })} /> : null;
}

/** Moves the chart to a vessel that was chosen from the list and lies beyond the edge, once. */
function useBroughtIntoSight(vessel: AisTarget | undefined): void {
  const { map, following } = useChartScreen();
  const latest = useRef(vessel);
  useLayoutEffect(() => {
    latest.current = vessel;
  });
  const mmsi = vessel && isPlaced(vessel) ? vessel.mmsi : undefined;
  useEffect(() => {
    if (!map || mmsi === undefined || !latest.current || !isPlaced(latest.current)) return;
    const { latitude, longitude } = latest.current;
    const { width, height } = boxOf(map);
    const at = screenView(map).point({ latitude, longitude });
    if (at && at.x >= 0 && at.x <= width && at.y >= 0 && at.y <= height) return;
    // Or the chart would go back to the boat at once.
    following.set(false);
    map.easeTo({ center: [longitude, latitude] });
  }, [map, mmsi, following]);
}

function boxOf(map: RendererMap): { width: number; height: number } {
  const { clientWidth: width, clientHeight: height } = map.getContainer();
  return { width, height };
}
