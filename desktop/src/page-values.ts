/** What pages hand to a bridge, turned into the plain values that the core process expects. */

export const asText = (value: unknown): string =>
  value === undefined || value === null ? '' : String(value);

export const asTexts = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(asText) : [];

export const isTrue = (value: unknown): boolean => value === true;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The members of a record; a value of any other kind has none. */
export const membersOf = (value: unknown): Record<string, unknown> =>
  isRecord(value) ? value : {};

/** A source of instrument data in the form that the core process checks. */
export function coerceSource(source: unknown): Record<string, unknown> {
  const given = membersOf(source);
  const kind = asText(given.kind);
  if (kind === 'can') return { kind, interface: asText(given.interface) };
  const format =
    given.format === undefined || given.format === null ? {} : { format: asText(given.format) };
  return kind === 'serial'
    ? { kind, path: asText(given.path), baud: Number(given.baud), ...format }
    : { kind, host: asText(given.host), port: Number(given.port), ...format };
}
