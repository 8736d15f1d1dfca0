import { type ColourTableName, S52_COLOUR_TABLES } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';

/** A colour attribute whose value looks like a colour token. */
export const TOKEN_ATTRIBUTE = /\b(fill|stroke)="([A-Z][A-Z0-9]{3,5})"/g;

/** The drawing with its colour tokens turned into the colours of one table. */
export function themeSymbolSvg(svg: string, table: ColourTableName = 'DAY'): string {
  return svg.replace(TOKEN_ATTRIBUTE, (attribute: string, name: string, token: string) =>
    Object.hasOwn(S52_COLOUR_TABLES.DAY, token)
      ? `${name}="${resolveColourToken(token, table)}"`
      : attribute,
  );
}

/** The declared size of a drawing, or null when it declares none in whole pixels. */
export function svgPixelSize(svg: string): { w: number; h: number } | null {
  const size = /\bwidth="(\d+)"\s+height="(\d+)"/.exec(svg);
  return size && { w: Number(size[1]), h: Number(size[2]) };
}

/**
 * The map shows point symbols 64 pixels wide, and the drawings of other families at their declared
 * size: with this one a mark keeps its size when the family changes.
 */
export function atMapSize(svg: string): string {
  return svg.replace(/\bwidth="\d+" height="\d+"/, 'width="64" height="64"');
}
