import LICENCE from '../../src/instruments/n2k/canboat/LICENSE.txt';
import NOTICE from '../../src/instruments/n2k/canboat/NOTICE.txt';
import { NMEA_TICK_MS } from '../../src/instruments/nmea/nmea-tuning.ts';
import { INSTRUMENTS_N2K } from '../../src/instruments/window/bus-words.ts';
import { INSTRUMENTS } from '../../src/instruments/window/instruments-words.ts';
import type { InstrumentsEvent, ZavoInstruments } from '../src/bridges/instruments-bridge.ts';
import { wearChartColours } from './chart-colours.ts';
import {
  drawBanner,
  drawFound,
  drawHeadings,
  drawLog,
  drawView,
  emptyLog,
} from './instruments/draw-view.ts';
import { FeedReading } from './instruments/feed-reading.ts';
import { button, element, write } from './page-elements.ts';

/** The Instruments window: what the feed sends, and what is made of it. */

const RENDER_PAUSE_MS = 100;
const CAN_INTERFACE_MS = 5000;

wearChartColours();
drawHeadings(false);
write('pause', INSTRUMENTS.pause);
write('clear', INSTRUMENTS.clear);
// The log scrolls by keys too.
element('log').tabIndex = 0;
write('notices-canboat', INSTRUMENTS_N2K.canboatIntro);
write('notices-canboat-notice', NOTICE);
write('notices-licence-summary', INSTRUMENTS_N2K.licenceSummary);
write('notices-licence', LICENCE);

const bridge: Partial<ZavoInstruments> | undefined = Reflect.get(globalThis, 'zavoInstruments');
if (isWhole(bridge)) void showFeed(bridge);
else
  drawBanner({
    headline: INSTRUMENTS.noBridgeHeadline,
    body: INSTRUMENTS.brokenBuild,
    advice: null,
    tone: 'alarm',
  });

function isWhole(given: Partial<ZavoInstruments> | undefined): given is ZavoInstruments {
  return typeof given?.subscribe === 'function';
}

async function showFeed(feed: ZavoInstruments): Promise<void> {
  const reading = new FeedReading(feed);
  let isPaused = false;
  let drawnSeq = 0;
  let isDue = false;

  const render = () => {
    const view = reading.view();
    if (!view) return;
    const { isBus } = reading;
    drawHeadings(isBus);
    drawFound(reading.inventory);
    drawView(view, isBus, isPaused);
    if (isPaused) return;
    const { fresh, kept } = reading.logAfter(drawnSeq);
    drawnSeq = fresh.at(-1)?.seq ?? drawnSeq;
    drawLog(fresh, kept);
  };
  const renderSoon = () => {
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      isDue = false;
      render();
    }, RENDER_PAUSE_MS);
  };
  const beginLog = () => {
    drawnSeq = 0;
    emptyLog();
  };
  const followSource = async () => {
    if (await reading.readSource()) beginLog();
    renderSoon();
  };

  const pause = button('pause');
  pause.addEventListener('click', () => {
    isPaused = !isPaused;
    write(pause, isPaused ? INSTRUMENTS.resume : INSTRUMENTS.pause);
    pause.setAttribute('aria-pressed', String(isPaused));
    render();
  });
  button('clear').addEventListener('click', () => {
    reading.clear();
    beginLog();
    render();
  });

  const take = (event: InstrumentsEvent) => {
    if (event.kind === 'lines') reading.takeLines(event.lines);
    if (event.kind === 'chartUse') reading.takeChartUse(event.use);
    if (event.kind === 'status') reading.takeStatus(event.status);
    if (event.kind === 'inventory') reading.takeInventory(event.inventory);
    if (event.kind === 'status' || event.kind === 'inventory') void followSource();
    renderSoon();
  };
  feed.subscribe(take);
  await reading.readAll();
  render();
  setInterval(() => void reading.readCounters().then(render), NMEA_TICK_MS);
  setInterval(() => void reading.readCanInterface(), CAN_INTERFACE_MS);
  document.addEventListener('visibilitychange', render);
}
