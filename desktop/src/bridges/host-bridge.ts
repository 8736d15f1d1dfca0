import { HOST_CHANNELS, type HOST_PUSHES } from '../../../src/desktop-bridge/channels.ts';
import { bridge } from '../../shell/bridge.ts';
import { Emitter } from '../../shell/events.ts';
import { hear, operationsOf } from './bridge-invoke.ts';

const news = new Emitter<{ changed: undefined }>();

hear<keyof typeof HOST_PUSHES>({
  [HOST_CHANNELS.changed]: () => news.emit('changed', undefined),
});

/** The Host Mode window's bridge. */
const zavoHost = {
  ...operationsOf(HOST_CHANNELS),
  /** A push only says that the view changed; the page asks for it again. */
  subscribe: (handler: () => void) => news.on('changed', () => handler()),
};
export type ZavoHost = typeof zavoHost;

bridge.expose('zavoHost', zavoHost);
