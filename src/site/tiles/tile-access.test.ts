import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChartSourceChoice } from './packs/chart-source.ts';
import { packTileUrl } from './packs/pack-protocol.ts';
import { newPackRecord } from './packs/pack-record.ts';
import { isCutOff, tileRecoveryPlan } from './reconnect-policy.ts';
import { ChartAccess } from './tile-access.ts';
import { TileAccessError } from './tile-access-error.ts';
import type { TileScope } from './tile-scope.ts';
import type { MintedTileToken } from './tile-token-broker.ts';

const SCOPE = { userId: 'u', region: 'NOAA_ENC' };
const TAGS = { NOAA_ENC: 'a1', ZAVO_LAND: 'b2' };
const PACK = newPackRecord(
  {
    region: 'nw',
    source: 'NOAA_ENC',
    buildId: 'b0',
    buildTag: 'a0',
    format: 'pmtiles',
    expectedBytes: 1,
    expectedSha256: null,
  },
  0,
);
const WORLD = { tiles: 'zavobase://…', attribution: 'c', buildTag: 'w' };
const pack = (reason: 'chosen' | 'no-network'): ChartSourceChoice => ({
  kind: 'pack',
  reason,
  pack: PACK,
  packs: [PACK],
});

const down = () => new TileAccessError('network_error', 'Failed to fetch');
const refusal = () => new TileAccessError('missing_auth', 'Not signed in.', 401);

/** What the broker does with each request: a token of so many seconds, or a failure, after a while. */
interface Broker {
  lifeSeconds: number;
  failure: TileAccessError | null;
  afterMs: number;
}

interface Aboard {
  /** Null while the packs can't be looked at. */
  choice?: ChartSourceChoice | null;
  world?: typeof WORLD;
  stored?: typeof TAGS;
}

function setUp(aboard: Aboard = {}) {
  const broker: Broker = { lifeSeconds: 900, failure: null, afterMs: 0 };
  const mint = vi.fn(async ({ region }: TileScope): Promise<MintedTileToken> => {
    const { failure, lifeSeconds, afterMs } = broker;
    if (afterMs > 0) await new Promise((resolve) => setTimeout(resolve, afterMs));
    if (failure) throw failure;
    const expiresAt = Math.floor(Date.now() / 1000) + lifeSeconds;
    const token = `t${mint.mock.calls.length}`;
    return { token, expiresAt, buildTag: 'a1', buildTags: TAGS, region };
  });
  const wakers: (() => void)[] = [];
  const showers: (() => void)[] = [];
  const sessions: (() => void)[] = [];
  const packWatchers: (() => void)[] = [];
  const access = new ChartAccess({
    mint,
    chooseSource: async () =>
      aboard.choice === undefined ? { kind: 'network', reason: 'no-pack' } : aboard.choice,
    openWorldBasemap: async () => aboard.world ?? null,
    readStoredBuilds: async () => aboard.stored ?? null,
    packTileUrl,
    unmountPacks: () => {},
    onPacksChange: (listener) => packWatchers.push(listener),
    onPageVisible: (listener) => showers.push(listener),
    onNetworkChange: (listener) => wakers.push(listener),
    onSession: (listener) => sessions.push(listener),
  });
  const all = (listeners: (() => void)[]) => () => {
    for (const listener of listeners) listener();
  };
  const state = () => access.reconnects.states.read(SCOPE);
  return {
    access,
    broker,
    mint,
    state,
    goOnline: all(wakers),
    showPage: all(showers),
    renew: all(sessions),
    changePacks: all(packWatchers),
  };
}

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000);

/** The outcome of a promise once the clock has run so far. */
async function after<T>(count: number, work: Promise<T>): Promise<T | { failure: unknown }> {
  const settled = work.catch((failure: unknown) => ({ failure }));
  await seconds(count);
  return Promise.race([settled, Promise.reject(new Error('still under way'))]);
}

