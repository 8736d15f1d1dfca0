/** What the small pictures of the glossary are made of; they look the same in every colour table. */

export const GLOSSARY_ICON_SIZE = 32;

export const INK = {
  black: '#000',
  white: '#fff',
  red: '#d42e12',
  green: '#00843d',
  yellow: '#ffd700',
  blue: '#0047ab',
  magenta: '#d200d2',
} as const;

/** A named part of a symbol: an outline in a box of 32 by 32, filled, drawn with a pen, or both. */
export interface IconPart {
  name: string;
  /** An element without its paint. */
  shape: string;
  fill?: string;
  opacity?: number;
  pen?: { colour: string; width: number; dashes?: string };
}

export const glossaryIconSvg = (parts: readonly IconPart[]): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${GLOSSARY_ICON_SIZE}" height="${GLOSSARY_ICON_SIZE}" viewBox="0 0 ${GLOSSARY_ICON_SIZE} ${GLOSSARY_ICON_SIZE}">${parts.map(elementOf).join('')}</svg>`;

function elementOf({ shape, fill = 'none', opacity, pen }: IconPart): string {
  const paint = [
    `fill="${fill}"`,
    opacity !== undefined && `opacity="${opacity}"`,
    pen && `stroke="${pen.colour}" stroke-width="${pen.width}"`,
    pen?.dashes && `stroke-dasharray="${pen.dashes}"`,
  ];
  return `<${shape} ${paint.filter(Boolean).join(' ')}/>`;
}

export const circle = (x: number, y: number, r: number): string =>
  `circle cx="${x}" cy="${y}" r="${r}"`;
export const ellipse = (x: number, y: number, rx: number, ry: number): string =>
  `ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}"`;
export const rect = (x: number, y: number, width: number, height: number, corner = 0): string =>
  `rect x="${x}" y="${y}" width="${width}" height="${height}"${corner ? ` rx="${corner}"` : ''}`;
export const path = (steps: string): string => `path d="${steps}"`;

export const filled = (name: string, shape: string, fill: string = INK.black): IconPart => ({
  name,
  shape,
  fill,
});

export const drawn = (
  name: string,
  shape: string,
  width: number,
  colour: string = INK.black,
  dashes?: string,
): IconPart => ({ name, shape, pen: { colour, width, ...(dashes && { dashes }) } });

/** Filled, with a black outline. */
export const outlined = (name: string, shape: string, fill: string, width = 0.8): IconPart => ({
  name,
  shape,
  fill,
  pen: { colour: INK.black, width },
});

/** A cone as seen from the side; `y` is its upper edge. */
export const coneUp = (y: number, width = 7, height = 5, x = 16): string =>
  path(`M${x} ${y}L${x + width / 2} ${y + height}H${x - width / 2}Z`);
export const coneDown = (y: number, width = 7, height = 5, x = 16): string =>
  path(`M${x - width / 2} ${y}H${x + width / 2}L${x} ${y + height}Z`);
