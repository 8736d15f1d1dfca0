/*
 * Runs the desktop app against a local stack and a small TCP server that plays the instruments.
 * The boat's sentences go out first, and each is matched by its text with the time at which the
 * page noted it as drawn. Then the same connection carries five kinds of traffic in turn, while a
 * script in the Instruments window presses a button and notes how late each press was shown. Both
 * parts share one app and one wire, so they run one after the other, and everything is taken down
 * at the end even if a step fails.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { type AddressInfo, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { garbledLines } from '../desktop/src/instruments/garbled-lines.fixture.ts';
import { DesktopApp, startDisplay } from '../e2e/support/desktop.ts';
import { openDesktopChart, until } from '../e2e/support/desktop-chart.ts';
import { SCENARIOS } from '../services/instruments/scenarios.ts';
import { positionSentences } from '../services/instruments/sentences.ts';
import { startStack } from '../services/stack.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';
import { type Figure, median } from './measure.ts';

const PORT = Number(process.env.PORT ?? 4880);
const LOCAL = join(PROJECT_ROOT, '.local');
const FIXES = 150;
const FIX_EVERY_MS = 100;
const KNOTS = 20;
/**
 * At ten fixes a second this makes 10 m/s, close to the 20 knots (10.3 m/s) that the sentences
 * state.
 */
const METRES_A_FIX = 1;
const TROUBLE_MS = 4000;

/**
 * From a sentence that leaves an instrument to the frame in which the boat has moved on the chart,
 * and how soon the Instruments window answers a press whatever its feed does.
 */
export default async function (): Promise<Figure[]> {
  const dataDir = join(LOCAL, 'bench-panels');
  const outDir = join(dataDir, 'site');
  const stack = await startStack({ port: PORT, dataDir, chartsDir: LOCAL, outDir, log: () => {} });
  const screen = await startDisplay();
  const profile = mkdtempSync(join(tmpdir(), 'bench-instruments-'));
  writeFileSync(join(profile, 'welcome-seen'), '');
  const app = new DesktopApp({
    profile,
    env: { DISPLAY: screen.display },
    surroundings: {
      siteFolder: outDir,
      MIRL_SUPABASE_URL: stack.backendUrl,
      TILE_WORKER_BASE: stack.chartsUrl,
    },
  });
  const wire = await openWire();
  try {
    const source = { kind: 'tcp' as const, host: '127.0.0.1', port: wire.port };
    await openDesktopChart(app, { siteUrl: stack.url, source, view: 'c=42.36,-71.05&z=15' });
    return [...(await moveBoat(app, wire)), ...(await troubleWindow(app, wire))];
  } finally {
    // The app is killed and its end awaited before its profile is deleted, since a running process
    // could still write there.
    wire.close();
    app.process.kill('SIGKILL');
    await app.ended;
    screen.end();
    await stack.close();
    await rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 300 });
  }
}

type Wire = Awaited<ReturnType<typeof openWire>>;

