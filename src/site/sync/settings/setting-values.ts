/** What a setting can be, as it is stored and sent. Null: not set. */
export type SettingValue = boolean | number | string | readonly string[] | null;

/** Undefined for what no setting can be. */
export function readSettingValue(json: unknown): SettingValue | undefined {
  if (json === null || typeof json === 'boolean' || typeof json === 'string') return json;
  if (typeof json === 'number') return Number.isFinite(json) ? json : undefined;
  const isTexts = Array.isArray(json) && json.every((each) => typeof each === 'string');
  return isTexts ? json : undefined;
}

export const sameSettingValue = (one: SettingValue, other: SettingValue): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
