import { isRecord, oneOf } from '../../../src/lib/unknown-values.ts';

/** A press of a button in the Host Mode window. */
export type HostAction =
  | {
      kind:
        | 'turn-on'
        | 'turn-off'
        | 'remove-block'
        | 'open-connect'
        | 'close-connect'
        | 'unpick-gps';
    }
  | { kind: 'show-qr'; show: boolean }
  | { kind: 'allow-request' | 'deny-request'; requestId: string }
  | { kind: 'remove-device' | 'make-captain' | 'pick-gps'; deviceId: string }
  | { kind: 'serve'; requestId: string; answer: 'remember' | 'once' | 'no'; label: string }
  | { kind: 'forget-network'; id: string }
  | { kind: 'crew-may-save'; on: boolean };

const PLAIN_PRESSES = [
  'turn-on',
  'turn-off',
  'remove-block',
  'open-connect',
  'close-connect',
  'unpick-gps',
] as const;
const REQUEST_PRESSES = ['allow-request', 'deny-request'] as const;
const DEVICE_PRESSES = ['remove-device', 'make-captain', 'pick-gps'] as const;
const LONGEST_LABEL = 64;

/** Null for whatever the window doesn't offer. */
export function asHostAction(value: unknown): HostAction | null {
  if (!isRecord(value)) return null;
  const { requestId, deviceId, id, show, on, label } = value;
  const plain = oneOf(PLAIN_PRESSES, value.kind);
  if (plain) return { kind: plain };
  const ofRequest = oneOf(REQUEST_PRESSES, value.kind);
  if (ofRequest) return isId(requestId) ? { kind: ofRequest, requestId } : null;
  const ofDevice = oneOf(DEVICE_PRESSES, value.kind);
  if (ofDevice) return isId(deviceId) ? { kind: ofDevice, deviceId } : null;
  switch (value.kind) {
    case 'show-qr':
      return typeof show === 'boolean' ? { kind: 'show-qr', show } : null;
    case 'forget-network':
      return isId(id) ? { kind: 'forget-network', id } : null;
    case 'crew-may-save':
      return typeof on === 'boolean' ? { kind: 'crew-may-save', on } : null;
    case 'serve': {
      const answer = oneOf(['remember', 'once', 'no'] as const, value.answer);
      return isId(requestId) && answer && typeof label === 'string'
        ? { kind: 'serve', requestId, answer, label: label.slice(0, LONGEST_LABEL) }
        : null;
    }
    default:
      return null;
  }
}

const isId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,64}$/.test(value);
