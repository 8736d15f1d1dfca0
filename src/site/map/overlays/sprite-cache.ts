import { tokenColour } from '../../ui/token-colour.ts';

/** A picture that is drawn again and again; sizes in pixels of the page. */
export interface Sprite extends Size {
  image: HTMLCanvasElement;
}

interface Size {
  width: number;
  height: number;
}

export type Paint = (context: CanvasRenderingContext2D, size: Size) => void;

const MOST_SPRITES = 2000;

/** What marks are drawn from, in the colours that the page has at the moment. */
export class Sprites {
  readonly #page: HTMLElement;
  readonly #sprites = new Map<string, Sprite>();
  readonly #colours = new Map<string, string>();
  #family: string | null = null;
  #madeFor: readonly unknown[] = [];

  constructor(page: HTMLElement) {
    this.#page = page;
  }

  /** Begins anew when one of these has changed since the last time; the screen's pixels always count. */
  madeFor(...conditions: readonly unknown[]): this {
    const now = [window.devicePixelRatio, ...conditions];
    if (now.every((condition, index) => condition === this.#madeFor[index])) return this;
    this.#madeFor = now;
    this.#sprites.clear();
    this.#colours.clear();
    this.#family = null;
    return this;
  }

  get(key: string, measure: () => Size, paint: Paint): Sprite {
    const known = this.#sprites.get(key);
    if (known) return known;
    if (this.#sprites.size >= MOST_SPRITES) this.#sprites.clear();
    const size = measure();
    const scale = window.devicePixelRatio;
    const image = document.createElement('canvas');
    image.width = Math.ceil(size.width * scale);
    image.height = Math.ceil(size.height * scale);
    const context = image.getContext('2d');
    context?.scale(scale, scale);
    if (context) paint(context, size);
    const sprite = { image, width: image.width / scale, height: image.height / scale };
    this.#sprites.set(key, sprite);
    return sprite;
  }

  /** A canvas knows no style variables. The element says of what the colour is. */
  colour(token: string, data: Readonly<Record<string, string>> = {}): string {
    const key = JSON.stringify([token, data]);
    const colour = this.#colours.get(key) ?? tokenColour(token, this.#page, data);
    this.#colours.set(key, colour);
    return colour;
  }

  font(sizePx: number): string {
    this.#family ??= getComputedStyle(this.#page).fontFamily;
    return `600 ${sizePx}px ${this.#family}`;
  }
}

/** Makes a canvas as large as the map, or as small as can be while there is nothing on it. */
export function emptyCanvas(
  canvas: HTMLCanvasElement,
  { width, height }: Size,
  isUsed: boolean,
): CanvasRenderingContext2D | null {
  const scale = window.devicePixelRatio;
  const [wide, high] = isUsed ? [Math.round(width * scale), Math.round(height * scale)] : [0, 0];
  if (canvas.width !== wide || canvas.height !== high) {
    canvas.width = wide;
    canvas.height = high;
  }
  canvas.style.width = `${wide / scale}px`;
  const context = isUsed ? canvas.getContext('2d') : null;
  context?.setTransform(scale, 0, 0, scale, 0, 0);
  context?.clearRect(0, 0, width, height);
  return context;
}
