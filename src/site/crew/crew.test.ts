/*
 * Tests crew links end to end between simulated devices and one trial backend, then the token,
 * wording and markup helpers by themselves. sailor() gives an account its own device and a network
 * line that a test can disturb; connected() takes two of them through inviting, claiming and a
 * first sync. From there the tests answer on one device, sync in a chosen order and compare what
 * both sides see. The backend is shared by the whole run, so accounts and records of earlier tests
 * stay in it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTrial } from '../../../services/backend/trial.ts';
import { type NetClient, type NetRequest, webNet } from '../device/net-client.ts';
import type { SyncSession } from '../sync/sync-session.ts';
import { trialDevice } from '../sync/trial-device.fixture.ts';
import { parseBoldMarkup } from './bold-markup.ts';
import { recordCrewAnswer } from './crew-answers.ts';
import type { CrewInviteRecord } from './crew-records.ts';
import { CrewSyncEngine } from './crew-sync-engine.ts';
import {
  declaredLinkKind,
  groupInviteToken,
  inviteUrl,
  isInviteToken,
  mintInviteToken,
  normaliseInviteToken,
} from './crew-token.ts';
import { readCrewView } from './crew-view.ts';
import { describeLink, inviteStanding } from './crew-words.ts';

let trial: Awaited<ReturnType<typeof startTrial>>;
beforeAll(async () => {
  trial = await startTrial();
});
afterAll(() => trial.end());

/** An account on a device of its own, over a line that `meddle` may cut or answer for the server. */
async function sailor(name: string) {
  // The address is built from the name, so each test uses names that no other test has taken.
  const member = await trial.member(`${name}@example.com`);
  const { access_token: accessToken, user } = (await member.auth.getSession()).data.session!;
  await trial.sql(
    `update auth.users set raw_user_meta_data = jsonb_build_object('full_name', $2::text)
     where id = $1`,
    ...[user.id, name],
  );
  const session: SyncSession = {
    userId: user.id,
    accessToken,
    anonKey: trial.anonKey,
    restUrl: `${trial.url}/rest/v1/`,
  };
  // An object rather than a bare function, so that a test can swap meddle after the engine has
  // been built around the client.
  const line: { meddle: (request: NetRequest) => unknown } = { meddle: () => undefined };
  const net: NetClient = {
    async request(request) {
      const json = await line.meddle(request);
      // Undefined lets the request through to the real backend. An array is served as a 200 answer
      // with those rows, and anything else, such as 'cut', becomes a 500. Awaiting meddle also
      // lets a test do work in the middle of a sync.
      return json === undefined
        ? webNet.request(request)
        : {
            status: Array.isArray(json) ? 200 : 500,
            ok: Array.isArray(json),
            json,
            text: '',
          };
    },
  };
  const device = trialDevice(net);
  const engine = new CrewSyncEngine(device);
  return {
    line,
    engine,
    session,
    userId: user.id,
    sync: (now = Date.now()) => engine.sync(session, now),
    view: () => readCrewView(device, user.id, null),
    async links() {
      const { connections } = await readCrewView(device, user.id, null);
      // An unknown list comes out as an empty one here; a test that cares about the difference has
      // to use view().
      return connections.kind === 'ready' ? connections.value : [];
    },
    answer: (id: string, state: 'accepted' | 'declined' | 'withdrawn', now = Date.now()) =>
      recordCrewAnswer(device, user.id, id, state, now),
  };
}

async function connected(skipperName: string, crewName: string) {
  const [skipper, crew] = [await sailor(skipperName), await sailor(crewName)];
  const minted = await skipper.engine.mintInvite(skipper.session, Date.now(), 'crew');
  if (minted.kind !== 'minted') throw new Error(minted.reason);
  // Grouped and in lower case, as somebody might type it, so claiming has to cope with more than
  // the exact token.
  const typed = groupInviteToken(minted.invite.token).toLowerCase();
  const claimed = await crew.engine.claim(crew.session, typed);
  if (claimed.kind !== 'invitation_created') throw new Error(claimed.kind);
  expect(claimed.skipperLabel).toBe(skipperName);
  // Both devices pull after the claim, because an answer can only be given to a connection the
  // device already holds.
  await crew.sync();
  await skipper.sync();
  return { skipper, crew, id: claimed.connectionId, invite: minted.invite };
}

