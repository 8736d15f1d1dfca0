import { expect, it } from 'vitest';
import { b64url } from '../hub-encoding.ts';
import { type PassChanges, p256Key, passIssuer, testPhone } from '../phone.fixture.ts';
import { PASS_MAX_LIFETIME_S, verifyPass } from './device-pass.ts';
import { HubPairing } from './hub-pairing.ts';
import { matchingDigits, verifyProof } from './pair-proof.ts';
import { parseDevices } from './paired-device.ts';

const NOW = Date.UTC(2027, 5, 1);
const NOW_S = NOW / 1000;
const OWNER = '11111111-2222-4333-8444-555555555555';
const DAY_MS = 86_400_000;
const hubId = '0123456789ABCDEFGHJKMNPQRS';
const pin = b64url(Buffer.alloc(32, 7));

it.each<[string, PassChanges]>([
  ['bad_alg', { header: { alg: 'HS256' } }],
  ['bad_typ', { header: { typ: 'JWT' } }],
  ['unknown_kid', { header: { kid: 'TEST-1' } }],
  ['unknown_kid', { header: { kid: 5 } }],
  ['bad_signature', { key: p256Key().key }],
  ['bad_iss', { payload: { iss: 'another' } }],
  ['bad_claims', { payload: { sub: 'a@b.c' } }],
  ['bad_claims', { payload: { exp: NOW_S } }],
  ['bad_claims', { payload: { exp: NOW_S + PASS_MAX_LIFETIME_S + 1 } }],
  ['not_yet_valid', { payload: { iat: NOW_S + 301 } }],
  ['expired', { payload: { iat: NOW_S - 10, exp: NOW_S } }],
])('refuses a pass as "%s"', (error, changes) => {
  const keys = { keys: [passIssuer.jwk, { ...passIssuer.jwk, kid: 'TEST-1' }] };
  const phone = testPhone();
  expect(verifyPass(phone.pass(NOW, changes), keys, NOW_S)).toEqual({ ok: false, error });
  const longest = { payload: { iat: NOW_S + 300, exp: NOW_S + 300 + PASS_MAX_LIFETIME_S } };
  expect(verifyPass(phone.pass(NOW, longest), keys, NOW_S)).toMatchObject({ ok: true });
});

it('names the first thing that is wrong with a proof', () => {
  const phone = testPhone();
  const challenge = b64url(Buffer.alloc(32, 1));
  const expected = { passJkt: phone.jkt, hub: hubId, pin, challenge };
  const proof = phone.proof(hubId, pin, challenge);
  const elsewhere = b64url(Buffer.alloc(32, 9));
  const offCurve = { ...phone.jwk, x: elsewhere };
  expect(verifyProof(proof, expected)).toMatchObject({ ok: true });
  const refused: [string, unknown][] = [
    ['malformed', { ...proof, sig: undefined }],
    ['malformed', phone.proof(hubId.toLowerCase(), pin, challenge)],
    ['bad_jwk', { ...proof, jwk: { ...phone.jwk, d: 'secret' } }],
    ['key_mismatch', testPhone().proof(hubId, pin, challenge)],
    ['key_mismatch', { ...proof, jwk: offCurve }],
    ['bad_signature', { ...proof, chl: elsewhere }],
    ['wrong_hub', phone.proof(hubId.replace('0', '1'), pin, challenge)],
    ['wrong_pin', phone.proof(hubId, elsewhere, challenge)],
    ['wrong_challenge', phone.proof(hubId, pin, elsewhere)],
  ];
  for (const [error, sent] of refused) {
    expect(verifyProof(sent, expected)).toEqual({ ok: false, error });
  }
});

function trial() {
  let now = NOW;
  let correction = 0;
  let [account, owner]: (string | null)[] = [OWNER, OWNER];
  const pairing = new HubPairing({
    hubId,
    pin,
    jwks: { keys: [passIssuer.jwk] },
    hostAccount: () => account ?? null,
    owner: () => owner ?? null,
    now: () => now + correction,
    uptime: () => now - NOW,
  });
  let changes = 0;
  pairing.subscribe(() => changes++);
  const ask = (phone = testPhone(), pass = phone.pass(now)) => ({
    deviceName: ' \u202eAn\u200bna\u0007 ',
    pass,
    proof: phone.proof(hubId, pin, pairing.challenge().challenge),
  });
  return {
    pairing,
    ask,
    pass: (ms: number) => (now += ms),
    correctClock: (ms: number) => (correction += ms),
    changes: () => changes,
    signIn(next: string | null) {
      account = next;
      owner = next ?? owner;
    },
    withCode: (code: string, phone = testPhone(), pass = phone.pass(now), address = 'a') =>
      pairing.pairWithCode({ code, ...ask(phone, pass) }, address),
  };
}

