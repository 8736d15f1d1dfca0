/** What the tile service says about a tile set. */
export interface TileJsonNotice {
  /** The credit of the office that issues the charts. */
  attribution?: string;
  /** A sentence that stands under the chart. */
  disclaimer?: string;
  buildTag?: string;
}

/** Reads a set's notice, or the copy kept beside an offline pack. Nothing usable: no fields. */
export function readTileJsonNotice(value: unknown): TileJsonNotice {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return {};
  const json: { attribution?: unknown; disclaimer?: unknown; build_tag?: unknown } = value;
  const notice: TileJsonNotice = {};
  if (isSentence(json.attribution)) notice.attribution = json.attribution;
  if (isSentence(json.disclaimer)) notice.disclaimer = json.disclaimer;
  if (typeof json.build_tag === 'string') notice.buildTag = json.build_tag;
  return notice;
}

function isSentence(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}
