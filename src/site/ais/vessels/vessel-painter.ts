import type { Map as RendererMap } from 'maplibre-gl';
import { toRadians } from '../../../lib/geodesy.ts';
import { type ScreenPoint, type ScreenView, screenView } from '../../../lib/map/screen-view.ts';
import { type LabelBox, readableLabels } from '../../map/overlays/readable-labels.ts';
import { emptyCanvas, type Sprite, Sprites } from '../../map/overlays/sprite-cache.ts';
import type { MarkPainter } from '../../map/overlays/use-marks-on-map.ts';
import type { AisMark } from './ais-mark.ts';
import { ALARM_RING, ATON_SHAPE } from './glyph-shapes.ts';
import { LABEL_MARGIN_PX, VesselSprites } from './vessel-sprites.ts';

export interface VesselScene {
  /** The marks in drawing order: later ones lie over earlier ones. */
  marks: readonly AisMark[];
  selected: ReadonlySet<AisMark>;
  /** Another object whenever the page's colours have changed, so that sprites are drawn anew. */
  look: object;
}

/** From the reported position to the first letter. */
const LABEL_AT_PX = { standard: 13, selected: 19, alarming: ALARM_RING.size / 2 + 2 };
const AID_OUTLINE_PX = ATON_SHAPE.width + 8;
/** A mark beyond the edge may still be seen in part. */
const MARK_REACH_PX = 20;

interface Shown {
  mark: AisMark;
  at: ScreenPoint;
  label: (LabelBox & { sprite: Sprite }) | null;
}

/**
 * Draws all marks in one picture over the map. Within the map, each report would make the renderer
 * draw the whole chart anew; as elements of the page, they would fall behind a chart that moves.
 */
export class VesselPainter implements MarkPainter<VesselScene> {
  readonly #marks: HTMLCanvasElement;
  /** Apart from the marks, because the night watch lets names fade. */
  readonly #names: HTMLCanvasElement;
  readonly #sprites: Sprites;
  readonly #looks: VesselSprites;
  #named: ReadonlySet<string> = new Set();

  /** Draws on the two canvases of an element. */
  constructor(layer: HTMLElement) {
    const [marks, names] = layer.querySelectorAll('canvas');
    if (!marks || !names) throw new Error('The vessels have nothing to be drawn on');
    this.#marks = marks;
    this.#names = names;
    this.#sprites = new Sprites(layer);
    this.#looks = new VesselSprites(this.#sprites);
  }

  draw(
    map: RendererMap,
    { marks, selected, look }: VesselScene,
    isStill: boolean,
  ): (ScreenPoint | null)[] {
    const view = screenView(map);
    this.#sprites.madeFor(look);
    const looks = this.#looks;
    const points = marks.map((mark) => view.point(mark));
    const shown = marks.flatMap((mark, index): Shown[] => {
      const at = points[index];
      if (!at || !isInSight(view, at)) return [];
      const kind = mark.isAlarming ? 'alarming' : selected.has(mark) ? 'selected' : 'standard';
      return [{ mark, at, label: labelBeside(at, LABEL_AT_PX[kind], looks.label(mark)) }];
    });
    if (isStill) {
      const named = shown.toSorted((a, b) => labelRank(a, selected) - labelRank(b, selected));
      this.#named = new Set(readableLabels(named).map(({ mark }) => mark.id));
    }

    const isAlwaysNamed = (mark: AisMark) => mark.isAlarming || selected.has(mark);
    const names = shown.filter(({ mark }) => !isAlwaysNamed(mark) && this.#named.has(mark.id));
    const onNames = emptyCanvas(this.#names, view, names.length > 0);
    if (onNames) for (const { label } of names) drawLabel(onNames, label);

    const onMarks = emptyCanvas(this.#marks, view, shown.length > 0);
    if (!onMarks) return points;
    for (const { mark, at, label } of shown) {
      if (mark.isAlarming) {
        drawTurned(onMarks, looks.ring(), at, 0);
        drawLabel(onMarks, label);
      }
      const turn = mark.heading === null ? 0 : view.turn(mark, mark.heading);
      drawTurned(onMarks, looks.glyph(mark.look), at, turn);
    }
    for (const one of shown) if (selected.has(one.mark)) drawChosen(onMarks, looks, one);
    return points;
  }
}

const isInSight = ({ width, height }: ScreenView, at: ScreenPoint): boolean =>
  at.x > -MARK_REACH_PX &&
  at.y > -MARK_REACH_PX &&
  at.x < width + MARK_REACH_PX &&
  at.y < height + MARK_REACH_PX;

/** The chosen one, alarms and beacons first, then always in the same order. */
const labelRank = ({ mark }: Shown, selected: VesselScene['selected']): number =>
  selected.has(mark) ? -3 : mark.isAlarming ? -2 : mark.look.kind === 'distress' ? -1 : mark.mmsi;

function labelBeside(at: ScreenPoint, awayPx: number, sprite: Sprite | null): Shown['label'] {
  if (!sprite) return null;
  const { width, height } = sprite;
  return { sprite, x: at.x + awayPx - LABEL_MARGIN_PX, y: at.y - height / 2, width, height };
}

function drawTurned(
  context: CanvasRenderingContext2D,
  { image, width, height }: Sprite,
  { x, y }: ScreenPoint,
  degrees: number,
): void {
  context.save();
  context.translate(x, y);
  if (degrees !== 0) context.rotate(toRadians(degrees));
  context.drawImage(image, -width / 2, -height / 2, width, height);
  context.restore();
}

function drawChosen(
  context: CanvasRenderingContext2D,
  looks: VesselSprites,
  { mark, at, label }: Shown,
): void {
  if (mark.look.kind === 'aid') {
    const side = AID_OUTLINE_PX;
    context.strokeStyle = looks.foreground;
    context.lineWidth = 1;
    context.strokeRect(at.x - side / 2, at.y - side / 2, side, side);
  } else drawTurned(context, looks.brackets(), at, 0);
  drawLabel(context, label);
}

function drawLabel(context: CanvasRenderingContext2D, label: Shown['label']): void {
  if (label) context.drawImage(label.sprite.image, label.x, label.y, label.width, label.height);
}
