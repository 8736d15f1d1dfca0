import { withoutUnseen } from '../../../../src/site/records/name-rules.ts';

const MAX_DEVICE_NAME_BYTES = 64;

/** The name that a phone gives itself, fit to be shown; null when nothing is left of it. */
export function cleanDeviceName(name: string): string | null {
  let cut = '';
  for (const character of withoutUnseen(name)) {
    if (Buffer.byteLength(cut + character) > MAX_DEVICE_NAME_BYTES) break;
    cut += character;
  }
  return cut || null;
}
