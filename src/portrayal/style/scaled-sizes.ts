type Scalable = number | readonly unknown[] | object;

/** A width or size times a factor. What was above 0 stays at least `floor`, and 0 stays 0. */
export function scaleExpression<Value extends Scalable>(
  value: Value,
  factor: number,
  floor?: number,
): Value;
export function scaleExpression(value: unknown, factor: number, floor = 0): unknown {
  if (typeof value === 'number') return Math.max(value * factor, value > 0 ? floor : 0);
  if (!isExpression(value) || value[0] === 'literal') return value;
  const first = firstStopOutput(value[0]);
  if (first === null) return ['max', ['*', value, factor], floor];
  return mapStopOutputs(value, first, (output) =>
    scaleExpression(output as Scalable, factor, floor),
  );
}

/** A size times a factor, or null for a value that cannot be scaled. `base` stands for no value. */
export function scaleSizeValue(value: unknown, factor: number, base: number): unknown {
  if (!Number.isFinite(factor) || factor <= 0) return null;
  if (value === undefined || value === null) return round3(base * factor);
  if (factor === 1) return value;
  if (typeof value === 'number') return round3(value * factor);
  if (Array.isArray(value)) return isExpression(value) ? scaleSizeExpression(value, factor) : null;
  if (typeof value !== 'object' || !('stops' in value) || !Array.isArray(value.stops)) return null;
  const stops: unknown[] = value.stops;
  const isScalable = stops.every((stop) => Array.isArray(stop) && typeof stop[1] === 'number');
  if (!isScalable) return null;
  return {
    ...value,
    stops: (stops as [unknown, number][]).map(([input, output]) => [
      input,
      round3(output * factor),
    ]),
  };
}

function scaleSizeExpression(value: Expression, factor: number): unknown[] | null {
  const first = firstStopOutput(value[0]);
  if (first === null) return usesZoom(value) ? null : ['*', value, factor];
  if (value.length <= first || value.length % 2 === 0) return null;
  return mapStopOutputs(value, first, (output) =>
    typeof output === 'number' ? round3(output * factor) : ['*', output, factor],
  );
}

const DEFAULT_TEXT_PADDING = 2;
/** How much the padding shrinks for each unit of scale, so that enlarged soundings still fit. */
const PADDING_SHRINK = 6.25;

/** Enlarged soundings stand closer together; anything that cannot shrink stays as it is. */
export function scaledSoundingPadding(padding: unknown, scale: number): unknown {
  if (scale <= 1) return padding;
  const shrink = (value: number) => round3(Math.max(0, value - PADDING_SHRINK * (scale - 1)));
  if (padding === undefined) return shrink(DEFAULT_TEXT_PADDING);
  if (typeof padding === 'number') return shrink(padding);
  const first = isExpression(padding) ? firstStopOutput(padding[0]) : null;
  if (!isExpression(padding) || first === null) return padding;
  const outputs = padding.filter((_, index) => isStopOutput(index, first));
  if (!outputs.every((output) => typeof output === 'number')) return padding;
  return mapStopOutputs(padding, first, (output) => shrink(Number(output)));
}

type Expression = readonly [operator: string, ...unknown[]];

function isExpression(value: unknown): value is Expression {
  return Array.isArray(value) && typeof value[0] === 'string';
}

/** Where the outputs of an expression with stops begin; every second member from there is one. */
function firstStopOutput(operator: string): number | null {
  if (operator === 'step') return 2;
  return /^interpolate(-hcl|-lab)?$/.test(operator) ? 4 : null;
}

function isStopOutput(index: number, first: number): boolean {
  return index >= first && (index - first) % 2 === 0;
}

function mapStopOutputs(
  expression: Expression,
  first: number,
  change: (output: unknown) => unknown,
): unknown[] {
  return expression.map((part, index) => (isStopOutput(index, first) ? change(part) : part));
}

function usesZoom(value: unknown): boolean {
  return value === 'zoom' || (Array.isArray(value) && value.some(usesZoom));
}

const round3 = (value: number) => Math.round(value * 1000) / 1000;
