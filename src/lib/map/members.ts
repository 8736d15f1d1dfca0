/** Reads what may not be there: the renderer's inner parts have no types that anybody promises. */
export const entriesOf = (value: unknown): [string, unknown][] =>
  typeof value === 'object' && value !== null ? Object.entries(value) : [];

export const member = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined;

export function call(target: unknown, name: string, ...args: unknown[]): unknown {
  const operation = member(target, name);
  return typeof operation === 'function' ? operation.apply(target, args) : undefined;
}
