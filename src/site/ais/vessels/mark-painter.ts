import type { Map as RendererMap } from 'maplibre-gl';
import { toRadians } from '../../../lib/geodesy.ts';
import { type ScreenPoint, type ScreenView, screenView } from '../../../lib/map/screen-view.ts';
import { type LabelBox, readableLabels } from '../../chart/overlays/readable-labels.ts';
import type { AisMark } from './ais-mark.ts';
import { ATON_SHAPE } from './glyph-shapes.ts';
import { LABEL_MARGIN_PX, MarkSprites, type Sprite } from './mark-sprites.ts';

export interface MarkScene {
  /** The lowest first. */
  marks: readonly AisMark[];
  selected: ReadonlySet<AisMark>;
  /** Stands for the colours of the page. */
  look: object;
}

/** From the reported position to the first letter. */
const LABEL_AT_PX = { standard: 13, selected: 19 };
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
export class MarkPainter {
  readonly #layer: HTMLElement;
  readonly #marks: HTMLCanvasElement;
  /** Apart from the marks, because the night watch lets names fade. */
  readonly #names: HTMLCanvasElement;
  #sprites: MarkSprites | null = null;
  #look: object | null = null;
  #named: ReadonlySet<number> = new Set();

  /** Draws on the two canvases of an element. */
  constructor(layer: HTMLElement) {
    const [marks, names] = layer.querySelectorAll('canvas');
    if (!marks || !names) throw new Error('The marks have nothing to be drawn on');
    this.#layer = layer;
    this.#marks = marks;
    this.#names = names;
  }

  /**
   * Answers where each mark stands, null for those out of sight. Names are chosen only while the
   * chart is still, or they would flicker.
   */
  draw(
    map: RendererMap,
    { marks, selected, look }: MarkScene,
    isStill: boolean,
  ): (ScreenPoint | null)[] {
    const view = screenView(map);
    const scale = window.devicePixelRatio;
    if (this.#sprites?.scale !== scale || this.#look !== look)
      this.#sprites = new MarkSprites(this.#layer, scale);
    this.#look = look;
    const sprites = this.#sprites;
    const points = marks.map((mark) => inSight(view, view.point(mark)));
    const shown = marks.flatMap((mark, index): Shown[] => {
      const at = points[index];
      if (!at) return [];
      const away = selected.has(mark) ? LABEL_AT_PX.selected : LABEL_AT_PX.standard;
      return [{ mark, at, label: labelBeside(at, away, sprites.label(mark)) }];
    });
    if (isStill) {
      const named = shown.toSorted((a, b) => labelRank(a, selected) - labelRank(b, selected));
      this.#named = new Set(readableLabels(named).map(({ mark }) => mark.mmsi));
    }

    const onMarks = clean(this.#marks, view, scale, shown.length > 0);
    if (!onMarks) return points;
    for (const { mark, at } of shown) {
      const turn = mark.heading === null ? 0 : view.turn(mark, mark.heading);
      drawTurned(onMarks, sprites.glyph(mark.look), at, turn);
    }
    for (const one of shown) if (selected.has(one.mark)) drawChosen(onMarks, sprites, one);

    const names = shown.filter(({ mark }) => !selected.has(mark) && this.#named.has(mark.mmsi));
    const onNames = clean(this.#names, view, scale, names.length > 0);
    if (onNames) for (const { label } of names) drawLabel(onNames, label);
    return points;
  }
}

const inSight = ({ width, height }: ScreenView, at: ScreenPoint | null): ScreenPoint | null =>
  at &&
  at.x > -MARK_REACH_PX &&
  at.y > -MARK_REACH_PX &&
  at.x < width + MARK_REACH_PX &&
  at.y < height + MARK_REACH_PX
    ? at
    : null;

/** The chosen one and beacons first, then always in the same order. */
const labelRank = ({ mark }: Shown, selected: MarkScene['selected']): number =>
  selected.has(mark) ? -2 : mark.look.kind === 'distress' ? -1 : mark.mmsi;

function labelBeside(at: ScreenPoint, awayPx: number, sprite: Sprite | null): Shown['label'] {
  if (!sprite) return null;
  const { width, height } = sprite;
  return { sprite, x: at.x + awayPx - LABEL_MARGIN_PX, y: at.y - height / 2, width, height };
}

/** Makes the canvas as large as the map, or as small as can be while there is nothing on it. */
function clean(
  canvas: HTMLCanvasElement,
  view: ScreenView,
  scale: number,
  isUsed: boolean,
): CanvasRenderingContext2D | null {
  const [width, height] = isUsed
    ? [Math.round(view.width * scale), Math.round(view.height * scale)]
    : [0, 0];
  if (canvas.width !== width || canvas.height !== height) {
    canvas.width = width;
    canvas.height = height;
    canvas.style.width = `${width / scale}px`;
  }
  const context = isUsed ? canvas.getContext('2d') : null;
  context?.setTransform(scale, 0, 0, scale, 0, 0);
  context?.clearRect(0, 0, view.width, view.height);
  return context;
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
  sprites: MarkSprites,
  { mark, at, label }: Shown,
): void {
  if (mark.look.kind === 'aid') {
    const side = AID_OUTLINE_PX;
    context.strokeStyle = sprites.foreground;
    context.lineWidth = 1;
    context.strokeRect(at.x - side / 2, at.y - side / 2, side, side);
  } else drawTurned(context, sprites.brackets(), at, 0);
  drawLabel(context, label);
}

function drawLabel(context: CanvasRenderingContext2D, label: Shown['label']): void {
  if (label) context.drawImage(label.sprite.image, label.x, label.y, label.width, label.height);
}