it('pairs by code; only a pass of the owner that holds makes a captain', () => {
  const { pairing, withCode } = trial();
  const { code } = pairing.openCode();
  const owner = testPhone(OWNER);
  const paired = withCode(code.toLowerCase(), owner);
  expect(paired).toMatchObject({ ok: true, value: { role: 'captain' } });
  expect(withCode(code)).toMatchObject({ ok: true, value: { role: 'crew' } });
  const second = testPhone(OWNER);
  const unverified = second.pass(NOW, { key: p256Key().key });
  expect(withCode(code, second, unverified)).toMatchObject({ ok: true, value: { role: 'crew' } });
  expect(pairing.captainCandidates()).toMatchObject([{ passVerified: false, passExp: null }]);

  const token = paired.ok ? paired.value.token : '';
  expect(pairing.authenticate(token)).toMatchObject({ name: 'Anna', role: 'captain' });
  expect(JSON.stringify(pairing.snapshot())).not.toContain(token);
  expect(parseDevices(JSON.stringify(pairing.snapshot()))).toEqual(pairing.snapshot());
  const damaged = [...pairing.snapshot(), { ...pairing.snapshot()[0], role: 'cook' }];
  expect(parseDevices(JSON.stringify(damaged))).toEqual([]);
});

it('knows a phone that joins again by its key: one device, one entry, also when the list is full', () => {
  const { pairing, ask, withCode } = trial();
  const { code } = pairing.openCode();
  const phone = testPhone();
  const idOf = (paired: ReturnType<typeof withCode>) => (paired.ok ? paired.value.deviceId : null);
  const first = idOf(withCode(code, phone));
  for (let i = 1; i < 16; i++) withCode(code);
  expect(idOf(withCode(code, phone))).toBe(first);
  expect(withCode(code)).toMatchObject({ fail: { error: 'hub_full' } });
  const asked = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'a');
  const requestId = asked.ok ? asked.value.requestId : '';
  pairing.reveal(requestId, { clientNonce: phone.clientNonce }, 'a');
  expect([pairing.approve(requestId), pairing.devices().length]).toEqual([true, 16]);

  const [known, ...others] = pairing.snapshot();
  pairing.restore([known!, { ...known!, deviceId: 'double' }, ...others]);
  expect([pairing.remove('double'), pairing.devices()]).toEqual([true, others]);
});

it('lets a captain’s phone steer for its own account only; signed out, nothing changes', () => {
  const { pairing, withCode, signIn } = trial();
  const paired = withCode(pairing.openCode().code, testPhone(OWNER));
  const token = paired.ok ? paired.value.token : '';
  const roles = (['another', null, OWNER, null] as const).map((account) => {
    signIn(account);
    return [pairing.authenticate(token)?.role, pairing.devices()[0]?.role].join();
  });
  expect(roles).toEqual(['crew,crew', 'crew,crew', 'captain,captain', 'captain,captain']);
});

it('takes a challenge once, for a minute, and 16 devices', () => {
  const { pairing, ask, pass, withCode } = trial();
  const { code } = pairing.openCode();
  const body = { code, ...ask() };
  expect(pairing.pairWithCode(body, 'a').ok).toBe(true);
  expect(pairing.pairWithCode(body, 'a')).toMatchObject({ fail: { status: 403 } });
  const late = { code, ...ask() };
  pass(60_000);
  expect(pairing.pairWithCode(late, 'b')).toMatchObject({ fail: { error: 'bad_proof' } });
  for (let i = 1; i < 16; i++) expect(withCode(code).ok).toBe(true);
  expect(withCode(code)).toMatchObject({ fail: { status: 409, error: 'hub_full' } });
  pass(540_000);
  expect(withCode(code)).toMatchObject({ fail: { status: 401, error: 'bad_code' } });
});

