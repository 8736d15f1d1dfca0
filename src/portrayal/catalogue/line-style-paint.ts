import type { ExpressionSpecification } from '@maplibre/maplibre-gl-style-spec';
import { caseExpression } from '../language/branches.ts';
import { LINE_STYLES } from './line-styles.ts';

/** The id under which a line style's picture is registered with the renderer. */
export function lineStyleImageId(name: string): string {
  return `LC:${name}`;
}

/** The paint of a line layer drawn in one complex style. */
export function lineStylePaint(name: string): { 'line-pattern': string; 'line-width': number } {
  const style = LINE_STYLES.get(name);
  if (!style) {
    throw new Error(`Unknown S-52 linestyle "${name}". Known: ${LINE_STYLES.size} styles`);
  }
  return { 'line-pattern': lineStyleImageId(style.name), 'line-width': style.lineWidthPx };
}

type StyleCase = readonly [condition: ExpressionSpecification, name: string];

/** The paint of a line layer whose features pick their style: the first condition that holds. */
export function lineStyleCaseExpression(
  cases: readonly StyleCase[],
  defaultName: string,
): { 'line-pattern': ExpressionSpecification; 'line-width': ExpressionSpecification } {
  const fallback = knownStyle(defaultName);
  const styles = cases.map(([condition, name]) => ({ condition, ...knownStyle(name) }));
  return {
    'line-pattern': caseExpression(
      styles.map(({ condition, name }) => [condition, lineStyleImageId(name)]),
      lineStyleImageId(fallback.name),
    ),
    'line-width': caseExpression(
      styles.map(({ condition, lineWidthPx }) => [condition, lineWidthPx]),
      fallback.lineWidthPx,
    ),
  };
}

function knownStyle(name: string) {
  const style = LINE_STYLES.get(name);
  if (!style) throw new Error(`Unknown S-52 linestyle "${name}"`);
  return style;
}
