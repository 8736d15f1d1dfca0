import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ok } from '../../../src/desktop-bridge/bridge-result.ts';
import type { OvernightGrantAnswer } from '../../../src/desktop-bridge/overnight-grants.ts';
import {
  isPackPathFor,
  type OvernightDeps,
  OvernightQueue,
  type OvernightQueueFile,
} from './overnight.ts';

const MIB = 1_048_576;
const order = (bundle: string) => ({ userId: 'u', bundle, format: 'pmtiles' }) as const;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 21, 0) });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Lets everything happen that needs no time, and what is due after so many seconds. */
const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

/** A queue on a machine, a page and a service that the test steers. */
async function setUp({
  partBytes = 0,
  packBytes = 100,
  saved,
}: {
  partBytes?: number;
  packBytes?: number;
  saved?: object;
} = {}) {
  const machine = { onBattery: false, online: true, metered: false };
  const page = {
    userId: 'u',
    asked: [] as string[],
    answer: null as OvernightGrantAnswer | null,
  };
  const parts = new Map([['packs/bay/b1.pmtiles', partBytes]]);
  const partOf = (path: string) => parts.get(path) ?? 0;
  const state = { writing: '', awake: 0, saved: saved as unknown };
  /** The answers that are being sent now, the latest last. */
  const sending: { from: number; send(bytes: number): Promise<void>; end(): Promise<void> }[] = [];
  const statuses: number[] = [];
  const deps: OvernightDeps = {
    files: {
      openWrite: async (path, append) => {
        if (!append) parts.delete(path);
        state.writing = path;
        return ok({ id: 1, startedAt: partOf(path) });
      },
      writeChunk: async (_, bytes) => {
        parts.set(state.writing, partOf(state.writing) + bytes.length);
        return ok(null);
      },
      keepWrite: async () => ok(null),
      abortWrite: async () => ok(null),
      closeWrite: async () => ok(null),
      partialSize: async (path) => ok(partOf(path)),
      truncatePartial: async (path, count) => {
        parts.set(path, Math.min(partOf(path), count));
        return ok(partOf(path));
      },
    },
    fetch: async (_, init) => {
      const from = Number(/\d+/.exec(new Headers(init?.headers).get('range') ?? '')?.[0] ?? 0);
      const status = statuses.shift();
      if (status) return new Response(null, { status });
      let stream: ReadableStreamDefaultController<Uint8Array>;
      const body = new ReadableStream<Uint8Array>({
        start(made) {
          stream = made;
        },
      });
      init?.signal?.addEventListener('abort', () => stream.error(init.signal?.reason));
      sending.push({
        from,
        async send(bytes) {
          stream.enqueue(new Uint8Array(bytes));
          await seconds(0);
        },
        async end() {
          stream.close();
          await seconds(0);
        },
      });
      return new Response(body, {
        status: from > 0 ? 206 : 200,
        headers: { 'content-range': `bytes ${from}-` },
      });
    },
    power: { isOnBattery: async () => machine.onBattery },
    network: {
      isOnline: () => machine.online,
      cost: async () => ({ metered: machine.metered, constrained: null, basis: 'reported' }),
    },
    keepAwake() {
      state.awake += 1;
      return () => {
        state.awake -= 1;
      };
    },
    store: {
      load: async () => state.saved,
      save: async (next: OvernightQueueFile) => {
        state.saved = JSON.parse(JSON.stringify(next));
      },
    },
    grant: async ({ bundle, userId }) => {
      if (userId !== page.userId) return { kind: 'no-app' };
      page.asked.push(bundle);
      const path = `packs/${bundle}/b1.pmtiles`;
      const grant = {
        buildId: 'b1',
        path,
        bytes: packBytes,
        sha256: 'a',
        resumeFrom: partOf(path),
      };
      const url = `https://p/${bundle}/${page.asked.length}`;
      return page.answer ?? { kind: 'granted', url, grant };
    },
    acceptsUrl: (url) => url.startsWith('https://p/'),
    notify: () => {},
    stallMs: 24 * 3_600_000,
    now: Date.now,
  };
  const queue = new OvernightQueue(deps);
  await queue.start();
  const shown = () =>
    queue.snapshot().jobs.map(({ bundle, phase, note }) => [bundle, phase, note].filter(Boolean));
  return { queue, machine, page, state, sending, statuses, shown };
}