let warnings: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000_000 });
  warnings = [];
  vi.spyOn(console, 'warn').mockImplementation((text) => warnings.push(text));
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('the tokens of a page', () => {
  it('are minted once for callers that ask together, and while a minute is left', async () => {
    const { access, broker, mint } = setUp();
    broker.lifeSeconds = 61;
    const both = Promise.all([access.tokens.get(SCOPE), access.tokens.get(SCOPE)]);
    await seconds(0);
    const [first, second] = await both;
    expect(second).toBe(first);
    expect(await access.tokens.get(SCOPE)).toBe(first);
    expect(mint).toHaveBeenCalledTimes(1);
    vi.setSystemTime(Date.now() + 1000);
    const next = access.tokens.get(SCOPE);
    await seconds(0);
    expect(await next).not.toBe(first);
  });

  it('sign requests until five seconds before their end', async () => {
    const { access, broker } = setUp();
    broker.lifeSeconds = 10;
    await after(0, access.tokens.get(SCOPE));
    await seconds(4);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t1');
    await seconds(1);
    expect(access.tokens.peek(SCOPE)).toBeNull();
  });

  it('are refreshed a minute before their end, or when a sleeping page is shown again', async () => {
    const { access, mint, state, showPage } = setUp();
    await after(0, access.tokens.get(SCOPE));
    await seconds(839);
    expect(mint).toHaveBeenCalledTimes(1);
    await seconds(1);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t2');
    expect(state()).toBeNull();
    vi.setSystemTime(Date.now() + 3_600_000);
    showPage();
    showPage();
    await seconds(0);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t3');
    // Tiles that failed meanwhile are worth asking for again.
    await seconds(0);
    expect(state()).toEqual({ drew: 'live', phase: 'back' });
  });

  it('sign by a clock that is ahead, too, and by one that is set right meanwhile', async () => {
    const { access, broker, mint } = setUp();
    broker.lifeSeconds = -3_600;
    await after(0, access.tokens.get(SCOPE));
    expect(access.tokens.peek(SCOPE)?.token).toBe('t1');
    broker.lifeSeconds = 3 * 86_400;
    await seconds(240);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t2');
    vi.setSystemTime(Date.now() + 3 * 86_400_000);
    await seconds(60);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t3');
    expect(mint).toHaveBeenCalledTimes(3);
  });

  it('are minted anew after the clock has been set back', async () => {
    const { access, broker } = setUp();
    broker.lifeSeconds = 300;
    await after(0, access.tokens.get(SCOPE));
    vi.setSystemTime(Date.now() - 3_600_000);
    await seconds(301);
    access.provider(SCOPE).noteRefusal();
    await seconds(0);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t2');
  });

  it('are minted anew when the tile service takes them for expired, but not without end', async () => {
    const { access, broker, mint, state } = setUp();
    const provider = access.provider(SCOPE);
    // This clock is two hours slow, so a token of five minutes seems to live much longer.
    broker.lifeSeconds = 7_500;
    await after(0, access.tokens.get(SCOPE));
    await seconds(400);
    for (let tile = 0; tile < 192; tile += 1) provider.noteRefusal();
    expect(provider.canSign()).toBe(false);
    await seconds(0);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t2');
    // The screen asks for the failed tiles again.
    expect(state()).toEqual({ drew: 'live', phase: 'back' });
    provider.noteRefusal();
    await seconds(0);
    expect(mint).toHaveBeenCalledTimes(2);
    // From now on a token counts as old before it is.
    await seconds(240);
    expect(access.tokens.peek(SCOPE)?.token).toBe('t3');

    const before = mint.mock.calls.length;
    for (let second = 0; second < 600; second += 1) {
      provider.noteRefusal();
      await seconds(1);
    }
    expect(mint.mock.calls.length - before).toBeLessThanOrEqual(10);
  });

  it('that the broker refuses to refresh twice are given up', async () => {
    const { access, broker, mint, state } = setUp();
    await after(0, access.tokens.get(SCOPE));
    broker.failure = refusal();
    await seconds(840);
    expect(warnings).toEqual([
      '[chart-token] the broker refused a token refresh (missing_auth 401)',
    ]);
    expect(state()).toBeNull();
    await seconds(40);
    expect(warnings[1]).toMatch(/\(missing_auth 401\) again$/);
    expect(access.tokens.peek(SCOPE)).toBeNull();
    expect(state()).toEqual({ drew: 'live', phase: 'refused' });
    await seconds(3600);
    expect(mint).toHaveBeenCalledTimes(3);
  });

  it('do not survive a sign-out, not even those under way', async () => {
    const { access, broker, mint, state } = setUp();
    await after(0, access.tokens.get(SCOPE));
    broker.afterMs = 5_000;
    await seconds(841);
    const asking = access.provider({ ...SCOPE, region: 'CHS_ENC' }).mint();
    const refused = expect(asking).rejects.toMatchObject({ code: 'missing_auth' });
    await seconds(1);
    access.clear();
    await seconds(3600);
    await refused;
    expect(access.tokens.peek(SCOPE)).toBeNull();
    expect(access.tokens.peek({ ...SCOPE, region: 'CHS_ENC' })).toBeNull();
    expect(state()).toBeNull();
    expect(mint).toHaveBeenCalledTimes(3);
    expect(warnings).toEqual([]);
  });
});

