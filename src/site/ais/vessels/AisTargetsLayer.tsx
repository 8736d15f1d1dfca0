/*
 * Shows the AIS marks over the map, with those under an approach alarm raised above other vessels.
 * Targets, aids and alarms are planned into one list, and the scene made of it goes to a shared
 * hook together with the function that creates the painter. The hook also answers which marks are
 * to have buttons. Clicks on the buttons bubble to one handler on the layer, which changes the
 * selection and thereby the scene.
 */
import type { Map as RendererMap } from 'maplibre-gl';
import { type MouseEvent, memo, useMemo } from 'react';
import { createPortal } from 'react-dom';
import { useChartScreen } from '../../chart-frame/chart-screen.ts';
import { useDisplay } from '../../display/display-context.ts';
import { nightWatchAttribute } from '../../display/night-watch-visibility.ts';
import { pointOnMap } from '../../map/overlays/map-point.ts';
import canvas from '../../map/overlays/marks-on-map.module.css';
import {
  markIdOf,
  nearestMark,
  useMarkPlaces,
  useMarksOnMap,
} from '../../map/overlays/use-marks-on-map.ts';
import { usePlaceInMap } from '../../map/overlays/use-place-in-map.ts';
import { classes } from '../../ui/classes.ts';
import { type AisSelection, useAis, useAisSight, useShownAis } from '../ais-context.tsx';
import type { AisSight } from '../ais-lookout.ts';
import './ais-colours.css';
import styles from './AisTargetsLayer.module.css';
import { type AisMark, planAisMarks } from './ais-mark.ts';
import { VesselPainter } from './vessel-painter.ts';

/** The vessels, beacons and aids to navigation that AIS tells of, on the chart. */
export function AisTargetsLayer() {
  const { map } = useChartScreen();
  const place = usePlaceInMap(map);
  return place && map && createPortal(<Marks map={map} />, place);
}

/**
 * Stands outside the component so that the hook is given the same function at each render.
 */
const createPainter = (layer: HTMLElement) => new VesselPainter(layer);

function Marks({ map }: { map: RendererMap }) {
  const { look } = useDisplay();
  const { selection, select } = useAis();
  const { targets, aids } = useShownAis();
  // The MMSIs come as one string because strings compare by value: while the same alarms stand in
  // the same order, the marks are not planned anew.
  const alarming = useAisSight(approaching, '');
  // The string is split back into numbers here, so "2 3" marks the vessels 2 and 3 as alarming.
  const marks = useMemo(
    () => planAisMarks(targets, aids, new Set(alarming.split(' ').map(Number))),
    [targets, aids, alarming],
  );
  const scene = useMemo(() => {
    // Compares by MMSI within the mark's own sort, so selecting a vessel does not select an aid
    // that sends the same number. The set holds objects of this very list, as the painter looks
    // them up by identity.
    const selected = new Set(marks.filter((mark) => mark.mmsi === selection[sortOf(mark)]));
    return { marks, selected, look };
  }, [marks, selection, look]);
  const places = useMarkPlaces();
  const { layer } = places;
  // As long as this is unset, each mark gets a button; after that, just the marks whose id it
  // holds.
  const kept = useMarksOnMap(map, places, createPainter, scene);

  // One handler serves all buttons, so they need no callback, and memo can skip those whose plain
  // values are unchanged.
  const press = (event: MouseEvent) => {
    const own = marks.find(({ id }) => id === markIdOf(event));
    // A pointer's click has a detail above 0 and goes to the nearest mark, as marks may overlap. A
    // key gives 0 and keeps the button's own mark. A click that belongs to no mark finds nothing
    // and ends below.
    const mark = own && event.detail > 0 ? nearestMark(marks, places, pointOnMap(map, event)) : own;
    if (!mark) return;
    const sort = sortOf(mark);
    // Clearing both sorts first leaves at most one selection; a second press on the same mark
    // takes it back.
    select({
      vessel: null,
      aid: null,
      [sort]: selection[sort] === mark.mmsi ? null : mark.mmsi,
    });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears for the marks within
    // biome-ignore lint/a11y/useKeyWithClickEvents: a key on a button is a click as well
    <div ref={layer} className={classes(canvas.layer, styles.layer)} onClick={press}>
      <canvas />
      <canvas {...nightWatchAttribute('aisTargetName')} />
      <div className={canvas.buttons} data-at-rest>
        {marks.map(
          (mark) =>
            (!kept || kept.has(mark.id)) && (
              <MarkButton
                key={mark.id}
                id={mark.id}
                name={mark.name}
                label={mark.label}
                category={mark.look.kind === 'vessel' ? mark.look.category : undefined}
                distress={mark.look.kind === 'distress' ? mark.look.mode : undefined}
                isStale={mark.look.stale}
                isSelected={scene.selected.has(mark)}
              />
            ),
        )}
      </div>
    </div>
  );
}

/** The vessels for which an alarm stands, in words that stay the same while they do. */
const approaching = ({ alerts }: AisSight): string =>
  alerts.alerts.flatMap((alert) => (alert.kind === 'approach' ? alert.mmsi : [])).join(' ');

/**
 * Beacons count as vessels, so the two share one place in the selection.
 */
const sortOf = ({ look }: AisMark): keyof AisSelection => (look.kind === 'aid' ? 'aid' : 'vessel');

/** What a finger, the keyboard and a screen reader find of a mark; its picture is on the canvas. */
const MarkButton = memo(function MarkButton({
  id,
  name,
  label,
  category,
  distress,
  isStale,
  isSelected,
}: {
  /**
   * Carries the sort as well as the number, as in "vessel5" and "aid5", so that equal MMSIs do not
   * clash as keys.
   */
  id: string;
  name: string;
  label: string | null;
  category?: string;
  distress?: string;
  isStale: boolean;
  isSelected: boolean;
}) {
  return (
    <button
      type="button"
      className={styles.mark}
      aria-label={name}
      aria-pressed={isSelected}
      data-mark={id}
      data-label={label}
      data-category={category}
      data-distress={distress}
      data-stale={isStale}
    />
  );
});
