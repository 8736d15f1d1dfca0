/*
 * Plays one owner's life on three devices against a real trial backend and checks that they end up
 * alike and true to what was typed. Each seed gets an account of its own, a shared clock and a
 * record of the truth, which is written along with the acts. Chance acts run one at a time over
 * lines that may be bad; halfway and at the end the lines are mended and the devices exchange
 * until a whole round brings nothing new. Only then are their contents compared, with each other
 * and with the truth.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startTrial } from '../../../services/backend/trial.ts';
import { Dice } from '../../lib/dice.fixture.ts';
import { editLocalWaypoint } from '../marks/waypoint-actions.ts';
import { waypointStore } from '../marks/waypoint-store.ts';
import { renameLocalRoute } from '../routes/route-actions.ts';
import { routeStore } from '../routes/route-store.ts';
import { actByChance, answerQuestions } from './owner-acts.fixture.ts';
import { OwnerDevice, SLICES } from './owner-device.fixture.ts';
import { OwnerTruth } from './owner-truth.fixture.ts';

/**
 * Somebody with three devices, whose truth is known: chance types, removes, exchanges, cuts lines, turns
 * switches and clocks.
 *
 *     SEEDS=1-300 npx vitest run src/site/sync/three-devices.test.ts              three hundred of them
 *     SEEDS=38 ACTS=200 npx vitest run src/site/sync/three-devices.test.ts        one with a long life, told
 */
const [first = 0, last = first] = (process.env.SEEDS ?? '1-12').split('-').map(Number);

/**
 * Even, or the settling halfway is left out: it comes at act 18 of 36, and half of an odd number
 * is no act.
 */
const ACTS = Number(process.env.ACTS ?? 36);
const ROUNDS_MAX = 30;
const HOUR_MS = 3_600_000;

/** Preferences are read from the page's local storage: each device brings its own. */
const page = vi.hoisted(() => {
  // One storage object serves all devices; the map beneath it is swapped for that of the device
  // that acts.
  const shown = { texts: new Map<string, string>() };
  const localStorage = {
    getItem: (key: string) => shown.texts.get(key) ?? null,
    setItem: (key: string, text: string) => void shown.texts.set(key, text),
    removeItem: (key: string) => void shown.texts.delete(key),
  };
  const nobody = { dispatchEvent: () => true, addEventListener() {}, removeEventListener() {} };
  const browser = { localStorage, ...nobody };
  vi.stubGlobal('window', browser);
  return { shown, browser };
});

let trial: Awaited<ReturnType<typeof startTrial>>;
beforeAll(async () => {
  // The database has to see that it is in no browser.
  vi.stubGlobal('window', undefined);
  trial = await startTrial();
  vi.stubGlobal('window', page.browser);
});
afterAll(() => trial.end());

/**
 * Answers the faults of one life, none if all went well. Ids, acts and clock are drawn from the
 * seed, so that a failing one can be played again by its number.
 */
