import { useRef } from 'react';
import { formatRange } from '../../instruments/position-fix/position-formats.ts';
import type { LatLon } from '../../lib/geodesy.ts';
import type { DistanceUnits } from '../../lib/units.ts';
import panels from '../marks/panels.module.css';
import type { WaypointRecord } from '../marks/waypoint-model.ts';
import { routeLeg } from '../navigation/route-plan.ts';
import { useRouteFollower } from '../navigation/use-navigator.ts';
import type { ChangeAnswer } from '../records/change-answer.ts';
import { Button } from '../ui/Button.tsx';
import { Alert } from '../ui/Message.tsx';
import { usePointerCapabilities } from '../ui/use-pointer-capabilities.ts';
import { useStoreValue } from '../ui/use-store-value.ts';
import { FollowControls, FollowSteps } from './FollowControls.tsx';
import { applyLift, selectionAfterMove } from './leg-lift.ts';
import { MarkPicker } from './MarkPicker.tsx';
import { RouteLegRow } from './RouteLegRow.tsx';
import styles from './Routes.module.css';
import type { RouteBuilding } from './route-building.ts';
import type { RouteChanges } from './route-changes.ts';
import { ROUTE_MAX_MARKS } from './route-columns.ts';
import { nextVariantName, ROUTE_CAVEAT } from './route-model.ts';
import { entryOfLeg, type ResolvedRoute } from './route-plans.ts';
import {
  BUILDING_WORDS,
  REORDER_WORDS,
  routeRejectionText,
  ROUTES_WORDS as WORDS,
} from './routes-words.ts';
import { useLegReorder } from './use-leg-reorder.ts';

/** The legs of the route that is open, and what can be done with them. */
export function OpenRoute({
  open,
  names,
  marks,
  building,
  changes,
  units,
  onOpen,
  onShowOnChart,
}: {
  open: ResolvedRoute;
  /** The names of all routes, so that a copy gets a new one. */
  names: readonly string[];
  marks: readonly WaypointRecord[];
  building: RouteBuilding;
  changes: RouteChanges;
  units: DistanceUnits;
  onOpen(id: string): void;
  onShowOnChart(point: LatLon): void;
}) {
  const { route, entries, plan, lengthM } = open;
  const { id, name, waypointIds } = route;
  const { selectEntry, announce, setRejection } = building;
  const { selectedEntry, rejection } = useStoreValue(building);
  const list = useRef<HTMLUListElement>(null);
  const act = async (change: Promise<ChangeAnswer>) => {
    const answer = await change;
    setRejection(answer.ok ? null : answer.rejection);
    return answer;
  };
  const move = (from: number, to: number) =>
    act(changes.moveMark(id, entryOfLeg(open, from), entryOfLeg(open, to)));
  const { lift, handleOf, shiftOf } = useLegReorder({
    names: plan.marks.map((mark) => mark.name),
    list,
    announce,
    onMove(from, to) {
      if (selectedEntry !== null) {
        const [left, landed] = [entryOfLeg(open, from), entryOfLeg(open, to)];
        selectEntry(selectionAfterMove(selectedEntry, left, landed));
      }
      void move(from, to);
    },
  });
  const duplicate = async () => {
    const variant = nextVariantName(name, names);
    const answer = await act(changes.duplicate(id));
    if (!answer.ok) return;
    onOpen(answer.id);
    announce(WORDS.duplicated(variant));
  };

  const { canHover: hasMouse } = usePointerCapabilities();
  const shown = lift ? { ...plan, marks: [...applyLift(plan.marks, lift)] } : plan;
  const followed = useRouteFollower();
  const follower = followed?.routeId === id ? followed : null;
  const missing = entries.length - plan.marks.length;
  const isFull = waypointIds.length >= ROUTE_MAX_MARKS;
  return (
    <>
      <div className={panels.bar}>
        <h3>{name}</h3>
        <p className={styles.total}>
          {WORDS.total} <strong>{formatRange(lengthM, units)}</strong>
        </p>
      </div>
      {missing > 0 && (
        <p>{plan.marks.length === 0 ? WORDS.noMarksHere : WORDS.marksNotHere(missing)}</p>
      )}
      {follower && <FollowSteps follower={follower} />}
      {plan.marks.length === 0 ? (
        <div className={styles.empty}>
          <p className={panels.eyebrow}>{BUILDING_WORDS.eyebrow}</p>
          <strong>{BUILDING_WORDS.emptyTitle}</strong>
          <p>{BUILDING_WORDS.emptyBody(hasMouse)}</p>
        </div>
      ) : (
        <ul ref={list} className={panels.list}>
          {plan.marks.map((mark, index) => {
            const place = lift ? selectionAfterMove(index, lift.from, lift.at) : index;
            const leg = routeLeg(shown, place);
            const entry = entryOfLeg(open, index);
            return (
              <RouteLegRow
                key={`${mark.id} ${plan.marks.slice(0, index).filter((one) => one.id === mark.id).length}`}
                mark={mark}
                place={place}
                count={plan.marks.length}
                bearing={leg?.bearingDegreesTrue ?? null}
                distance={leg?.distanceMeters ?? null}
                units={units}
                isCurrent={follower?.legIndex === index}
                isSelected={selectedEntry === entry}
                isLifted={lift?.from === index}
                shiftPx={shiftOf(index)}
                handle={handleOf(index)}
                onShow={() => onShowOnChart({ lat: mark.latitude, lon: mark.longitude })}
                onMove={(step) => void move(index, index + step)}
                onRemove={() => {
                  selectEntry(null);
                  void act(changes.removeMark(id, entry));
                }}
              />
            );
          })}
        </ul>
      )}
      <p className={panels.note}>
        {BUILDING_WORDS.prompt(hasMouse)} {REORDER_WORDS.hint(hasMouse)}
      </p>
      <Alert>{rejection && routeRejectionText(rejection)}</Alert>
      <div className={panels.actions}>
        <MarkPicker
          marks={marks}
          isFull={isFull}
          onAdd={(markId) => void act(changes.appendMark(id, markId))}
        />
        <Button
          look="outline"
          disabled={waypointIds.length < 2}
          onClick={() => void act(changes.reverse(id))}
        >
          {WORDS.reverse}
        </Button>
        <Button
          look="outline"
          aria-label={WORDS.duplicateLabel(name)}
          onClick={() => void duplicate()}
        >
          {WORDS.duplicate}
        </Button>
      </div>
      {isFull && <p>{WORDS.full}</p>}
      <p className={panels.note}>
        {WORDS.totalExplainer} {ROUTE_CAVEAT}
      </p>
      <FollowControls
        route={route}
        isFollowed={follower !== null}
        canFollow={plan.marks.length > 0}
      />
    </>
  );
}
