import { type ReactNode, useEffect, useRef, useState } from 'react';
import { formatDegreesMinutes } from '../../../lib/degrees.ts';
import type { ScreenPoint } from '../../../lib/map/screen-view.ts';
import { useAnnouncement } from '../../ui/use-announcement.ts';
import { CHART_MENU_WORDS as WORDS } from './chart-menu-words.ts';
import type { ContextMenuItem, MenuReserve } from './menu-highlight.ts';
import { useContextMenu } from './use-context-menu.ts';

export interface ChartMenuTarget {
  lat: number;
  lon: number;
  header: ReactNode;
  label: string | null;
}

export interface GoToCopy {
  action: string;
  label: string;
  hint: string;
  caveat: string;
  said(position: string): string;
}

export interface ChartMenuOptions {
  /** Null for a point that is no place on the chart. */
  resolve(point: ScreenPoint): ChartMenuTarget | null;
  /** The chart may have moved on since the point was pressed; the target is still the place. */
  onInspect?(point: ScreenPoint, target: ChartMenuTarget | null): void;
  onDropWaypoint?(lat: number, lon: number): Promise<{ ok: boolean; rejection?: string }>;
  dropBlockedReason?: string | null;
  goTo?: { onGoTo(lat: number, lon: number): void; copy: GoToCopy };
  measureReserve?(): MenuReserve;
  extraItems?(target: ChartMenuTarget | null, point: ScreenPoint): ContextMenuItem[];
}

export interface ShownDrop {
  key: number;
  lat: number;
  lon: number;
  /** Where it is, or why it isn't. */
  text: string;
  ok: boolean;
}

export const DROP_MARK_MS = 2_600;

const NOWHERE = { point: { x: 0, y: 0 }, target: null, reserve: {} };

/** The menu of a point on the chart: what is there, and what can be done with it. */
export function useChartContextMenu({
  resolve,
  measureReserve,
  onInspect,
  onDropWaypoint,
  dropBlockedReason = null,
  goTo,
  extraItems,
}: ChartMenuOptions) {
  const [opened, setOpened] = useState<{
    point: ScreenPoint;
    target: ChartMenuTarget | null;
    reserve: MenuReserve;
  }>(NOWHERE);
  const { point, target, reserve } = opened;
  const { announcement, announce } = useAnnouncement();
  const { drop, showDrop } = useDropMark();

  const dropHere = async () => {
    if (!target || !onDropWaypoint) return;
    const { lat, lon } = target;
    const position = formatDegreesMinutes(lat, lon);
    const { ok, rejection = '' } = await onDropWaypoint(lat, lon);
    showDrop({ lat, lon, ok, text: ok ? position : WORDS.notSavedMark(rejection) });
    announce(ok ? WORDS.dropped(position) : WORDS.notSaved(position, rejection));
  };
  const items: ContextMenuItem[] = [
    ...(onInspect
      ? [{ id: 'inspect', label: WORDS.inspect, onSelect: () => onInspect(point, target) }]
      : []),
    ...(onDropWaypoint
      ? [
          {
            id: 'drop-waypoint',
            label: dropBlockedReason ? WORDS.dropBlocked(dropBlockedReason) : WORDS.drop,
            disabled: dropBlockedReason !== null || target === null,
            onSelect: dropHere,
          },
        ]
      : []),
    ...(goTo
      ? [
          {
            id: 'go-to',
            label: goTo.copy.action,
            ariaLabel: goTo.copy.label,
            description: `${goTo.copy.hint} ${goTo.copy.caveat}`,
            disabled: target === null,
            onSelect: () => {
              if (!target) return;
              goTo.onGoTo(target.lat, target.lon);
              announce(goTo.copy.said(formatDegreesMinutes(target.lat, target.lon)));
            },
          },
        ]
      : []),
    ...(extraItems?.(target, point) ?? []),
  ];
  const api = useContextMenu(items);
  const openAt = (at: ScreenPoint, inWindow: ScreenPoint) => {
    setOpened({ point: at, target: resolve(at), reserve: measureReserve?.() ?? {} });
    api.openAt(inWindow);
  };
  return {
    api,
    items,
    header: target?.header ?? null,
    footer: goTo && <span className="mirl-menu-footer-caveat">{goTo.copy.caveat}</span>,
    label: target?.label ?? WORDS.label,
    openAt,
    drop,
    announcement,
    reserve,
  };
}

function useDropMark() {
  const [drop, setDrop] = useState<ShownDrop | null>(null);
  const ending = useRef<ReturnType<typeof setTimeout>>(undefined);
  const count = useRef(0);
  useEffect(() => () => clearTimeout(ending.current), []);
  const showDrop = (mark: Omit<ShownDrop, 'key'>) => {
    clearTimeout(ending.current);
    count.current += 1;
    setDrop({ ...mark, key: count.current });
    ending.current = setTimeout(() => setDrop(null), DROP_MARK_MS);
  };
  return { drop, showDrop };
}