/** A gateway that sends what it is given, line ends or not. */
async function openWire() {
  const clients = new Set<Socket>();
  const server = createServer((client) => {
    clients.add(client);
    // A socket that emits an error without a listener would end the whole benchmark. The close
    // that follows takes the client out of the set.
    client.on('error', () => {});
    client.on('close', () => clients.delete(client));
    // Reads and discards whatever the app sends; unread data would keep the socket from noticing
    // the other side's end.
    client.resume();
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  // Cuts every connection but leaves the server listening, so the app can connect again.
  const pull = () => {
    for (const client of clients) client.destroy();
  };
  return {
    port: (server.address() as AddressInfo).port,
    pull,
    /** Settles when more can be sent. */
    async send(text: string): Promise<void> {
      // With no client connected the text is dropped and the call settles at once.
      for (const client of clients) {
        if (client.write(text, 'latin1')) continue;
        // A false from `write` means that the buffer is full. A client that is cut off never
        // drains, so its close has to end the wait, too. The abort then removes the listener that
        // lost; otherwise one more would stay on the socket after each full buffer.
        const either = new AbortController();
        const { signal } = either;
        await Promise.race([once(client, 'drain', { signal }), once(client, 'close', { signal })]);
        either.abort();
      }
    },
    close() {
      // `server.close` only refuses new connections; those still open would keep the server alive.
      pull();
      server.close();
    },
  };
}

const asText = (lines: readonly string[]): string => lines.map((line) => `${line}\r\n`).join('');

/** She goes east, first over a chart at rest, then over one that stays with her. */
async function moveBoat(app: DesktopApp, wire: Wire): Promise<Figure[]> {
  let metresEast = 0;
  // Reads `metresEast` at each call, so whoever moves the boat has to do so before asking for
  // sentences.
  const heard = () => {
    const motion = { at: [metresEast, 0] as const, courseTrue: 90, knots: KNOTS };
    return positionSentences(motion, new Date());
  };
  const mark = `document.querySelector('[data-testid="chart.ownShip"] [data-part="mark"]')`;
  // The mark must exist before it can be observed, so a fix goes out each second until the chart
  // shows it.
  while (!(await app.run(`${mark}?.getAttribute('visibility') === 'visible'`))) {
    await wire.send(asText(heard()));
    await sleep(1000);
  }
  // Installed once for both measurements; `drawn` goes on collecting from the first into the
  // second.
  await app.run(`void (${watchMark})(${mark})`);
  const measure = async (name: string): Promise<Figure[]> => {
    await app.run(`(${stillness})()`);
    const sent: { line: string; at: number }[] = [];
    const start = performance.now();
    while (sent.length < FIXES) {
      // Each fix is due at a time counted from the start, so delays don't add up: the fix at index
      // 10 is due after 1000 ms, however late the ninth was. A time already past gives the
      // shortest sleep.
      await sleep(start + sent.length * FIX_EVERY_MS - performance.now());
      metresEast += METRES_A_FIX;
      const lines = heard();
      // The first sentence of a fix is the key under which the page notes its time. The clock is
      // read before the write, so sending counts as well. Both sides use `Date.now()`, because
      // `performance.now()` starts from a different zero in each process.
      sent.push({ line: lines[0]!, at: Date.now() });
      await wire.send(asText(lines));
    }
    // Gives the last sentences time to be drawn before the notes are read.
    await sleep(1000);
    const drawn = (await app.run('drawn')) as Record<string, number>;
    const times = sent.map(({ line, at }) => drawn[line]! - at);
    return [
      { name, value: median(times), unit: 'ms' },
      { name: `${name}, at worst`, value: Math.max(...times), unit: 'ms' },
    ];
  };
  // Has to be measured before the press below, which makes the chart follow the boat.
  const atRest = await measure('Boat moves after its sentence');
  const locate = `document.querySelector('[data-testid="chart.locate"]')`;
  await app.run(`void ${locate}.click()`);
  await until(app, `${locate}.dataset.face === 'on'`);
  return [...atRest, ...(await measure('Boat moves, followed by the chart'))];
}

/** Runs in the page: waits until a second of frames has come in time. */
const stillness = `async () => {
  for (let inTime = 0; inTime < 30; ) {
    const start = performance.now();
    await new Promise(requestAnimationFrame);
    inTime = performance.now() - start < 35 ? inTime + 1 : 0;
  }
}`;

/** Runs in the page: notes for each sentence when the boat was shown where it says. */
const watchMark = `(mark) => {
  globalThis.drawn = {};
  const heard = [];
  zuruDevivor.nmea.subscribe(({ lines = [] }) => heard.push(...lines));
  new MutationObserver(() => {
    const lines = heard.splice(0);
    // The browser shows a frame when the task that drew it has ended.
    requestAnimationFrame(() => setTimeout(() => {
      for (const line of lines) drawn[line] = Date.now();
    }));
  }).observe(mark, { attributes: true });
}`;

async function troubleWindow(app: DesktopApp, wire: Wire): Promise<Figure[]> {
  const garbled = garbledLines(1);
  const busy = Array.from({ length: 10 }, (_, second) =>
    SCENARIOS.moored.heard(second, new Date()),
  );
  // The first hundred busy sentences, twice over. One batch of 200 every 20 ms makes 10,000 a
  // second.
  const flood = asText(Array.from({ length: 200 }, (_, index) => busy.flat()[index % 100]!));
  const endless = 'x'.repeat(1024 * 1024);
  let second = 0;
  /** What the feed does, and how often. */
  const troubles: Record<string, [everyMs: number, act: () => Promise<void> | void]> = {
    'a calm feed': [1000, () => wire.send(asText(SCENARIOS.traffic.heard(second++, new Date())))],
    'a pulled cable': [1500, wire.pull],
    'garbled lines': [10, () => wire.send(asText([garbled.next().value, garbled.next().value]))],
    '10,000 sentences a second': [20, () => wire.send(flood)],
    'a line without end': [1, () => wire.send(endless)],
  };
  await app.choose('Instruments…');
  await until(app, `document.getElementById('banner-headline')?.textContent.length > 0`, 1);
  // The presses go on through all the troubles; the 1 picks the Instruments window rather than the
  // chart.
  await app.run(pressOften, 1);
  const figures: Figure[] = [];
  let before = 0;
  for (const [name, [everyMs, act]] of Object.entries(troubles)) {
    const start = performance.now();
    // Acts on a fixed schedule until the time is up. A cable pulled every 1500 ms is pulled at 0,
    // 1500 and 3000 ms, and the loop ends at 4500. When an act takes longer than its interval, the
    // next follows almost at once.
    for (let count = 1; performance.now() - start < TROUBLE_MS; count++) {
      await act();
      await sleep(start + count * everyMs - performance.now());
    }
    // Takes the answers out of the page's list as it reads them, so the next trouble starts with
    // an empty one.
    const answers = (await app.run('answers.splice(0)', 1)) as number[];
    figures.push({ name: `Window answers, ${name}`, value: median(answers), unit: 'ms' });
    figures.push({
      name: `Window answers, ${name}, at worst`,
      unit: 'ms',
      value: Math.max(...answers),
    });
    // Set only after the first trouble, the calm feed, so what the app takes up while starting
    // doesn't count as growth.
    before ||= coreBytes(app);
  }
  const grown = (coreBytes(app) - before) / 1e6;
  return [...figures, { name: 'Core process grown in trouble', value: grown, unit: 'MB' }];
}

/**
 * `ps` gives resident memory in units of 1024 bytes, and the `=` leaves out its heading. Only the
 * app's main process is counted, not its children.
 */
const coreBytes = (app: DesktopApp): number =>
  1024 * Number(execFileSync('ps', ['-o', 'rss=', '-p', String(app.process.pid)]));

/** Runs in the window: presses PAUSE or RESUME ten times a second, and notes when that was shown. */
const pressOften = `void (() => {
  globalThis.answers = [];
  let due = performance.now();
  const press = () => {
    const pressed = due;
    document.getElementById('pause').click();
    requestAnimationFrame(() => setTimeout(() => answers.push(performance.now() - pressed)));
    due = Math.max(due + 100, performance.now());
    setTimeout(press, due - performance.now());
  };
  press();
})()`;
