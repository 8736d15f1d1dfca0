/*
 * Renders the card with the figures of the measurement and its buttons, unless it is docked. The
 * figures come from the spans passed in, while the buttons act on the shared state, so the figures
 * can run ahead of the state during a drag. SecondPoint shows while the second point is awaited,
 * and Actions adds the buttons for single points once the measurement is placed.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { haversineMetres } from '../../lib/geodesy.ts';
import type { ScreenPoint } from '../../lib/map/screen-view.ts';
import { placeUnder } from '../map/overlays/map-point.ts';
import { PREFERENCES } from '../preferences/table.ts';
import { usePreference } from '../preferences/use-preference.ts';
import { Button } from '../ui/Button.tsx';
import { Card } from '../ui/Card.tsx';
import { IconButton } from '../ui/IconButton.tsx';
import { Icon } from '../ui/icons/Icon.tsx';
import { handFocusTo, takeFocusToCard } from './focus-handoff.ts';
import styles from './Measure.module.css';
import { useMeasure } from './measure-context.tsx';
import {
  addName,
  bearingOf,
  measureCaption,
  pointCountText,
  rangeOf,
  takeAwayName,
  totalText,
  MEASURE_WORDS as WORDS,
} from './measure-words.ts';
import { canAddPoint, canRemovePoint, type MeasuredSpan } from './measurement.ts';
import { spanAcross } from './span-across.ts';
import { useMeasureCardPlacement } from './use-measure-card-placement.ts';

/** The figures of the measurement, and what can be done with it. */
export function MeasureReadoutCard({
  map,
  spans,
}: {
  map: RendererMap;
  /** As shown on the chart, also while a point is on its way. */
  spans: readonly MeasuredSpan[];
}) {
  // The handlers cover the whole header. The collapse button inside it stops its pointerdown from
  // bubbling, so that pressing it does not reach them.
  const { card, isDocked, hasPlace, dock, isDragging, isInHalf, isSnapping, handlers, onKeyDown } =
    useMeasureCardPlacement(map);
  const [units] = usePreference(PREFERENCES.distanceUnits);
  if (isDocked) return null;
  // Spans join neighbouring points, so there is one more point than spans. No spans count as one
  // point; `only` is then undefined, which rangeOf and bearingOf accept.
  const points = spans.length + 1;
  const [only] = spans;
  return (
    <Card
      ref={card}
      aria-label={WORDS.name}
      className={styles.card}
      data-half={isInHalf}
      data-yields={!hasPlace}
      data-dragging={isDragging}
      data-snapping={isSnapping}
    >
      <header className={styles.head} {...handlers}>
        <button
          ref={takeFocusToCard}
          type="button"
          className={styles.icon}
          aria-label={WORDS.grip}
          onKeyDown={onKeyDown}
        >
          <Icon name="grip-vertical" size={16} />
        </button>
        <div className={styles.told}>
          <span>{WORDS.name}</span>
          <dl className={styles.figures}>
            {points > 2 ? (
              <>
                <Figure label={WORDS.total} text={totalText(spans, units)} />
                <span className={styles.count}>{pointCountText(points)}</span>
              </>
            ) : (
              <>
                <Figure label={WORDS.range} text={rangeOf(only, units)} />
                <Figure label={WORDS.bearing} text={bearingOf(only)} />
              </>
            )}
          </dl>
        </div>
        <IconButton
          icon="chevron.left"
          size={16}
          label={WORDS.collapse}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={() => {
            // Set before docking, so that the chip finds the focus waiting for it when it mounts.
            handFocusTo('chip');
            dock();
          }}
        />
      </header>
      <SecondPoint map={map} />
      <p className={styles.caption}>{measureCaption(points)}</p>
      <Actions map={map} />
    </Card>
  );
}

const Figure = ({ label, text }: { label: string; text: string }) => (
  <div>
    <dt>{label}</dt>
    <dd>{text}</dd>
  </div>
);

/**
 * Offers a way to set the second point without aiming at the chart, which also serves the
 * keyboard.
 */
function SecondPoint({ map }: { map: RendererMap }) {
  const { state, finishAt } = useMeasure();
  if (state.kind !== 'placing') return null;
  const placeInMiddle = () => {
    const middle = placeUnder(map, middleOf(map));
    // Without a place under the middle nothing is set, and the card goes on asking for the second
    // point.
    if (middle) finishAt(middle);
  };
  return (
    <>
      <p className={styles.prompt}>{WORDS.pickSecond}</p>
      <Button onClick={placeInMiddle}>{WORDS.placeSecond}</Button>
    </>
  );
}

function Actions({ map }: { map: RendererMap }) {
  // The take-away button calls removePoint inside an arrow function; passed directly, it would
  // receive the click event as its index. The clear function takes no argument and can be passed
  // as it is.
  const { state, addPoint, removePoint, clear } = useMeasure();
  const add = () => {
    const ends = spanAcross(map);
    // The distance handed on is half of what spanAcross spans in the current view, so it goes with
    // the zoom: ends 2000 m apart give 1000 m.
    if (ends) addPoint(haversineMetres(...ends) / 2);
  };
  return (
    <div className={styles.actions}>
      {state.kind === 'placed' && (
        <>
          <Button
            look="outline"
            aria-disabled={!canAddPoint(state)}
            aria-label={canAddPoint(state) ? addName(state.points.length) : WORDS.full}
            onClick={add}
          >
            {WORDS.add}
          </Button>
          <Button
            look="outline"
            aria-disabled={!canRemovePoint(state)}
            aria-label={
              canRemovePoint(state)
                ? takeAwayName(state.active, state.points.length)
                : WORDS.keepsEnds
            }
            onClick={() => removePoint()}
          >
            {WORDS.takeAway}
          </Button>
        </>
      )}
      <Button look="outline" onClick={clear}>
        {WORDS.remove}
      </Button>
    </div>
  );
}

/**
 * In pixels from the container's top left corner: a chart of 800 by 600 gives 400 and 300.
 */
function middleOf(map: RendererMap): ScreenPoint {
  const { clientWidth, clientHeight } = map.getContainer();
  return { x: clientWidth / 2, y: clientHeight / 2 };
}
