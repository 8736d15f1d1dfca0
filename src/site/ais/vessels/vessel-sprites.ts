import type { AisCategory } from '../../../instruments/ais/vessel-category.ts';
import type { Paint, Sprite, Sprites } from '../../map/overlays/sprite-cache.ts';
import type { AisLook, AisMark } from './ais-mark.ts';
import {
  ALARM_RING,
  ATON_SHAPE,
  BRACKETS,
  DISTRESS_SHAPE,
  type GlyphShape,
  VESSEL_SHAPES,
} from './glyph-shapes.ts';

const LABEL_PX = { standard: 11, alarm: 15 };
/** The width of one letter in the widest monospaced font, for each pixel of its height. */
const LABEL_WIDTH = 0.64;
/** Room for what is drawn around a shape. */
const MARGIN_PX = 4;
export const LABEL_MARGIN_PX = MARGIN_PX;

/** How vessels, beacons and aids look on the chart, with their names. */
export class VesselSprites {
  readonly #sprites: Sprites;

  constructor(sprites: Sprites) {
    this.#sprites = sprites;
  }

  get foreground(): string {
    return this.#colour('--mirl-foreground');
  }

  glyph(look: AisLook): Sprite {
    const key = Object.values(look).join();
    if (look.kind === 'vessel') {
      const shape = VESSEL_SHAPES[look.shape][look.form];
      return this.#shape(key, shape, (context) => this.#paintVessel(context, shape, look));
    }
    return look.kind === 'aid'
      ? this.#shape(key, ATON_SHAPE, (context) => this.#paintAid(context, look))
      : this.#shape(key, DISTRESS_SHAPE, (context) => this.#paintDistress(context, look));
  }

  brackets(): Sprite {
    const { size, path } = BRACKETS;
    return this.#sprites.get(
      'brackets',
      () => ({ width: size, height: size }),
      (context) => {
        context.lineCap = 'square';
        stroke(context, path, this.#colour('--mirl-background'), 2.25);
        stroke(context, path, this.#colour('--mirl-foreground'), 1.25);
      },
    );
  }

  ring(): Sprite {
    const { size, width } = ALARM_RING;
    const [middle, radius] = [size / 2, (size - width) / 2 - 2];
    const path = `M${middle - radius} ${middle}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0Z`;
    return this.#sprites.get(
      'ring',
      () => ({ width: size, height: size }),
      (context) => {
        stroke(context, path, this.#colour('--mirl-background'), width + 3);
        stroke(context, path, this.#colour('--mirl-danger'), width);
      },
    );
  }

  /** Null for a mark without a name. */
  label({ label, look, isAlarming }: AisMark): Sprite | null {
    if (label === null) return null;
    const text = look.kind === 'distress' ? label.toUpperCase() : label;
    const most = look.kind === 'aid' ? 22 : 18;
    const shown = text.length > most ? `${text.slice(0, most - 1)}…` : text;
    const calm = look.stale ? '--mirl-muted' : '--mirl-foreground';
    const ink = isAlarming ? '--mirl-danger' : calm;
    const px = LABEL_PX[isAlarming ? 'alarm' : 'standard'];
    const font = this.#sprites.font(px);
    const measure = () => ({
      width: shown.length * px * LABEL_WIDTH + 2 * MARGIN_PX,
      height: px + 2 * MARGIN_PX,
    });
    return this.#sprites.get(`${ink} ${shown}`, measure, (context) => {
      Object.assign(context, { font, textBaseline: 'middle', lineJoin: 'round' });
      context.lineWidth = isAlarming ? 5 : 3;
      context.strokeStyle = this.#colour('--mirl-background');
      context.fillStyle = this.#colour(ink);
      const middle = px / 2 + MARGIN_PX;
      context.strokeText(shown, MARGIN_PX, middle);
      context.fillText(shown, MARGIN_PX, middle);
    });
  }

  #paintVessel(
    context: CanvasRenderingContext2D,
    shape: GlyphShape,
    { category, stale }: Extract<AisLook, { kind: 'vessel' }>,
  ): void {
    const fill = this.#colour('--ais-fill', category);
    const ink = this.#colour('--ais-ink', category);
    if (stale) {
      stroke(context, shape.outline, ink, 2.5);
      stroke(context, shape.outline, fill, 1.25, [2, 1.5]);
    } else {
      fillPath(context, shape.outline, fill);
      stroke(context, shape.outline, ink, 1);
    }
    dot(context, shape, stale ? fill : ink);
  }

  #paintAid(
    context: CanvasRenderingContext2D,
    { virtual, offPosition, stale }: Extract<AisLook, { kind: 'aid' }>,
  ): void {
    const foreground = this.#colour('--mirl-foreground');
    if (!stale) fillPath(context, ATON_SHAPE.outline, this.#colour('--mirl-background'), 0.85);
    stroke(context, ATON_SHAPE.outline, foreground, 1, virtual ? [2, 1.5] : []);
    stroke(context, ATON_SHAPE.cross, foreground, 1);
    dot(context, ATON_SHAPE, foreground);
    if (offPosition) stroke(context, 'M-2 -2H17V17H-2Z', this.#colour('--mirl-warning'), 1.5);
  }

  #paintDistress(
    context: CanvasRenderingContext2D,
    { mode, stale }: Extract<AisLook, { kind: 'distress' }>,
  ): void {
    const { outline, cross } = DISTRESS_SHAPE;
    const background = this.#colour('--mirl-background');
    const isCalling = mode === 'active';
    const ink = this.#colour(isCalling ? '--mirl-danger' : '--mirl-muted');
    stroke(context, outline + cross, background, isCalling ? 4 : 3);
    if (isCalling && !stale) fillPath(context, outline, background, 0.85);
    stroke(context, outline, ink, isCalling ? 2 : 1, stale ? [2.5, 1.5] : []);
    stroke(context, cross, ink, isCalling ? 2 : 1);
    dot(context, DISTRESS_SHAPE, background);
  }

  #shape(key: string, { width, height }: GlyphShape, paint: Paint): Sprite {
    const measure = () => ({ width: width + 2 * MARGIN_PX, height: height + 2 * MARGIN_PX });
    return this.#sprites.get(key, measure, (context, size) => {
      context.translate(MARGIN_PX, MARGIN_PX);
      paint(context, size);
    });
  }

  #colour(token: string, aisCategory?: AisCategory): string {
    return this.#sprites.colour(token, aisCategory && { aisCategory });
  }
}

function fillPath(
  context: CanvasRenderingContext2D,
  path: string,
  colour: string,
  opacity = 1,
): void {
  context.globalAlpha = opacity;
  context.fillStyle = colour;
  context.fill(new Path2D(path));
  context.globalAlpha = 1;
}

function stroke(
  context: CanvasRenderingContext2D,
  path: string,
  colour: string,
  width: number,
  dashes: number[] = [],
): void {
  context.strokeStyle = colour;
  context.lineWidth = width;
  context.setLineDash(dashes);
  context.stroke(new Path2D(path));
}

function dot(context: CanvasRenderingContext2D, shape: GlyphShape, colour: string): void {
  context.beginPath();
  context.arc(shape.width / 2, shape.height / 2, shape.dotRadius, 0, 2 * Math.PI);
  context.fillStyle = colour;
  context.fill();
}