it('lets the right code in at any time, and only whoever guessed wrong wait', () => {
  const { pairing, ask, withCode, pass } = trial();
  const { code } = pairing.openCode();
  const wrong = (address: string) => withCode('Z'.repeat(20), undefined, undefined, address);
  const request = (address: string) => {
    const phone = testPhone();
    return pairing.request({ ...ask(phone), clientCommit: phone.commitment }, address);
  };
  for (let i = 0; i < 6; i++) expect(wrong('a')).toMatchObject({ fail: { status: 401 } });
  for (let i = 0; i < 300; i++) wrong(`fd00::${i}`);
  const locked = { status: 423, error: 'locked', retryAfterS: 60 };
  for (const answer of [wrong('a'), request('a')]) {
    expect(answer).toEqual({ ok: false, fail: locked });
  }
  expect([withCode(code).ok, request('b').ok]).toEqual([true, true]);
  pass(59_001);
  expect(request('a')).toMatchObject({ fail: { retryAfterS: 1 } });
  pass(1000);
  expect(request('a').ok).toBe(true);
  expect(pairing.pairWithCode({ code }, 'a')).toMatchObject({ fail: { error: 'bad_request' } });
});

it('pairs by six digits that both screens show, and tells the decision once', () => {
  const { pairing, ask, pass } = trial();
  const phone = testPhone(OWNER);
  const asked = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'a');
  if (!asked.ok) throw new Error(asked.fail.error);
  const { requestId, hubNonce } = asked.value;
  expect(pairing.poll(requestId)).toMatchObject({ value: { state: 'pending' } });
  expect(pairing.approve(requestId)).toBe(false);
  const { clientNonce, jkt } = phone;
  expect(pairing.reveal(requestId, { clientNonce }, 'a').ok).toBe(true);
  expect(pairing.reveal(requestId, { clientNonce }, 'a')).toMatchObject({ fail: { status: 400 } });
  const digits = matchingDigits({ pin, jkt, hubNonce, clientNonce });
  expect(pairing.pending()).toMatchObject([{ digits, deviceName: 'Anna' }]);
  expect(pairing.approve(requestId)).toBe(true);
  // Whose phone it is doesn't make it captain: that is another press.
  expect(pairing.poll(requestId)).toMatchObject({ value: { state: 'approved', role: 'crew' } });
  expect(pairing.poll(requestId)).toMatchObject({ fail: { status: 410 } });
  expect(pairing.captainCandidates()).toMatchObject([{ name: 'Anna', passVerified: true }]);

  const liar = pairing.request({ ...ask(), clientCommit: testPhone().commitment }, 'a');
  const lie = liar.ok ? liar.value.requestId : '';
  expect(pairing.reveal(lie, { clientNonce }, 'a')).toMatchObject({ fail: { error: 'bad_proof' } });
  const again = () => pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'b');
  expect([again(), again(), again(), again(), again()].map(({ ok }) => ok).lastIndexOf(true)).toBe(
    3,
  );
  // What was to be revealed got lost on the way: the phone may try again.
  pass(20_000);
  expect(again().ok).toBe(true);

  const slow = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'a');
  if (slow.ok) pairing.reveal(slow.value.requestId, { clientNonce }, 'a');
  pass(120_000);
  expect(pairing.poll(slow.ok ? slow.value.requestId : '')).toMatchObject({ ok: false });
});

it('lets a phone ask by IPv6 while a stranger there has asked all he may', () => {
  const { pairing, ask } = trial();
  const request = (address: string) => {
    const phone = testPhone();
    return pairing.request({ ...ask(phone), clientCommit: phone.commitment }, address).ok;
  };
  const stranger = [1, 2, 3, 4, 5].map(() => request('fe80::666'));
  expect([...stranger, request('fe80::7')]).toEqual([true, true, true, true, false, true]);
});

it('has whoever was declined wait, longer each time, until he is let in', () => {
  const { pairing, ask, pass } = trial();
  const request = (decide: (requestId: string) => boolean, address = 'a') => {
    const phone = testPhone();
    const asked = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, address);
    if (!asked.ok) return asked.fail;
    pairing.reveal(asked.value.requestId, { clientNonce: phone.clientNonce }, address);
    return decide(asked.value.requestId);
  };
  const deny = (id: string) => pairing.deny(id);
  for (const waitS of [60, 120, 240]) {
    expect(request(deny)).toBe(true);
    expect(request(deny)).toMatchObject({ error: 'locked', retryAfterS: waitS });
    expect(request(() => true, 'b')).toBe(true);
    pass(waitS * 1000);
  }
  expect(request((id) => pairing.approve(id))).toBe(true);
  expect(request(deny)).toBe(true);
  expect(request(deny)).toMatchObject({ retryAfterS: 60 });
});

