import { AREA_PATTERNS } from './area-patterns.ts';

const PREFIX = 'AP:';

/** Pattern images are registered at twice their size on screen. */
export const PATTERN_PIXEL_RATIO = 2;

/** The id under which a pattern's image is registered with the renderer. */
export function areaPatternImageId(name: string): string {
  return `${PREFIX}${name}`;
}

export function isAreaPatternImageId(id: string): boolean {
  return id.startsWith(PREFIX);
}

/** The name in an image id; anything else stays as it is. */
export function areaPatternName(id: string): string {
  return isAreaPatternImageId(id) ? id.slice(PREFIX.length) : id;
}

/** The side of a pattern's image in pixels, or null for a pattern without a nominal size. */
export function areaPatternPixelSize(idOrName: string): number | null {
  const pattern = AREA_PATTERNS.get(areaPatternName(idOrName));
  return pattern ? pattern.tileNominalPx * PATTERN_PIXEL_RATIO : null;
}
