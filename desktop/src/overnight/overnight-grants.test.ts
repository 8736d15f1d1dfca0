/*
 * Drives the grant agent with pages that merely record what is pushed to them, then checks how
 * answers are read and which addresses are taken. The agent compares pages by identity, so two
 * page objects are enough to show that a reply counts only from the one that was asked. Time is
 * faked around each test, so the minute of waiting passes at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readGrantAnswer } from '../../../src/desktop-bridge/overnight-grants.ts';
import { Emitter } from '../../shell/events.ts';
import type { PageEvents, Sender, ShellPage } from '../../shell/shell.ts';
import { newJob } from './overnight-gate.ts';
import { GrantAgent, overnightAcceptsUrl } from './overnight-grants.ts';

const job = newJob({ userId: 'ann', bundle: 'bay', format: 'pmtiles' }, 0);

class TrialPage extends Emitter<PageEvents> {
  /**
   * Stays false even when a test emits `destroyed`, so a `no-app` after that comes from the agent
   * letting go of the page, not from this flag.
   */
  destroyed = false;
  readonly requests: { requestId: number; job: unknown }[] = [];
  push = (_: string, request: { requestId: number; job: unknown }) => this.requests.push(request);
  /**
   * Points back to the instance itself, because `attach` and `reply` take the page out of the
   * sender and compare it.
   */
  readonly sender = { page: this as unknown as ShellPage } as Sender;
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

it('asks the page of the same account, and believes no other', async () => {
  const onAttached = vi.fn();
  const agent = new GrantAgent(onAttached);
  const [chart, other] = [new TrialPage(), new TrialPage()];
  expect(await agent.askForGrant(job)).toEqual({ kind: 'no-app' });
  agent.attach(chart.sender, 'ben');
  expect(await agent.askForGrant(job)).toEqual({ kind: 'no-app' });
  agent.attach(chart.sender, 'ann');
  // Not awaited yet: the request is pushed while the promise is being made, so it can be inspected
  // before anybody replies.
  const answer = agent.askForGrant(job);
  expect(chart.requests).toEqual([
    { requestId: 1, job: { id: 'ann::bay', userId: 'ann', bundle: 'bay', format: 'pmtiles' } },
  ]);
  // Carries the right number from the wrong page. Were it accepted, the awaited answer below would
  // be `refused`.
  agent.reply(other.sender, { requestId: 1, answer: { kind: 'refused', note: 'forged' } });
  agent.reply(chart.sender, { requestId: 1, answer: { kind: 'unreachable' } });
  expect(await answer).toEqual({ kind: 'unreachable' });
});

it('waits a minute, and not for a page that has gone', async () => {
  const onAttached = vi.fn();
  const agent = new GrantAgent(onAttached);
  const [first, second] = [new TrialPage(), new TrialPage()];
  agent.attach(first.sender, 'ann');
  const late = agent.askForGrant(job);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await late).toEqual({ kind: 'no-app' });
  agent.attach(second.sender, 'ann');
  // The second page has taken the place by now, so this must not detach it; `onAttached` gets no
  // `false` here.
  first.emit('destroyed', undefined);
  const both = Promise.all([agent.askForGrant(job), agent.askForGrant(job)]);
  // Fake time stands still here, so both promises can settle only because the detach answers every
  // open waiter.
  second.emit('destroyed', undefined);
  expect(await both).toEqual([{ kind: 'no-app' }, { kind: 'no-app' }]);
  expect(onAttached.mock.calls).toEqual([[true], [true], [false]]);
});

it('takes no answer that it can not read', () => {
  const grant = { buildId: 'b', path: 'p', bytes: 5, sha256: null, resumeFrom: 0 };
  const granted = (change: object) => ({
    kind: 'granted',
    url: 'u',
    grant: { ...grant, ...change },
  });
  // Only the first can be read. Half a byte, a negative start, a numeric hash, a refusal without a
  // note and a bare string make the five `no-app`.
  const kinds = [
    ...[granted({}), granted({ bytes: 1.5 }), granted({ resumeFrom: -1 }), granted({ sha256: 5 })],
    ...[{ kind: 'refused' }, 'granted'],
  ].map((answer) => readGrantAnswer(answer).kind);
  expect(kinds).toEqual(['granted', ...Array(5).fill('no-app')]);
  const long = readGrantAnswer({ kind: 'refused', note: 'x'.repeat(500) });
  expect(long).toEqual({ kind: 'refused', note: 'x'.repeat(400) });
});

it('fetches from the maker only, and from the place of a test when run from the sources', () => {
  vi.stubEnv('ZAVO_OVERNIGHT_TEST_ORIGIN', 'http://localhost:4182');
  const urls = [
    ...['https://a.packs.example/x', 'https://packs.example/x', 'http://a.packs.example/x'],
    ...[
      'https://a.packs.example.evil.example/x',
      'http://localhost:4182/x',
      'http://localhost:41820/',
    ],
  ];
  const taken = (packaged: boolean) =>
    urls.map(overnightAcceptsUrl('https://*.packs.example', { packaged }));
  // The wildcard needs a label before the domain, so the bare host fails, as do plain http and a
  // host that merely contains the name.
  expect(taken(true)).toEqual([true, false, false, false, false, false]);
  // Port 41820 begins with the same text as 4182; the slash added to the origin keeps it out.
  expect(taken(false)).toEqual([true, false, false, false, true, false]);
  vi.unstubAllEnvs();
});
