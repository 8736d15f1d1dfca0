/** One image for the map: a drawing and what it becomes. */
export interface SymbolImageSpec {
  id: string;
  svg: string;
  /** In pixels of the image. */
  width: number;
  height: number;
  /** Pixels of the image for each pixel of the style. */
  pixelRatio: number;
  /** The image holds a shape alone, which the style colours. */
  sdf: boolean;
}

/** Drawings that are decoded together; one that must stand alone makes a sheet of its own. */
export interface SymbolSheet {
  svg: string;
  width: number;
  height: number;
  members: { spec: SymbolImageSpec; top: number }[];
}

interface SheetCandidate {
  width: number;
  height: number;
  /** The names of elements inside the drawing, which are shared by a whole document. */
  ids: ReadonlySet<string>;
}

const MOST_MEMBERS = 32;
const TALLEST_PX = 4096;

/** What a drawing brings into a sheet, or null when it can't share a document with others. */
export function readSheetCandidate({ svg, width, height }: SymbolImageSpec): SheetCandidate | null {
  if (!(width > 0) || !(height > 0) || height > TALLEST_PX) return null;
  const root = /^\s*<svg\b([^>]*)>[\s\S]*<\/svg>\s*$/.exec(svg)?.[1];
  if (root === undefined || /\s[xy]=/.test(root)) return null;
  const size = (name: string) =>
    Number(new RegExp(`\\s${name}="(\\d+(?:\\.\\d+)?)"`).exec(root)?.[1]);
  if (!(size('width') > 0) || !(size('height') > 0)) return null;
  if (/<\?xml|<!DOCTYPE|<(style|script|foreignObject)\b/i.test(svg)) return null;
  if (svg.indexOf('<svg') !== svg.lastIndexOf('<svg')) return null;
  const ids = [...svg.matchAll(/\sid="([^"]*)"/g)].map(([, id]) => id ?? '');
  const referred = [...svg.matchAll(/url\(["']?#([^"')]*)|href="#([^"]*)"/g)].map(
    ([, url, href]) => url ?? href ?? '',
  );
  const known = new Set(ids);
  if (known.size < ids.length || referred.some((id) => !known.has(id))) return null;
  return { width: size('width'), height: size('height'), ids: known };
}

/** Puts drawings of small images together, because each document costs a decoder of its own. */
export function packSymbolSheets(specs: readonly SymbolImageSpec[]): SymbolSheet[] {
  const sheets: SymbolSheet[] = [];
  let open: SymbolImageSpec[] = [];
  let openHeight = 0;
  let openIds = new Set<string>();
  const close = () => {
    if (open.length > 0) sheets.push(sheetOf(open));
    open = [];
    openHeight = 0;
    openIds = new Set();
  };
  for (const spec of specs) {
    const candidate = readSheetCandidate(spec);
    if (!candidate) {
      close();
      sheets.push(aloneSheet(spec));
      continue;
    }
    const isFull = open.length === MOST_MEMBERS || openHeight + spec.height > TALLEST_PX;
    if (isFull || [...candidate.ids].some((id) => openIds.has(id))) close();
    open.push(spec);
    openHeight += spec.height;
    for (const id of candidate.ids) openIds.add(id);
  }
  close();
  return sheets;
}

export function aloneSheet(spec: SymbolImageSpec): SymbolSheet {
  const { svg, width, height } = spec;
  return { svg, width, height, members: [{ spec, top: 0 }] };
}

function sheetOf(specs: readonly SymbolImageSpec[]): SymbolSheet {
  const [only] = specs;
  if (only && specs.length === 1) return aloneSheet(only);
  const width = Math.max(...specs.map((spec) => spec.width));
  let height = 0;
  const members = specs.map((spec) => {
    const top = height;
    height += spec.height;
    return { spec, top };
  });
  // A drawing inside another one keeps its own size and is cut off at its edges.
  const placed = members.map(({ spec, top }) => spec.svg.replace('<svg', `<svg y="${top}"`));
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${placed.join('')}</svg>`;
  return { svg, width, height, members };
}
