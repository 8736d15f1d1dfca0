import { bridge } from '../shell/bridge.ts';
import { invoke } from './bridge-invoke.ts';
import { HOST_CHANNELS } from './channels.ts';

/** The Host Mode window's bridge script. */
bridge.expose('zavoHost', {
  view: () => invoke(HOST_CHANNELS.view),
  act: (action: unknown) => invoke(HOST_CHANNELS.act, action),
  /** A push only says that the view changed; the page asks for it again. */
  subscribe: (handler: () => void) => bridge.listen(HOST_CHANNELS.changed, () => handler()),
});