it('carries a yes given without a line to the skipper, and the end of the link back', async () => {
  const { skipper, crew, id, invite } = await connected('Ann', 'Ben');
  // 14 × 86,400,000 ms is the two weeks that the page promises.
  expect(Date.parse(invite.expiresAt!) - Date.parse(invite.createdAt)).toBe(14 * 86_400_000);
  expect(await skipper.answer(id, 'accepted')).toBe('not-yours');
  expect(await crew.answer('x', 'accepted')).toBe('not-found');

  // Null means the answer was saved; refusals come back as codes.
  expect(await crew.answer(id, 'accepted', 1000)).toBeNull();
  expect(describeLink((await crew.links())[0]!).status).toBe('ACCEPTED HERE — NOT YET RECORDED');
  // The line dies after the server has heard of the consent; an answer to that is lost, too.
  crew.line.meddle = ({ method }) => (method === 'PATCH' ? 'cut' : undefined);
  expect(await crew.sync()).toMatchObject({ ok: false, pushed: 0, reason: 'crew-state-500' });
  crew.line.meddle = () => undefined;
  // The interrupted answer was not counted as pushed, so it goes out a second time. The list of
  // acts at the end shows that the repeat left no second consent.
  expect(await crew.sync()).toMatchObject({ ok: true, pushed: 1, connections: 1 });
  expect(await crew.sync()).toMatchObject({ ok: true, pushed: 0 });
  await skipper.sync();
  for (const [link] of [await crew.links(), await skipper.links()]) {
    expect(describeLink(link!).status).toMatch(/^CREW SINCE .*\d{4}/);
  }

  await skipper.answer(id, 'withdrawn');
  // The skipper syncs first, since the crew can only pull a withdrawal that the server has
  // received.
  await skipper.sync();
  await crew.sync();
  expect((await crew.links())[0]?.state).toBe('withdrawn');
  expect(await crew.answer(id, 'accepted')).toBe('already-ended');
  // The query doesn't filter by account, so it relies on no earlier test having recorded a crew
  // link consent.
  const acts = await trial.sql(
    `select granted, subject_id from consent_event where kind = 'crew_link' order by occurred_at`,
  );
  expect(acts).toEqual([true, false].map((granted) => ({ granted, subject_id: id })));
});

it('keeps answers in the order given, and in sight while the server has not heard them', async () => {
  const { crew, id } = await connected('Cleo', 'Dan');
  await crew.answer(id, 'accepted', 5000);
  // The clock was set back meanwhile.
  await crew.answer(id, 'withdrawn', 4000);
  // Sorted by time, 4000 would go before 5000 and the acceptance would win. Ending as withdrawn
  // shows that the order of giving counts.
  expect(await crew.sync()).toMatchObject({ ok: true, pushed: 2 });
  expect((await crew.links())[0]?.state).toBe('withdrawn');

  const other = await connected('Eve', 'Finn');
  other.crew.line.meddle = async ({ url }) => {
    // Between sending the answers and reading the list.
    if (url.includes('order=connected_at')) await other.crew.answer(other.id, 'accepted');
    return undefined;
  };
  await other.crew.sync();
  // The list just pulled doesn't know of this answer yet and must not overwrite it.
  expect((await other.crew.links())[0]?.state).toBe('accepted');
});