describe('a chart whose broker goes away', () => {
  it('is drawn on with the old token, and told when the broker is back', async () => {
    const { access, broker, state, goOnline } = setUp();
    const told = vi.fn();
    access.reconnects.states.subscribe(told);
    await after(0, access.tokens.get(SCOPE));
    broker.failure = down();
    await seconds(840);
    expect(warnings).toEqual([
      '[chart-token] could not refresh the chart token (network_error) — asking again',
    ]);
    const waiting = state();
    expect(waiting).toEqual({ drew: 'live', phase: 'waiting' });
    await seconds(54);
    expect(state()).toBe(waiting);
    await seconds(1);
    expect(state()).toEqual({ drew: 'live', phase: 'waiting', starved: true });
    expect(told).toHaveBeenCalledTimes(2);

    access.reconnects.settle(SCOPE);
    expect(state()).not.toBeNull();
    broker.failure = null;
    await seconds(6);
    goOnline();
    await seconds(0);
    expect(state()).toEqual({ drew: 'live', phase: 'back' });
    access.reconnects.settle(SCOPE);
    expect(state()).toBeNull();
  });

  it('asks again after growing waits, and soon when the network changes', async () => {
    const { access, broker, mint, state, goOnline } = setUp();
    broker.failure = down();
    expect(await after(0, access.provider(SCOPE).mint())).toEqual({ failure: broker.failure });
    expect(state()).toEqual({ drew: 'nothing', phase: 'waiting' });
    const callsAfter = async (count: number) => {
      await seconds(count);
      return mint.mock.calls.length;
    };
    expect(await callsAfter(0.1)).toBe(2);
    goOnline();
    expect(await callsAfter(1.8)).toBe(2);
    expect(await callsAfter(0.2)).toBe(3);
    expect(await callsAfter(5)).toBe(4);
    expect(await callsAfter(15)).toBe(5);
    expect(await callsAfter(29)).toBe(5);
    goOnline();
    expect(await callsAfter(0)).toBe(6);
    expect(await callsAfter(2)).toBe(7);
    // A sign that comes right after a try is not lost until the next one, half a minute later.
    await callsAfter(5 + 15 + 30);
    const calls = await callsAfter(1);
    goOnline();
    expect(await callsAfter(3.9)).toBe(calls);
    expect(await callsAfter(0.1)).toBe(calls + 1);
  });

  it('asks at once when the account server has answered', async () => {
    const { access, broker, state, renew } = setUp();
    broker.failure = down();
    await after(0, access.provider(SCOPE).mint());
    await seconds(53);
    broker.failure = null;
    renew();
    await seconds(0);
    expect(state()).toEqual({ drew: 'nothing', phase: 'back' });
  });

  it.each<{ aboard: Aboard; drew: string; buildTags?: object; baseBundle?: object }>([
    { aboard: { choice: pack('no-network'), stored: TAGS }, drew: 'pack' },
    { aboard: { stored: TAGS }, drew: 'stored', buildTags: TAGS },
    { aboard: { world: WORLD }, drew: 'world', baseBundle: { tiles: WORLD.tiles } },
  ])('is drawn from the device: $drew', async ({ aboard, drew, buildTags = {}, baseBundle }) => {
    const { access, broker, state } = setUp(aboard);
    broker.failure = down();
    const drawn = await after(0, access.provider(SCOPE).mint());
    expect(drawn).toEqual({ buildTag: '', buildTags, baseBundle });
    expect(state()).toEqual({ drew, phase: 'waiting' });
  });

  it('is cut off, and drawn anew once there is a network, when its last pack is gone', async () => {
    const aboard: Aboard = { choice: pack('no-network') };
    const { access, broker, state, changePacks } = setUp(aboard);
    broker.failure = down();
    await after(0, access.provider(SCOPE).mint());
    aboard.choice = undefined;
    changePacks();
    await seconds(0);
    expect(isCutOff(state())).toBe(true);
    broker.failure = null;
    await seconds(2);
    expect(tileRecoveryPlan(state())).toBe('rebuild');
  });

  it.each<{ without: Aboard; plan: string }>([
    { without: {}, plan: 'retry-card' },
    { without: { world: WORLD }, plan: 'rebuild' },
    { without: { stored: TAGS }, plan: 'rebuild' },
  ])('shows a pack that could not be looked at first: $plan', async ({ without, plan }) => {
    const aboard: Aboard = { ...without, choice: null };
    const { access, broker, state } = setUp(aboard);
    broker.failure = down();
    await after(0, access.provider(SCOPE).mint());
    await seconds(20);
    expect(tileRecoveryPlan(state())).toBe('none');
    aboard.choice = pack('no-network');
    await seconds(10);
    expect(tileRecoveryPlan(state())).toBe(plan);
    await after(0, access.provider(SCOPE).mint());
    expect(state()).toEqual({ drew: 'pack', phase: 'waiting' });
  });

  it('turns to older packs while it is open, and leaves them when the user says so', async () => {
    const aboard: Aboard = { choice: { kind: 'network', reason: 'fresher-online', pack: PACK } };
    const { access, broker, state } = setUp(aboard);
    const provider = access.provider(SCOPE);
    await after(0, provider.mint());
    broker.failure = down();
    aboard.choice = pack('no-network');
    provider.noteCutOff();
    await seconds(1);
    expect(access.sources.read(SCOPE)?.kind).toBe('pack');
    expect(tileRecoveryPlan(state())).toBe('none');
    // A broker that is just being started again.
    broker.failure = new TileAccessError('unexpected_response', 'Try again.', 503);
    await seconds(2);
    broker.failure = null;
    await seconds(5);
    expect(tileRecoveryPlan(state())).toBe('prompt');
    // It was a headland with a signal.
    broker.failure = down();
    provider.noteCutOff();
    await seconds(1);
    expect(tileRecoveryPlan(state())).toBe('none');
  });

  it('does not wait long for a dead line where its tiles are stored', async () => {
    const { access, broker, state } = setUp({ stored: TAGS });
    broker.afterMs = 20_000;
    const minting = access.provider(SCOPE).mint();
    expect(await after(3, minting)).toEqual({ buildTag: '', buildTags: TAGS });
    expect(isCutOff(state())).toBe(true);
    await seconds(17);
    expect(state()).toEqual({ drew: 'stored', phase: 'back' });
  });
});