async function live(seed: number): Promise<string[]> {
  // Dice of their own: however many ids an act uses up, the chances of the acts that follow stay
  // the same.
  const ids = new Dice(-seed);
  const digits = () => ids.whole(0, 0xffff).toString(16).padStart(4, '0');
  vi.spyOn(crypto, 'randomUUID').mockImplementation(
    () =>
      `${digits()}${digits()}-${digits()}-4${digits().slice(1)}-8${digits().slice(1)}-${digits()}${digits()}${digits()}`,
  );
  const member = await trial.member(`owner-${seed}@example.com`);
  const { access_token: accessToken, user } = (await member.auth.getSession()).data.session!;
  const { anonKey, url } = trial;
  const session = { userId: user.id, accessToken, anonKey, restUrl: `${url}/rest/v1/` };
  const dice = new Dice(seed);
  const truth = new OwnerTruth();
  let time = Date.UTC(2027, 0, 1);
  const devices = [0, 1, 2].map(() => new OwnerDevice(session, dice, () => time));
  // Whatever reads preferences has to run through here, and be awaited before another device acts,
  // since both share the page's storage. Time moves on by up to six minutes with each act.
  const at = async <Answer>(device: OwnerDevice, act: () => Promise<Answer>): Promise<Answer> => {
    page.shown.texts = device.texts;
    time += dice.whole(1, HOUR_MS / 10);
    truth.tell(`device ${devices.indexOf(device)}`);
    return act();
  };

  const turnOn = async () => {
    for (const slice of SLICES) await at(devices[0]!, () => devices[0]!.turn(slice, true));
  };

  /** All lines are good, and everybody exchanges and answers until there is nothing more to do. */
  async function settle(): Promise<string[]> {
    for (const { line } of devices) {
      line.isBad = false;
      await line.deliverLate();
    }
    for (let round = 0; round < ROUNDS_MAX; round += 1) {
      // An "off" from a clock that was fast may have come after the last time.
      if (round < 3) await turnOn();
      // Counts over all three devices, because what the last one sends reaches the first only in
      // the next round.
      let busy = 0;
      for (const device of devices) {
        const { platform, userId } = device;
        const { moved, held, isAsking, failures } = await at(device, () => device.sync());
        truth.tell(`exchanged ${moved}, held ${held}, failed ${failures}`);
        // Up to round 3 a failure only makes for another round; from round 4 on it is the result.
        if (failures.length > 0 && round > 3) return [...failures];
        busy += moved + held.length + Number(isAsking) + failures.length;
        if (isAsking) await answerQuestions(device, truth, dice);
        // A held record waits for its next edit and keeps the round busy, so each is given a new
        // name. The id doesn't tell its kind, so both stores are asked.
        for (const id of held) {
          const [mark, route] = [
            await waypointStore(platform).get(userId, id),
            await routeStore(platform).get(userId, id),
          ];
          truth.mean(...(await device.saidElsewhere(id)));
          const name = truth.text();
          truth.write([name], [(mark ?? route)!.name]);
          if (mark) await editLocalWaypoint(platform, userId, id, { name }, device.now);
          else await renameLocalRoute(platform, userId, id, name, device.now);
        }
      }
      if (busy === 0) return compare();
    }
    return ['never at rest'];
  }

  async function compare(): Promise<string[]> {
    const contents = [];
    for (const device of devices) contents.push(await at(device, () => device.content()));
    // Compared as text, so the order of the records counts too.
    const [one, ...others] = contents.map((content) => JSON.stringify(flat(content)));
    const differences = others.filter((other) => other !== one).map((other) => `${one}\n${other}`);
    const lost = [];
    for (const device of devices) {
      const kept = await device.keptPassages();
      lost.push(...[...device.passages].filter((id) => !kept.includes(id)));
    }
    // The first device's content is enough for the truth: one that differs from it is already
    // among the faults.
    return [...differences, ...lost, ...truth.faults(contents[0]!)];
  }

  await turnOn();
  for (const device of devices) await at(device, () => device.sync());
  const found: string[] = [];
  for (let act = 0; act < ACTS && found.length === 0; act += 1) {
    const device = dice.pick(devices);
    // Set, not added up: a clock is never more than ten hours off.
    if (dice.hits(0.05)) device.clockOffMs = dice.whole(-10, 10) * HOUR_MS;
    device.line.isBad = dice.hits(0.3);
    // A failed act goes into the story and not among the faults. What counts is whether the
    // devices agree once they have settled.
    await at(device, async () => {
      if (dice.hits(0.25)) truth.tell(JSON.stringify(await device.sync()));
      else await actByChance(device, truth, dice);
    }).catch((failure: unknown) => truth.tell(String(failure)));
    if (act !== ACTS / 2) continue;
    for (const each of devices) await at(each, () => each.stopUsingBoats());
    found.push(...(await settle()));
    const leaving = dice.pick(devices);
    // 0 and 1 both empty the device and differ in the argument alone; 3 changes nothing.
    const next = dice.whole(0, 3);
    truth.tell(`-- ${['deletes all data', 'signs out', 'has an older release', 'stays'][next]}`);
    if (next < 2) {
      await at(leaving, () => leaving.empty(next === 0));
      // Its pages look at the account at once.
      await at(leaving, () => leaving.sync());
    } else if (next < 3) await leaving.goBackToOlderRelease();
  }
  for (const device of devices) await at(device, () => device.stopUsingBoats());
  // After a fault halfway the life isn't settled again, so that the first fault is the one
  // reported.
  const faults = found.length > 0 ? found : await settle();
  if (first === last) console.log(truth.story.join('\n'));
  return faults;
}

const flat = ({ records, boats, settings }: Awaited<ReturnType<OwnerDevice['content']>>) => [
  ...records,
  ...boats,
  settings,
];

/**
 * "1-12" gives twelve seeds; "38" alone gives one, as the last then defaults to the first.
 */
const SEEDS = Array.from({ length: last - first + 1 }, (_, index) => first + index);

it.each(SEEDS)('nothing that was typed is missing, older or back: seed %i', async (seed) => {
  expect(await live(seed)).toEqual([]);
});
