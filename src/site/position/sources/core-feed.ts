import type { BridgeResult, NmeaBridge } from '../../../desktop-bridge/desktop-bridge.ts';
import { asNmeaSource } from '../../../instruments/feeds/feed-checks.ts';
import type { NmeaSource, SerialDeviceInfo } from '../../../instruments/feeds/feed-records.ts';
import { asNmeaSerialDevices } from '../../../instruments/feeds/inventory-checks.ts';

/** What the core process says of the feed that it reads. */

/** The saved source, or that it could not be read: then nobody may take it for none. */
export type CoreSource = { kind: 'read'; source: NmeaSource | null } | { kind: 'failed' };

export async function readBridgeSource(bridge: NmeaBridge): Promise<CoreSource> {
  // An older application has sources on the network only.
  const answer = await settled(bridge.source?.() ?? bridge.endpoint());
  if (answer?.status !== 'ok') return { kind: 'failed' };
  const source = asNmeaSource(answer.value);
  return source || answer.value === null ? { kind: 'read', source } : { kind: 'failed' };
}

export const readBridgeDevices = async (bridge: NmeaBridge | null): Promise<SerialDeviceInfo[]> =>
  asNmeaSerialDevices(await answerOf(bridge?.devices?.()));

/** The value of a good answer; null for any other. */
export async function answerOf(asked: Promise<BridgeResult> | undefined): Promise<unknown> {
  const answer = await settled(asked);
  return answer?.status === 'ok' ? answer.value : null;
}

const settled = async (asked: Promise<BridgeResult> | undefined): Promise<BridgeResult | null> =>
  (await asked?.catch(() => null)) ?? null;