it('downloads one region after another, and hands each over to be checked', async () => {
  const { queue, sending, state, shown } = await setUp();
  expect(queue.snapshot()).toMatchObject({ hold: null, jobs: [] });
  await queue.enqueue(order('bay'));
  expect(shown()).toEqual([['bay', 'waiting-app']]);
  await queue.setAppAttached(true);
  await queue.enqueue(order('cape'));
  await seconds(0);
  expect([shown(), state.awake]).toEqual([
    [
      ['bay', 'downloading'],
      ['cape', 'queued'],
    ],
    1,
  ]);
  await sending[0]!.send(100);
  await sending[0]!.end();
  expect([shown()[0], state.awake]).toEqual([['bay', 'checking'], 1]);
  expect(queue.keepPaths()).toEqual(['packs/bay/b1.pmtiles', 'packs/cape/b1.pmtiles']);
  await queue.settle('u::bay', true, null);
  await queue.enqueue(order('bay'));
  expect(shown()).toEqual([
    ['bay', 'queued'],
    ['cape', 'downloading'],
  ]);
});

it('lets others go before somebody who has left the device, and serves him when he is back', async () => {
  const { queue, page, sending, shown } = await setUp();
  await queue.setAppAttached(true);
  await queue.enqueue({ ...order('bay'), userId: 'earlier' });
  await queue.enqueue(order('cape'));
  expect(shown()).toEqual([
    ['bay', 'waiting-app'],
    ['cape', 'downloading'],
  ]);
  await sending[0]!.send(100);
  await sending[0]!.end();
  page.userId = 'earlier';
  await queue.setAppAttached(true);
  expect(shown()[0]).toEqual(['bay', 'downloading']);
});

