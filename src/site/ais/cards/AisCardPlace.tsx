import type { Map as RendererMap } from 'maplibre-gl';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { type AisTarget, isPlaced } from '../../../instruments/ais/ais-target.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import { ChromeLayer } from '../../chart-frame/ChromeLayer.tsx';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { useEscapeHandler } from '../../ui/escape-stack.tsx';
import { useAis, useShownAis } from '../ais-context.tsx';
import { AisAtonCard, AisTargetCard } from './AisCards.tsx';
import { cardCorner } from './card-corner.ts';

/** Tells of what the user has chosen, away from it, and brings it into sight. */
export function AisCardPlace() {
  const { map } = useChartScreen();
  const { selection, select } = useAis();
  const { targets, aids } = useShownAis();
  const vessel = targets.find(({ mmsi }) => mmsi === selection.vessel);
  const aid = aids.find(({ mmsi }) => mmsi === selection.aid);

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
  if (!map || !shown) return null;
  const corner = cardCorner(isPlaced(shown) ? screenView(map).point(shown) : null, boxOf(map));
  const dismiss = () => select(vessel ? { vessel: null } : { aid: null });
  return (
    <ChromeLayer layer="ais-card" anchor={corner}>
      {vessel ? (
        <AisTargetCard target={vessel} onDismiss={dismiss} />
      ) : (
        aid && <AisAtonCard aid={aid} onDismiss={dismiss} />
      )}
    </ChromeLayer>
  );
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
