import { bridge } from '../shell/bridge.ts';
import { type BridgeResult, err, wordsOf } from './bridge-result.ts';

/**
 * One request of a page. It always settles with a `BridgeResult`, also when nobody handles the
 * channel, the handler fails or an argument can't be copied.
 */
export async function invoke(channel: string, ...values: unknown[]): Promise<BridgeResult> {
  try {
    return (await bridge.request(channel, ...values)) as BridgeResult;
  } catch (failure) {
    return err('DesktopBridgeError', wordsOf(failure));
  }
}