describe('a download under way', () => {
  async function downloading(options = {}) {
    const trial = await setUp(options);
    await trial.queue.setAppAttached(true);
    await trial.queue.enqueue(order('bay'));
    await seconds(0);
    await trial.sending[0]?.send(40);
    return trial;
  }

  it('stops when the machine is unplugged, says why, and goes on when it is back', async () => {
    const { queue, machine, sending, page, state, shown } = await downloading();
    machine.onBattery = true;
    await queue.refresh();
    await seconds(0);
    const note = 'Paused when the power was disconnected.';
    expect([shown(), state.awake]).toEqual([[['bay', 'waiting-power', note]], 0]);
    machine.onBattery = false;
    await queue.setAppAttached(false);
    await queue.refresh();
    await seconds(0);
    // The address is still good, so nobody needs to be asked.
    expect([shown(), sending[1]?.from, page.asked]).toEqual([
      [['bay', 'downloading']],
      40,
      ['bay'],
    ]);
  });

  it('keeps to its hours', async () => {
    const { queue, sending, shown } = await downloading();
    await queue.setWindow({ startMinute: 1320, endMinute: 360 });
    await seconds(0);
    const note = 'Paused at the end of the download hours.';
    expect(shown()).toEqual([['bay', 'waiting-window', note]]);
    await seconds(59 * 60);
    expect(sending).toHaveLength(1);
    await seconds(75);
    expect([shown(), sending.length]).toEqual([[['bay', 'downloading']], 2]);
    await seconds(7 * 3_600 + 59 * 60);
    expect(shown()[0]?.[1]).toBe('downloading');
    await seconds(75);
    expect(shown()[0]?.[1]).toBe('waiting-window');
  });

  it('gets a new address at once when its own has run out, and then waits longer each time', async () => {
    const { queue, sending, statuses, page, shown } = await downloading();
    statuses.push(403, 403);
    await queue.pause('u::bay');
    await seconds(0);
    expect(shown()).toEqual([['bay', 'paused']]);
    await queue.resume('u::bay');
    await seconds(1);
    expect(page.asked).toEqual(['bay', 'bay']);
    expect(sending).toHaveLength(1);
    await seconds(58);
    expect(page.asked).toHaveLength(2);
    await seconds(2);
    expect([page.asked.length, sending[1]?.from]).toEqual([3, 40]);
  });

  it('waits longer and longer for a service that nobody reaches', async () => {
    const { queue, page, shown } = await setUp();
    page.answer = { kind: 'unreachable' };
    await queue.setAppAttached(true);
    await queue.enqueue(order('bay'));
    const note = 'Could not reach ZAVO to start the download; trying again shortly.';
    expect(shown()).toEqual([['bay', 'queued', note]]);
    for (const [after, count] of [
      [29, 1],
      [2, 2],
      [60, 3],
      [120, 4],
      [240, 5],
    ] as const) {
      await seconds(after);
      expect(page.asked).toHaveLength(count);
    }
  });

  it('neither waits nor forgets how far it is when the clock is set back by hours', async () => {
    const { queue, page, sending, state } = await setUp();
    page.answer = { kind: 'unreachable' };
    await queue.setAppAttached(true);
    await queue.enqueue(order('bay'));
    const setBack = () => vi.setSystemTime(Date.now() - 7_200_000);
    setBack();
    page.answer = null;
    await seconds(31);
    await sending[0]?.send(40);
    setBack();
    await sending[0]?.send(10);
    expect((state.saved as OvernightQueueFile).jobs[0]?.bytesOnDisk).toBe(50);
  });

  it('survives the end of the application, save for what may be torn', async () => {
    const { queue, state, sending } = await downloading();
    queue.dispose();
    await sending[0]?.send(1).catch(() => undefined);
    const [job] = (state.saved as OvernightQueueFile).jobs;
    expect(job?.phase).toBe('downloading');

    const jobs = [{ ...job, bytesOnDisk: 48 * MIB, expectedBytes: 500 * MIB }];
    const next = await setUp({
      partBytes: 50 * MIB,
      packBytes: 500 * MIB,
      saved: { jobs },
    });
    expect(next.shown()).toEqual([['bay', 'waiting-app', 'Paused when the app closed.']]);
    await next.queue.setAppAttached(true);
    await seconds(0);
    expect(next.sending[0]?.from).toBe(47 * MIB);
  });

  it('ends with its job', async () => {
    const { queue, sending, state } = await downloading();
    await queue.cancel('u::bay');
    expect([queue.snapshot().jobs, queue.keepPaths(), state.awake]).toEqual([[], [], 0]);
    await queue.enqueue(order('cape'));
    await seconds(0);
    await queue.suspend();
    expect([queue.snapshot().jobs[0]?.phase, sending.length]).toEqual(['downloading', 2]);
    await seconds(0);
    expect(queue.snapshot().jobs[0]?.note).toBe('Paused when the computer went to sleep.');
    await queue.wakeUp();
    await seconds(0);
    expect(sending).toHaveLength(3);
  });
});

it.each<[string, OvernightGrantAnswer, string]>([
  ['refuses', { kind: 'refused', note: 'Too large.' }, 'Too large.'],
  [
    'leads elsewhere',
    {
      kind: 'granted',
      url: 'http://evil.example/',
      grant: { buildId: 'b', path: 'packs/bay/b.pmtiles', bytes: 1, sha256: null, resumeFrom: 0 },
    },
    'The download link was not one this app accepts.',
  ],
])('fails a job when the page %s', async (_, answer, note) => {
  const { queue, page, shown } = await setUp();
  page.answer = answer;
  await queue.setAppAttached(true);
  await queue.enqueue(order('bay'));
  expect(shown()).toEqual([['bay', 'failed', note]]);
});

it.each([
  ['packs/bay/b1.pmtiles', true],
  ['packs/cape/b1.pmtiles', false],
  ['packs/bay/../bay/b1.pmtiles', false],
  ['packs/bay/..pmtiles', false],
  ['packs/bay/b1.exe', false],
])('takes %s for a pack of the bay: %s', (path, isOne) => {
  expect(isPackPathFor('bay', path)).toBe(isOne);
});
