import type { ZavoHost } from '../src/bridges/host-bridge.ts';
import type { HostAction } from '../src/host-mode/commands/host-action.ts';
import { wearChartColours } from './chart-colours.ts';
import { render } from './host/draw-view.ts';
import LICENCE from './host/uqr-licence.txt';
import { asHostView } from './host/view-check.ts';
import { element, write } from './page-elements.ts';

/** The Host Mode window. It keeps nothing: it draws what the application says, and sends every press. */

const REFRESH_MS = 1000;

wearChartColours();
start(Reflect.get(globalThis, 'zavoHost'));

function start(bridge: ZavoHost | undefined): void {
  write('licence', LICENCE);
  if (!bridge) {
    element('banner').dataset.tone = 'alarm';
    write('banner-title', "THIS WINDOW CAN'T REACH THE APP");
    write(
      'banner-body',
      "The window's bridge is missing, so it can show nothing. This is a broken build, not a state of Host Mode.",
    );
    element('connect').hidden = true;
    return;
  }
  let isRefreshing = false;
  const refresh = async () => {
    if (isRefreshing) return;
    isRefreshing = true;
    try {
      const answer = await bridge.view();
      const view = answer.status === 'ok' ? asHostView(answer.value) : null;
      if (view) render(view, press);
    } finally {
      isRefreshing = false;
    }
  };
  // The next view shows what came of the press, also when it failed.
  const press = (action: HostAction) => void bridge.act(action).then(refresh);
  bridge.subscribe(() => void refresh());
  setInterval(() => void refresh(), REFRESH_MS);
  void refresh();
}