it('chooses the source anew when a pack is gone, or no longer the newest build', async () => {
  const sameBuild = { ...pack('no-network'), reason: 'same-build' } as ChartSourceChoice;
  const aboard: Aboard = { choice: sameBuild };
  const { access, broker, changePacks } = setUp(aboard);
  const provider = access.provider(SCOPE);
  await after(0, provider.mint());
  const tile = 'https://t.example/v1/tiles/NOAA_ENC/7/36/50.mvt';
  expect(provider.transformRequest(tile)?.url).toBe('zavopack://NOAA_ENC/7/36/50.mvt');
  aboard.choice = undefined;
  changePacks();
  await seconds(0);
  expect(provider.transformRequest(tile)).toMatchObject({ url: tile, headers: {} });

  aboard.choice = sameBuild;
  changePacks();
  await seconds(0);
  aboard.choice = { kind: 'network', reason: 'fresher-online', pack: PACK };
  broker.lifeSeconds = 900;
  await seconds(840);
  expect(access.sources.read(SCOPE)?.reason).toBe('fresher-online');

  access.clear();
  changePacks();
  await seconds(0);
  expect(access.sources.read(SCOPE), 'nobody is signed in').toBeNull();
});

describe('a user who prefers the charts on the device', () => {
  it('sees them after three seconds, and the broker is heard later', async () => {
    const { access, broker, mint, state } = setUp({ choice: pack('chosen'), world: WORLD });
    broker.afterMs = 5_000;
    const provider = access.provider(SCOPE, { preferPack: true });
    const minting = provider.mint();
    await seconds(2.9);
    expect(state()).toBeNull();
    expect(await after(0.1, minting)).toMatchObject({ buildTags: {}, baseBundle: {} });
    expect(access.sources.read(SCOPE)?.kind).toBe('pack');
    expect(state()).toEqual({ drew: 'unheard', phase: 'waiting' });
    await seconds(2);
    expect(state()).toEqual({ drew: 'unheard', phase: 'back' });
    expect(mint).toHaveBeenCalledTimes(1);
  });

  it('learns of a late refusal at the next mint, which then hears the broker out', async () => {
    const { access, broker, state } = setUp({ choice: pack('chosen') });
    Object.assign(broker, { afterMs: 5_000, failure: refusal() });
    const provider = access.provider(SCOPE, { preferPack: true });
    await after(3, provider.mint());
    await seconds(2);
    expect(state()).toEqual({ drew: 'unheard', phase: 'refused' });
    expect(await after(0, provider.mint())).toEqual({ failure: broker.failure });
    expect(state()).toBeNull();
    expect(await after(5, provider.mint())).toEqual({ failure: broker.failure });
  });
});

