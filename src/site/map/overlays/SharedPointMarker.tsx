import type { Map as RendererMap } from 'maplibre-gl';
import { useCallback, useRef } from 'react';
import { formatDegreesMinutes } from '../../../lib/degrees.ts';
import { positionOf } from '../../../lib/geodesy.ts';
import { screenView } from '../../../lib/map/screen-view.ts';
import type { ChartView } from '../../addresses/chart-address.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import { SfIcon } from '../../ui/icons/SfIcon.tsx';
import './shared-point.css';
import { useMapMoves } from './use-map-moves.ts';

const WORDS = {
  kind: 'SHARED POSITION',
  dismiss: 'Remove the shared position from the chart',
  spoken: (position: string) =>
    `Shared position. ${position}. Where somebody was when they sent this link, not where they are now.`,
} as const;

const CHIP_MARGIN_PX = 8;

/** Pins the position that a chart link carries. */
export function SharedPointMarker({
  map,
  point,
  onDismiss,
}: {
  map: RendererMap | null;
  point: Pick<ChartView, 'lat' | 'lon'> | null;
  onDismiss(): void;
}) {
  const mark = useRef<HTMLDivElement>(null);
  const chip = useRef<HTMLDivElement>(null);
  const [lat, lon] = [point?.lat, point?.lon];
  const place = useCallback(
    (chart: RendererMap) => {
      if (!mark.current || !chip.current || lat === undefined || lon === undefined) return;
      const view = screenView(chart);
      const at = view.point(positionOf({ lat, lon }));
      mark.current.hidden = !at;
      if (!at) return;
      mark.current.style.translate = `${at.x}px ${at.y}px`;
      const shift = chipShift(at.x, chip.current.offsetWidth, view.width);
      chip.current.style.translate = `${shift}px`;
    },
    [lat, lon],
  );
  useMapMoves(map, place);
  if (!map || !point) return null;
  const position = formatDegreesMinutes(point.lat, point.lon);
  return (
    <div className="mirl-shared-point" data-testid="chart.sharedPoint">
      <div ref={mark} className="mirl-shared-point-mark">
        <span className="mirl-shared-point-pin" aria-hidden="true">
          <SfIcon name="mappin" size={20} weight="semibold" />
        </span>
        <div ref={chip} className="mirl-shared-point-chip">
          <span aria-hidden="true">{WORDS.kind}</span>
          <strong
            role="img"
            aria-label={WORDS.spoken(position)}
            data-testid="chart.sharedPoint.value"
          >
            {position}
          </strong>
          <IconButton
            icon="xmark"
            size={12}
            label={WORDS.dismiss}
            data-testid="chart.sharedPoint.dismiss"
            onClick={onDismiss}
          />
        </div>
      </div>
    </div>
  );
}

/** Where the chip begins beside its pin, so that it stays within the chart. */
export function chipShift(x: number, chipWidth: number, chartWidth: number): number {
  const half = chipWidth / 2;
  const [least, most] = [half + CHIP_MARGIN_PX, chartWidth - half - CHIP_MARGIN_PX];
  return (least > most ? x : Math.min(most, Math.max(least, x))) - x - half;
}
