import type { Map as RendererMap } from 'maplibre-gl';
import { positionOf } from '../../../lib/geodesy.ts';
import { type ScreenPoint, screenView } from '../../../lib/map/screen-view.ts';
import { readableLabels } from './readable-labels.ts';
import { emptyCanvas, type Sprite, Sprites } from './sprite-cache.ts';
import type { MarkPainter } from './use-marks-on-map.ts';

export interface ChartMark {
  id: string;
  name: string;
  lat: number;
  lon: number;
}

export interface PinScene {
  marks: readonly ChartMark[];
  selected: ReadonlySet<string>;
  /** The mark that is being moved. */
  heldId: string | null;
  /** While a route is built: where in it each mark stands. */
  ordinals: ReadonlyMap<string, string> | null;
  /** The scale of the pins, 1 by default. */
  size: number;
  /** Another object whenever the page's colours have changed, so that sprites are drawn anew. */
  look: object;
}

/** The colour of pins and of the lines between them. */
export const WAYPOINT_COLOUR = '--mirl-waypoint';

/** A head with straight sides that meet at the place; the tip stands at 13, 27. */
const PIN_PATH = 'M7.942 15.161A5.5 5.5 0 1 1 18.058 15.161L13 27Z';
const PIN = { width: 26, height: 29, tipX: 13, tipY: 27, headY: 13, eyeRadius: 2.1 };
const LABEL = { font: 12, pad: 3, awayPx: 10, mostLetters: 24 };
/** More names than this could not be read anyway. */
const MOST_NAMES = 300;
const REACH_PX = 40;
/** A strip of this width at the edge of a picture that slides may lack its pins. */
const EDGE_PX = 48;
const REDRAW_MS = 150;
/** Drawing takes a tenth of the time at most: a picture goes along with the map nine times as long as it took to draw. */
const REST = 9;

/** The scene that was drawn last, and how the chart stood. */
interface Drawn {
  scene: PinScene;
  slidesUntil: number;
  /** Sooner, since the pins grow with it. */
  growsUntil: number;
  zoom: number;
  bearing: number;
  middle: [longitude: number, latitude: number];
  x: number;
  y: number;
}

function drawnNow(map: RendererMap, scene: PinScene): Drawn {
  const { lng, lat } = map.getCenter();
  const { x, y } = map.project([lng, lat]);
  const stance = { zoom: map.getZoom(), bearing: map.getBearing() };
  return { scene, slidesUntil: 0, growsUntil: 0, ...stance, middle: [lng, lat], x, y };
}

/**
 * Draws all pins in one picture over the map, so that thousands of marks cost a moving chart hardly
 * more than a few.
 */
export class PinPainter implements MarkPainter<PinScene> {
  readonly #canvas: HTMLCanvasElement;
  readonly #sprites: Sprites;
  #named: ReadonlySet<string> = new Set();
  #drawn: Drawn | null = null;

  /** Draws on the canvas of an element. */
  constructor(layer: HTMLElement) {
    const canvas = layer.querySelector('canvas');
    if (!canvas) throw new Error('The pins have nothing to be drawn on');
    this.#canvas = canvas;
    this.#sprites = new Sprites(layer);
  }