it('never shows an unread list as an empty one, and drops only what is surely gone', async () => {
  const { crew } = await connected('Gil', 'Hal');
  const [link] = await crew.links();
  const newcomer = await sailor('Ida');
  newcomer.line.meddle = () => 'cut';
  expect(await newcomer.sync()).toMatchObject({ ok: false, reason: 'crew-pull-500' });
  expect((await newcomer.view()).connections).toEqual({ kind: 'unknown', reason: 'unreadable' });
  // Only the invitations fail now. The connections were read and found empty, so the two slots
  // must differ.
  newcomer.line.meddle = ({ url }) => (url.includes('crew_invite') ? 'cut' : undefined);
  expect(await newcomer.sync()).toMatchObject({ ok: true, reason: 'crew-invites-500' });
  expect(await newcomer.view()).toMatchObject({
    connections: { kind: 'ready', value: [] },
    invites: { kind: 'unknown' },
  });

  // Rows with nothing but an id yield no connections, yet they count towards the size of the
  // answer. With 500 rows the known link is kept, as a list that long may have been cut short;
  // with 499 it is dropped.
  const strangers = (count: number) => Array.from({ length: count }, () => ({ id: link!.id }));
  crew.line.meddle = ({ url }) => (url.includes('crew_connection') ? strangers(500) : undefined);
  expect(await crew.sync()).toMatchObject({ connections: 0, dropped: 0 });
  crew.line.meddle = ({ url }) => (url.includes('crew_connection') ? strangers(499) : undefined);
  expect(await crew.sync()).toMatchObject({ connections: 0, dropped: 1 });
});

// In the second case o becomes 0 and i, l and L become 1, giving 0111 and twelve zeros. U is not
// in the alphabet and has no substitute, so it vanishes. Codes of 15 and 17 symbols are read in
// full but are not whole.
it.each([
  ['abcd-efgh jkmn.pqrs', 'ABCDEFGHJKMNPQRS', true],
  ['oilL_0000:0000\t0000', '0111000000000000', true],
  ['ABCD-EFGH-JKMN-PQR', 'ABCDEFGHJKMNPQR', false],
  ['ABCD-EFGH-JKMN-PQRS-T', 'ABCDEFGHJKMNPQRST', false],
  ['UuU', '', false],
])('reads %j as the code %s', (typed, token, isWhole) => {
  expect(normaliseInviteToken(typed)).toBe(token);
  expect(isInviteToken(token)).toBe(isWhole);
});

it('makes a link that says what it is, and reads back what links say', () => {
  const token = mintInviteToken();
  expect(isInviteToken(token)).toBe(true);
  // Both trailing slashes must go, or the path would start with '///crew'.
  const link = new URL(inviteUrl('https://boat.example//', token, 'referral'));
  expect(link.pathname).toBe(`/crew/${token}`);
  const said = [link.search, '?k=%20Crew%20', '?k=invite', ''].map(declaredLinkKind);
  expect(said).toEqual(['referral', 'crew', null, null]);
  // An empty object, because undefined would bring in the default, the real Web Crypto.
  expect(() => mintInviteToken({})).toThrow('cannot mint');
});

// Each case changes one live crew invitation, judged at midnight UTC on 1 May 2026. The second
// expires at that very instant and already counts as expired.
it.each([
  [{}, /^EXPIRES .*2026$/],
  [{ expiresAt: '2026-05-01T00:00:00.000000+00:00' }, /^EXPIRED$/],
  [{ claimedAt: '2026-04-30T00:00:00Z' }, /^OPENED$/],
  [{ claimedAt: '2026-04-30T00:00:00Z', revokedAt: '2026-04-30T00:00:00Z' }, /^CANCELLED$/],
  [{ kind: 'referral', expiresAt: null, claimedAt: '2026-04-30T00:00:00Z' }, /^LIVE/],
] as const)('tells how an invitation stands: %j', (change, standing) => {
  const invite: CrewInviteRecord = {
    id: 'a',
    token: 'x',
    kind: 'crew',
    createdAt: '2026-04-25T00:00:00Z',
    expiresAt: '2026-05-09T00:00:00.123456+00:00',
    claimedAt: null,
    revokedAt: null,
    ...change,
  };
  expect(inviteStanding(invite, new Date('2026-05-01T00:00:00Z'))).toMatch(standing);
});

it.each([
  ['a **b** c', 'a [b] c'],
  ['**b****c**', '[b][c]'],
  ['lone ** mark', 'lone ** mark'],
  ['none **** inside', 'none **** inside'],
])('sets off what stands between marks: %s', (paragraph, shown) => {
  const runs = parseBoldMarkup(paragraph);
  // Brackets mark the strong runs, which also shows that two adjoining ones stay separate and that
  // marks without a partner or content remain as typed.
  expect(runs.map(({ text, strong }) => (strong ? `[${text}]` : text)).join('')).toBe(shown);
});
