/*
 * Asks the desktop bridge about its instrument feed and passes each reply through a check before
 * it is handed out as a typed value.
 */
import type { BridgeResult, NmeaBridge } from '../../sync/desktop-bridge.ts';
import { asNmeaEndpoint, asNmeaSource } from '../../sync/feed-checks.ts';
import { asNmeaSerialDevices } from '../../sync/inventory-checks.ts';
import type {
  NmeaEndpoint,
  NmeaSource,
  SerialDeviceInfo,
} from '../../veverer/instruments/feed-records.ts';

/** What the core process says of the feed that it reads; nothing when it doesn't answer. */

export async function readBridgeSource(bridge: NmeaBridge | null): Promise<NmeaSource | null> {
  // A bridge without `source` knows only a network endpoint, which is therefore reported as a
  // "tcp" source.
  if (bridge?.source) return asNmeaSource(await answerOf(bridge.source()));
  const endpoint = await readBridgeEndpoint(bridge);
  return endpoint && { kind: 'tcp', ...endpoint };
}

export const readBridgeEndpoint = async (bridge: NmeaBridge | null): Promise<NmeaEndpoint | null> =>
  asNmeaEndpoint(await answerOf(bridge?.endpoint()));

export const readBridgeDevices = async (bridge: NmeaBridge | null): Promise<SerialDeviceInfo[]> =>
  asNmeaSerialDevices(await answerOf(bridge?.devices?.()));

/**
 * Rejections end here, so the readers need no error handling of their own. When the bridge or the
 * function is absent there is no promise, and the optional chain leads to null.
 */
async function answerOf(asked: Promise<BridgeResult> | undefined): Promise<unknown> {
  const answer = await asked?.catch(() => null);
  return answer?.status === 'ok' ? answer.value : null;
}