  /**
   * Takes the picture along with a chart that is pushed about or changes its scale, and answers how far
   * it has come, as a style. Null when it has to be drawn anew: the chart has turned, or has shown the
   * edges of the picture, or pins of another size, for long enough.
   */
  slide(map: RendererMap, scene: PinScene): string | null {
    const drawn = this.#drawn;
    const isKept =
      drawn?.scene === scene && map.getPitch() === 0 && map.getBearing() === drawn.bearing;
    if (!isKept) return null;
    const scale = 2 ** (map.getZoom() - drawn.zoom);
    const { x, y } = map.project(drawn.middle);
    const [across, down] = [x - drawn.x, y - drawn.y];
    const now = performance.now();
    if (scale !== 1 && now > drawn.growsUntil) return null;
    if (Math.hypot(across, down) > EDGE_PX && now > drawn.slidesUntil) return null;
    const shift = `${across}px ${down}px`;
    const transformOrigin = `${drawn.x}px ${drawn.y}px`;
    Object.assign(this.#canvas.style, { translate: shift, scale: String(scale), transformOrigin });
    return shift;
  }

  /** Thousands of marks may take long; the chart gets most of the time all the same. */
  rest(startedAt: number): void {
    if (!this.#drawn) return;
    const now = performance.now();
    this.#drawn.growsUntil = now + REST * (now - startedAt);
    this.#drawn.slidesUntil = Math.max(now + REDRAW_MS, this.#drawn.growsUntil);
  }

  /** Answers where each mark stands; null for what the map can't show. Names change only while it is still. */
  draw(map: RendererMap, scene: PinScene, isStill: boolean): (ScreenPoint | null)[] {
    const { marks, selected, heldId, ordinals, size } = scene;
    const view = screenView(map);
    const points = marks.map((mark) => view.point(positionOf(mark)));
    this.#sprites.madeFor(scene.look, size);
    const context = emptyCanvas(this.#canvas, view, marks.length > 0);
    this.#drawn = drawnNow(map, scene);
    Object.assign(this.#canvas.style, { translate: '', scale: '' });
    if (!context) return points;
    const shown = marks.flatMap((mark, index) => {
      const at = points[index];
      const isNear =
        at &&
        at.x > -REACH_PX * 4 &&
        at.y > -REACH_PX &&
        at.x < view.width + REACH_PX &&
        at.y < view.height + REACH_PX * size;
      return isNear ? [{ mark, at }] : [];
    });
    const isChosen = ({ id }: ChartMark) => selected.has(id) || id === heldId;
    const labelOf = ({ mark, at }: (typeof shown)[number]) => {
      const sprite = this.#label(mark.name);
      const { width, height } = sprite;
      return { sprite, x: at.x + LABEL.awayPx * size, y: at.y - height / 2, width, height };
    };
    if (isStill) {
      const ranked = shown
        .toSorted((one, other) => Number(isChosen(other.mark)) - Number(isChosen(one.mark)))
        .slice(0, MOST_NAMES)
        .map((one) => ({ ...one, label: labelOf(one) }));
      this.#named = new Set(readableLabels(ranked).map(({ mark }) => mark.id));
    }
    for (const one of shown) {
      if (!this.#named.has(one.mark.id) && !isChosen(one.mark)) continue;
      const { sprite, x, y, width, height } = labelOf(one);
      context.drawImage(sprite.image, x, y, width, height);
    }
    for (const { mark, at } of shown) {
      const { image, width, height } = this.#pin(isChosen(mark), scene);
      const isFaint = ordinals !== null && !ordinals.has(mark.id);
      context.globalAlpha = mark.id === heldId ? 0.75 : isFaint ? 0.55 : 1;
      const [x, y] = [at.x - PIN.tipX * size, at.y - PIN.tipY * size];
      context.drawImage(image, x, y, width, height);
      context.globalAlpha = 1;
      const ordinal = ordinals?.get(mark.id);
      if (ordinal) {
        const badge = this.#badge(ordinal);
        const top = at.y - (PIN.height - 4) * size - badge.height;
        context.drawImage(badge.image, at.x - badge.width / 2, top, badge.width, badge.height);
      }
    }
    return points;
  }

  #pin(isChosen: boolean, { size }: PinScene): Sprite {
    const measure = () => ({ width: PIN.width * size, height: PIN.height * size });
    return this.#sprites.get(`pin ${isChosen}`, measure, (context) => {
      const path = new Path2D(PIN_PATH);
      context.scale(size, size);
      context.lineJoin = 'round';
      context.strokeStyle = this.#sprites.colour('--mirl-background');
      context.lineWidth = 4;
      context.globalAlpha = 0.6;
      context.stroke(path);
      context.globalAlpha = 1;
      context.fillStyle = this.#sprites.colour(isChosen ? '--mirl-primary' : WAYPOINT_COLOUR);
      context.fill(path);
      context.lineWidth = 1;
      context.stroke(path);
      context.beginPath();
      context.arc(PIN.tipX, PIN.headY, PIN.eyeRadius, 0, 2 * Math.PI);
      context.fillStyle = this.#sprites.colour('--mirl-background');
      context.fill();
    });
  }

  #label(name: string): Sprite {
    const letters = [...name];
    const text =
      letters.length > LABEL.mostLetters
        ? `${letters.slice(0, LABEL.mostLetters - 1).join('')}…`
        : name;
    return this.#text(`name ${text}`, text, '--mirl-background', '--mirl-foreground', 0.75);
  }

  #badge(ordinal: string): Sprite {
    return this.#text(
      ...([`badge ${ordinal}`, ordinal, '--mirl-primary', '--mirl-primary-foreground', 1] as const),
    );
  }

  #text(key: string, text: string, ground: string, ink: string, opacity: number): Sprite {
    const font = this.#sprites.font(LABEL.font);
    const height = LABEL.font + 2 * LABEL.pad;
    const measure = () => {
      const ruler = this.#canvas.getContext('2d');
      if (ruler) ruler.font = font;
      return { width: (ruler?.measureText(text).width ?? 0) + 2 * LABEL.pad, height };
    };
    return this.#sprites.get(key, measure, (context, { width }) => {
      context.globalAlpha = opacity;
      context.fillStyle = this.#sprites.colour(ground);
      context.beginPath();
      context.roundRect(0, 0, width, height, 3);
      context.fill();
      context.globalAlpha = 1;
      Object.assign(context, {
        font,
        textBaseline: 'middle',
        fillStyle: this.#sprites.colour(ink),
      });
      context.fillText(text, LABEL.pad, height / 2 + 0.5);
    });
  }
}
