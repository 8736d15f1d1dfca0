/*
 * Connects the channel tables to the functions that answer pages. `answerPages` walks the tables
 * of requests and notices and registers one function for each channel; when a message comes, that
 * function has the table read the sent values and passes the result to the handler. Mapped types
 * tie every channel to its own values and answer, so a handler with the wrong shape fails to
 * compile.
 */
import type { BridgeResult } from '../../../src/desktop-bridge/bridge-result.ts';
import {
  type AnswerValue,
  isRequest,
  NOTICES,
  type NoticeChannel,
  type NoticeValue,
  REQUESTS,
  type RequestChannel,
  type RequestValues,
} from '../../../src/desktop-bridge/channels.ts';
import type { Channels, Sender } from '../../shell/shell.ts';

type RequestHandlers = {
  [Channel in RequestChannel]: (
    sender: Sender,
    ...values: RequestValues<Channel>
  ) => BridgeResult<AnswerValue<Channel>> | Promise<BridgeResult<AnswerValue<Channel>>>;
};

type NoticeListeners = {
  [Channel in NoticeChannel]: (sender: Sender, value: NoticeValue<Channel>) => void;
};

/** Who answers each request of a page and hears each notice. */
export type PageHandlers = RequestHandlers & NoticeListeners;

/** The handlers of one table of channels. */
export type HandlersOf<Table> = Pick<PageHandlers, Table[keyof Table] & keyof PageHandlers>;

/** Handlers that give every request of a table the same answer. */
export const answerAll = <Table extends Readonly<Record<string, string>>>(
  table: Table,
  answer: () => BridgeResult<never>,
) =>
  Object.fromEntries(
    Object.values(table)
      .filter(isRequest)
      .map((channel) => [channel, answer]),
  ) as Record<Table[keyof Table] & RequestChannel, typeof answer>;

/**
 * The same table under a mapped type, which lets TypeScript match what `takes` returns with the
 * parameters of the handler for the same generic channel.
 */
const requests: {
  [Channel in RequestChannel]: { takes: (sent: readonly unknown[]) => RequestValues<Channel> };
} = REQUESTS;
const notices: {
  [Channel in NoticeChannel]: (sent: unknown) => NoticeValue<Channel>;
} = NOTICES;

/** Puts every handler in place. They get what the page sent as the channel table reads it. */
export function answerPages(channels: Channels, handlers: PageHandlers): void {
  answerRequests(channels, handlers);
  hearNotices(channels, handlers);
}

function answerRequests(channels: Channels, handlers: RequestHandlers): void {
  // The handler is looked up when a request arrives, not at registration, so a missing one shows
  // only when its channel is used.
  const answer = <Channel extends RequestChannel>(channel: Channel) =>
    channels.handle(channel, (sender, ...sent) =>
      handlers[channel](sender, ...requests[channel].takes(sent)),
    );
  // `for...in` yields plain strings, which `isRequest` narrows to channel names.
  for (const channel in REQUESTS) if (isRequest(channel)) answer(channel);
}

function hearNotices(channels: Channels, listeners: NoticeListeners): void {
  // A notice carries one value; whatever else the page sent is ignored.
  const hear = <Channel extends NoticeChannel>(channel: Channel) =>
    channels.listen(channel, (sender, sent) => listeners[channel](sender, notices[channel](sent)));
  for (const channel in NOTICES) if (isNotice(channel)) hear(channel);
}

const isNotice = (channel: string): channel is NoticeChannel => channel in NOTICES;
