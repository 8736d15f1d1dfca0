import * as v from 'valibot';
import { finite } from '../../../lib/schema.ts';

/** What a setting can be, as it is stored and sent. Null: not set. */
export const SETTING_VALUE = v.union([
  v.null(),
  v.boolean(),
  finite,
  v.string(),
  v.pipe(v.array(v.string()), v.readonly()),
]);
export type SettingValue = v.InferOutput<typeof SETTING_VALUE>;

/** Undefined for what no setting can be. */
export function readSettingValue(json: unknown): SettingValue | undefined {
  const read = v.safeParse(SETTING_VALUE, json);
  return read.success ? read.output : undefined;
}

export const sameSettingValue = (one: SettingValue, other: SettingValue): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
