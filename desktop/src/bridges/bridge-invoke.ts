import { type BridgeResult, err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import {
  type AnswerValue,
  type Ask,
  isRequest,
  NOTICES,
  type NoticeChannel,
  type NoticeValue,
  type OneOrNone,
  type Operations,
  PUSHES,
  type PushChannel,
  type PushValue,
  REQUESTS,
  type Request,
  type RequestChannel,
  type RequestValues,
} from '../../../src/desktop-bridge/channels.ts';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { bridge } from '../../shell/bridge.ts';

type Requests = { [C in RequestChannel]: Request<RequestValues<C>, AnswerValue<C>> };
const requests: Requests = REQUESTS;

/** The operation that makes the request of a channel, for a page. */
export const ask =
  <Channel extends RequestChannel>(channel: Channel): Ask<Channel> =>
  (...values) =>
    invoke(channel, ...values);

/** The operations for all requests of a channel table, for a page. */
export const operationsOf = <Table extends Readonly<Record<string, string>>>(table: Table) =>
  Object.fromEntries(
    Object.entries(table).flatMap(([name, channel]) =>
      isRequest(channel) ? [[name, ask(channel)]] : [],
    ),
  ) as Operations<Table>;

/**
 * One request of a page. It always settles with a `BridgeResult`, also when nobody handles the
 * channel, the handler fails or an argument can't be copied.
 */
export async function invoke<Channel extends RequestChannel>(
  channel: Channel,
  ...values: RequestValues<Channel>
): Promise<BridgeResult<AnswerValue<Channel>>> {
  const { takes, isAnswer } = requests[channel];
  try {
    const answer = (await bridge.request(channel, ...takes(values))) as BridgeResult;
    if (answer.status === 'error') return answer;
    return isAnswer(answer.value)
      ? ok(answer.value)
      : err('DesktopBridgeError', `an answer on ${channel} that its page can't read`);
  } catch (failure) {
    return err('DesktopBridgeError', failureMessage(failure));
  }
}

/** A notice never fails the page: one that can't be sent is dropped. */
export function tell<Channel extends NoticeChannel>(
  channel: Channel,
  ...values: OneOrNone<NoticeValue<Channel>>
): void {
  const given: readonly unknown[] = values;
  try {
    bridge.notify(channel, ...given.map((value) => NOTICES[channel](value)));
  } catch {
    // A notice gets no answer, so a failure to send it is dropped.
  }
}

const readers: { [Channel in PushChannel]: (sent: unknown) => PushValue<Channel> } = PUSHES;

/** Hears what is pushed to a window, each channel by a listener of its own. */
export function hear<Channels extends PushChannel>(
  listeners: {
    [Channel in Channels]: (value: PushValue<Channel>) => void;
  },
): void {
  for (const channel in listeners)
    bridge.listen(channel, (sent) => listeners[channel](readers[channel](sent)));
}