it('signs tiles, and turns those of a stored pack to the device', async () => {
  const { access } = setUp({ choice: pack('chosen') });
  const provider = access.provider(SCOPE, { preferPack: true });
  const base = 'https://tiles.example/v1';
  const land = `${base}/tiles/ZAVO_LAND/7/36/50.mvt?v=b2`;
  expect(provider.transformRequest(land)).toEqual({ url: land });
  expect([provider.key, provider.canSign(), provider.currentBuildTags()]).toEqual([
    'mirl:u::NOAA_ENC#pack',
    false,
    null,
  ]);
  await after(0, provider.mint());
  const headers = { Authorization: 'Bearer t1' };
  const relief = `${base}/tiles/ZAVO_RELIEF/10/1/2.png`;
  expect(provider.transformRequest(land)).toEqual({ url: land, headers });
  expect(provider.transformRequest(relief)).toEqual({ url: relief, headers });
  expect(provider.transformRequest(`${base}/tiles/NOAA_ENC/7/36/50.mvt?v=a1`)).toEqual({
    url: 'zavopack://NOAA_ENC/7/36/50.mvt',
  });
  expect(provider.transformRequest(`${base}/glyphs/Open Sans Regular/0-255.pbf`)).toBeUndefined();
  expect(provider.currentBuildTags()).toEqual({ ZAVO_LAND: 'b2' });
});