it('keeps a device that is used daily, and drops one unseen for 30 days', () => {
  const { pairing, withCode, pass, changes } = trial();
  const { code } = pairing.openCode();
  const [used] = [withCode(code), withCode(code)];
  const token = used?.ok ? used.value.token : '';
  for (let day = 0; day < 30; day++) {
    const before = changes();
    pass(DAY_MS);
    expect(pairing.authenticate(token)).not.toBe(null);
    // Each day brings the news that keeps it in the file.
    expect(changes()).toBe(before + 1);
    pairing.authenticate(token);
    expect(changes()).toBe(before + 1);
  }
  expect(pairing.devices()).toHaveLength(2);
  pass(1);
  expect(pairing.devices()).toHaveLength(1);
});

it('gives a code and a phone that asks their minutes, whatever becomes of the clock', () => {
  const { pairing, ask, correctClock, pass } = trial();
  const phone = testPhone();
  pairing.openCode();
  const asked = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'a');
  if (asked.ok) pairing.reveal(asked.value.requestId, { clientNonce: phone.clientNonce }, 'a');
  const left = () => [pairing.code, ...pairing.pending()].map((open) => open?.secondsLeft);
  for (const jump of [DAY_MS, -2 * DAY_MS]) {
    correctClock(jump);
    expect(left()).toEqual([600, 120]);
  }
  pass(120_000);
  expect(left()).toEqual([480]);
  pass(480_000);
  expect(left()).toEqual([undefined]);
});

it('keeps the phones aboard when the clock jumps by a winter', () => {
  const { pairing, withCode, correctClock, pass } = trial();
  const { code } = pairing.openCode();
  const paired = withCode(code);
  correctClock(200 * DAY_MS);
  expect(pairing.devices()).toHaveLength(1);
  expect(pairing.authenticate(paired.ok ? paired.value.token : '')).not.toBe(null);
  pass(31 * DAY_MS);
  expect(pairing.devices()).toHaveLength(0);
});

it.each([
  ['one address', 4, () => '10.0.0.66'],
  ['IPv6 addresses without end', 16, (i: number) => `fd00::${i}`],
])('lets a stranger who asks from %s push nobody out, nor bury him', (_, most, addressOf) => {
  const { pairing, ask } = trial();
  const phone = testPhone();
  const honest = pairing.request({ ...ask(phone), clientCommit: phone.commitment }, 'phone');
  const { challenge } = pairing.challenge();
  const stranger = testPhone();
  const pass = stranger.pass(NOW);
  for (let i = 0; i < 300; i++) {
    const proof = stranger.proof(hubId, pin, pairing.challenge().challenge);
    const body = { deviceName: 'x', pass, proof, clientCommit: stranger.commitment };
    const asked = pairing.request(body, addressOf(i));
    expect(asked.ok).toBe(i < most);
    if (asked.ok) {
      const { clientNonce } = stranger;
      pairing.reveal(asked.value.requestId, { clientNonce }, addressOf(i));
    }
    pairing.challenge();
  }
  const { clientNonce } = phone;
  const requestId = honest.ok ? honest.value.requestId : '';
  expect(pairing.reveal(requestId, { clientNonce }, 'phone').ok).toBe(true);
  expect(pairing.pending().map(({ deviceName }) => deviceName)).toEqual([
    'Anna',
    ...'x'.repeat(most),
  ]);
  const { code } = pairing.openCode();
  const proof = phone.proof(hubId, pin, challenge);
  const body = { code, deviceName: 'Anna', pass: phone.pass(NOW), proof };
  expect(pairing.pairWithCode(body, 'phone').ok).toBe(true);
});

it('gives strangers too few numbers to find the digits that a phone shows, and the crew theirs', () => {
  const { pairing, ask, pass } = trial();
  const [stranger, phone] = [testPhone(), testPhone()];
  const given = () => {
    let count = 0;
    for (let i = 0; i < 600; i++) {
      const body = { ...ask(stranger), clientCommit: stranger.commitment };
      if (pairing.request(body, `10.0.0.${i % 100}`).ok) count += 1;
    }
    return count;
  };
  expect([given(), given()]).toEqual([256, 0]);
  const body = { ...ask(phone), clientCommit: phone.commitment };
  expect(pairing.request(body, '10.0.0.200').ok).toBe(true);
  pass(120_000);
  expect(given()).toBe(256);
});
