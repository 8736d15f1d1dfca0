import type {
  ExpressionFilterSpecification,
  ExpressionSpecification,
  FillLayerSpecification,
  LayerSpecification,
} from '@maplibre/maplibre-gl-style-spec';
import type { ColourTableName } from '../catalogue/colour-tables.ts';
import { resolveColourToken } from '../catalogue/colours.ts';
import { attributeNumber } from '../language/attributes.ts';
import { caseExpression } from '../language/branches.ts';
import { metadataOf, objectClassOf, type StyleLayerMetadata } from '../language/feature-layer.ts';

/** The shades of shallow water, shallowest first. What is deeper is DEPDW. */
export const DEPTH_BAND_TOKENS = ['DEPIT', 'DEPVS', 'DEPMS', 'DEPMD'] as const;
export const SHALLOW_CONTOUR_M = 2;
export const DEEP_CONTOUR_M = 18.2;
export const DEFAULT_SAFETY_CONTOUR_M = 10;

/** The safety contour lies between the shallow and the deep one; anything but a number means 10 m. */
export function clampSafetyContour(metres: unknown): number {
  if (typeof metres !== 'number' || !Number.isFinite(metres)) return DEFAULT_SAFETY_CONTOUR_M;
  return Math.min(Math.max(metres, SHALLOW_CONTOUR_M), DEEP_CONTOUR_M);
}

/** The colour of a depth area in the four shades of S-52. */
export function depthAreaFill(
  colourTable: ColourTableName = 'DAY',
  safetyContour: unknown = DEFAULT_SAFETY_CONTOUR_M,
): ExpressionSpecification {
  const least = attributeNumber('DRVAL1', -1);
  const shade = (token: string) => resolveColourToken(token, colourTable);
  return caseExpression(
    [
      [['all', ['<', least, 0], ['<=', attributeNumber('DRVAL2', 0), 0]], shade('DEPIT')],
      [['<', least, SHALLOW_CONTOUR_M], shade('DEPVS')],
      [['<', least, clampSafetyContour(safetyContour)], shade('DEPMS')],
      [['<', least, DEEP_CONTOUR_M], shade('DEPMD')],
    ],
    shade('DEPDW'),
  );
}

interface DepthFillBranch {
  colour: string;
  /** Hold together for exactly the features that the fill gives this colour. */
  conditions: ExpressionSpecification[];
}

/** A depth-area fill taken apart into its plain colours, or null for any other expression. */
export function depthFillBranches(
  expression: unknown,
): { branches: DepthFillBranch[]; fallback: string } | null {
  if (!Array.isArray(expression) || expression[0] !== 'case') return null;
  if (expression.length !== 2 * DEPTH_BAND_TOKENS.length + 2) return null;
  const fallback: unknown = expression.at(-1);
  const conditions = DEPTH_BAND_TOKENS.map(
    (_, band): ExpressionSpecification => expression[2 * band + 1],
  );
  const colours = DEPTH_BAND_TOKENS.map((_, band): unknown => expression[2 * band + 2]);
  if (typeof fallback !== 'string' || !colours.every((colour) => typeof colour === 'string')) {
    return null;
  }
  const branches = conditions.map((condition, band) => ({
    colour: colours[band] ?? fallback,
    conditions: [
      ...conditions.slice(0, band).map((earlier): ExpressionSpecification => ['!', earlier]),
      condition,
    ],
  }));
  return { branches, fallback };
}

/**
 * Draws every depth band by a layer of one plain colour: the renderer can then paint depth areas
 * opaque, and where cells overlap the shallower band lies on top.
 */
export function splitOpaqueDepthAreas(layers: readonly LayerSpecification[]): LayerSpecification[] {
  return layers.flatMap((layer) => {
    if (layer.type !== 'fill' || !isOpaqueDepthArea(layer)) return [layer];
    const fill = depthFillBranches(layer.paint?.['fill-color']);
    if (!fill) return [layer];
    const bands = fill.branches.map(
      ({ colour, conditions }, band): FillLayerSpecification => ({
        ...layer,
        id: opaqueSplitLayerId(layer.id, DEPTH_BAND_TOKENS[band] ?? ''),
        filter: appendFilterConditions(layer.filter as ExpressionFilterSpecification, conditions),
        paint: { ...layer.paint, 'fill-color': colour },
        metadata: {
          ...metadataOf(layer),
          'zavo:opaqueSplitOf': layer.id,
        } satisfies StyleLayerMetadata,
      }),
    );
    const deep = { ...layer, paint: { ...layer.paint, 'fill-color': fill.fallback } };
    return [deep, ...bands.reverse()];
  });
}

/** The id of the depth-area layer that a layer was split from. */
export function opaqueSplitOf(layer: LayerSpecification): string | null {
  return metadataOf(layer)['zavo:opaqueSplitOf'] ?? null;
}

export function opaqueSplitLayerId(id: string, token: string): string {
  return `zavo-${token.toLowerCase()}-of-${id.replaceAll(/-band(\d)/g, '-b$1')}`;
}

export function appendFilterConditions(
  filter: ExpressionFilterSpecification | undefined,
  conditions: readonly ExpressionSpecification[],
): ExpressionFilterSpecification {
  if (filter === undefined) return ['all', ...conditions];
  if (Array.isArray(filter) && filter[0] === 'all') return [...filter, ...conditions];
  return ['all', filter, ...conditions];
}

function isOpaqueDepthArea(layer: FillLayerSpecification): boolean {
  const { 'fill-pattern': pattern, 'fill-opacity': opacity = 1 } = layer.paint ?? {};
  return objectClassOf(layer) === 'DEPARE' && pattern === undefined && opacity === 1;
}
