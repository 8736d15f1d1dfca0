import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import jsQR from 'jsqr';
import { PNG } from 'pngjs';
import {
  afterAll,
  beforeAll,
  beforeEach,
  describe,
  expect,
  inject,
  it,
  onTestFinished,
} from 'vitest';
import { membersOf } from '../src/lib/unknown-values.ts';
import { type Computer, startBoatNetwork, whyNoBoatNetwork } from './support/boat-network.ts';
import { SET_UP } from './support/chart-screen.ts';
import { DesktopApp, startDisplay } from './support/desktop.ts';
import { sessionOfNewUser, until } from './support/desktop-chart.ts';
import { inTime } from './support/in-time.ts';
import { startNetworkManager } from './support/network-manager.ts';
import { passFor } from './support/phone/phone-account.ts';
import { PhoneAboard } from './support/phone-aboard.ts';

const COURSE = '/signalk/v2/api/vessels/self/navigation/course';
const POSITION = '/signalk/v1/api/vessels/self/navigation/position';
const RECORDING = '/zavo/hub/v1/recording';
const TRACK = '/zavo/hub/v1/track';
const BUOY = { latitude: 42.36, longitude: -71.02 };

const why = whyNoBoatNetwork();
const name = why
  ? `is not tried, since ${why}`
  : 'on a boat that nothing ashore can be reached from';

describe.skipIf(why)(`Host Mode ${name}`, () => {
  const profile = mkdtempSync(join(tmpdir(), 'host-mode-'));
  const started: DesktopApp[] = [];
  let screen: Awaited<ReturnType<typeof startDisplay>>;
  let boat: Computer;
  let ashore: Computer;
  let phone: PhoneAboard;
  let app: DesktopApp;

  beforeAll(async () => {
    writeFileSync(join(profile, 'welcome-seen'), 'kept');
    screen = await startDisplay();
    ({ boat, ashore } = await startBoatNetwork());
    phone = new PhoneAboard(ashore);
  });
  afterAll(async () => {
    for (const one of started) {
      one.process.kill();
      await end(one).catch(() => one.process.kill('SIGKILL'));
    }
    phone?.end();
    for (const computer of [boat, ashore]) computer?.end();
    screen?.end();
    rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 300 });
  });

  // Each trial goes on where the one before has ended: without that it could only wait.
  beforeEach(({ task, skip }) => {
    const failed = task.suite?.tasks.find(({ result }) => result?.state === 'fail');
    skip(failed !== undefined, `after a failure: ${failed?.name}`);
  });

  const end = (one: DesktopApp) => inTime(one.ended, () => `no end of:\n${one.output}`);
  const launch = () => {
    const launched = new DesktopApp({
      profile,
      node: boat.node,
      env: { DISPLAY: screen.display, ...boat.env },
      surroundings: {
        siteFolder: inject('clientDir'),
        MIRL_SUPABASE_URL: inject('backendUrl'),
        TILE_WORKER_BASE: inject('chartsUrl'),
        ZAVO_PASS_KEYS: inject('passKeys'),
        SITE_ORIGIN: inject('siteUrl'),
      },
    });
    started.push(launched);
    return launched;
  };
  const openHost = async () => {
    for (const id of ['chart.menuButton', 'menu.hostMode']) {
      const entry = `document.querySelector('[data-testid="${id}"]')`;
      await until(app, `${entry} !== null`);
      await app.run(`${entry}.click()`);
    }
    // The window comes a moment later.
    const title = `document.getElementById('banner-title')?.textContent`;
    await expect.poll(() => app.run(title, 1).catch(() => '')).toBeTruthy();
  };
  const says = (text: string) =>
    until(app, `document.body.innerText.includes(${JSON.stringify(text)})`, 1);
  const press = async (label: string) => {
    const button = `[...document.querySelectorAll('button')].find(({ hidden, textContent }) =>
      !hidden && textContent === ${JSON.stringify(label)})`;
    await until(app, `${button} !== undefined`, 1);
    await app.run(`${button}.click()`, 1);
  };
  /** As the phone's camera sees it. */
  const scan = async () => {
    const picture = PNG.sync.read(await app.capture(1));
    return jsQR(new Uint8ClampedArray(picture.data), picture.width, picture.height)?.data;
  };
  /** The router answers once somebody has spoken to it. */
  const callRouter = () => boat.run('bash', '-c', `echo > /dev/udp/${ashore.address}/9`);
  const passOf = async (email: string, aboard: PhoneAboard) => {
    const pass = passFor(email, await aboard.do('thumbprint'), {
      backendUrl: inject('backendUrl'),
      siteUrl: inject('siteUrl'),
      anonKey: inject('anonKey'),
    });
    return inTime(pass, () => `no pass for ${email}`);
  };
  const heard = async (path: string) => (await phone.do('heard'))[path];

  it('asks before it serves on a network, and is found there by its name', async () => {
    const session = await sessionOfNewUser(inject('siteUrl'));
    const { user } = JSON.parse(Object.values(session)[0] ?? '');
    const kept = {
      ...SET_UP,
      ...session,
      'dudariva.non-solas-ack': JSON.stringify({ userId: user.id }),
    };
    const pass = await passOf(user.email, phone);
    app = launch();
    await until(app, `location.pathname === '/signin'`);
    await app.run(`void (Object.assign(localStorage, ${JSON.stringify(kept)}),
      location.assign('/app/chart?c=42.35,-71.03&z=12'))`);
    callRouter();
    await openHost();
    await press('TURN ON HOST MODE');
    await says('NO APPROVED NETWORK');
    await says(`Router ${ashore.address}`);
    expect(boat.run('ss', '-ltnH')).not.toContain(':7347');

    await press('SERVE ON THIS NETWORK');
    await says(`On ${boat.address}, port 7347.`);
    const told = () =>
      ashore
        .run('avahi-browse', '-rtp', '_dudariva._tcp')
        .split('\n')
        .find((line) => line.includes(`;${boat.address};7347;`))
        ?.match(/"[^"]+"/g);
    await expect.poll(told).toHaveLength(4);

    await press('CONNECT A DEVICE');
    await says('Code ends in');
    await expect.poll(scan).toContain(`${inject('siteUrl')}/join/#v=1&h=`);
    await phone.do('join', (await scan()) ?? '', pass);
    await says('CAPTAIN');
    const pin = await phone.do('expect', 'A'.repeat(43));
    await expect(phone.do('ask', 'GET', '/signalk')).rejects.toThrow('Another computer answers');
    await phone.do('expect', pin);
  });

  it('lets the captain steer from a phone, and gives it the position while there is one', async () => {
    const port = await phone.do('sail', ashore.address);
    const source = { kind: 'tcp', host: ashore.address, port };
    await app.run(`zuruDevivor.nmea.setSource(${JSON.stringify(source)})`);
    await phone.do('listen');
    await expect.poll(() => heard('zavo.hub.course.restoring')).toBe(false);
    await expect
      .poll(() => heard('navigation.position'))
      .toMatchObject({
        latitude: expect.closeTo(42.34, 1),
      });

    const path = `${COURSE}/destination`;
    const body = { position: BUOY, name: 'Buoy' };
    expect(await phone.do('ask', 'PUT', path, { body })).toMatchObject({ status: 428 });
    const late = { body, headers: { 'if-match': '"99"' } };
    expect(await phone.do('ask', 'PUT', path, late)).toMatchObject({ status: 412 });
    // A busy chart may answer too late: a phone tries again.
    await expect.poll(() => phone.do('change', 'PUT', path, body)).toContain('"name":"Buoy"');
    await until(app, `document.body.innerText.includes('Buoy')`);
    const record = async () => {
      await phone.do('change', 'POST', RECORDING, { action: 'start' });
      return heard('zavo.hub.recording');
    };
    await expect.poll(record).toMatchObject({ state: 'recording' });

    // Who looks at another page records nothing meanwhile.
    const goTo = (path: string) =>
      app.run(
        `void (history.pushState({}, '', '${path}'), dispatchEvent(new PopStateEvent('popstate')))`,
      );
    const recording = () => heard('zavo.hub.recording');
    await goTo('/account');
    const leave = `document.querySelector('[data-testid="chart.leave"]')`;
    await until(app, `${leave} !== null`);
    await app.run(`${leave}.click()`);
    await expect.poll(recording).toMatchObject({ state: 'idle' });
    await goTo('/app/chart');
    await expect.poll(recording).toMatchObject({ state: 'recording' });

    await phone.do('hush');
    await expect
      .poll(() => phone.do('ask', 'GET', POSITION))
      .toMatchObject({
        status: 404,
        body: { message: 'not served now' },
      });
  });

  it('serves its phones, and lets another in by the code, while a stranger floods it', async () => {
    let link = '';
    const look = async () => {
      link = (await scan()) ?? '';
      return link;
    };
    await expect.poll(look).toContain('/join/#');
    const [stranger, guest] = [new PhoneAboard(ashore), new PhoneAboard(ashore)];
    onTestFinished(() => {
      stranger.end();
      guest.end();
    });
    const address = '192.168.77.66';
    ashore.run('ip', 'addr', 'add', `${address}/24`, 'dev', ashore.link);
    await stranger.do('pester', link, address);
    await says('iPhone');
    await press("USE AS THE BOAT'S GPS");
    const fix = () => phone.do('obey', 'fix', '42.35', '-71.03');
    for (let i = 0; i < 3; i++) await expect.poll(fix, { interval: 1000 }).toBe('204');
    expect(await phone.do('ask', 'GET', POSITION)).toMatchObject({ status: 200 });
    await guest.do('join', link, await passOf('guest@example.com', guest));
    const askers = `document.querySelectorAll('#pending strong').length`;
    expect(await app.run(askers, 1)).toBeLessThanOrEqual(4);
    await press('STOP USING IT');
  });

  it('goes on with its phones, and with their track, after it was killed', async () => {
    const track = async (since = 0) =>
      membersOf((await phone.do('ask', 'GET', `${TRACK}?since=${since}`)).body);
    await expect.poll(async () => (await track()).seq).toBeGreaterThan(0);
    const seen = Number((await track()).seq);
    app.process.kill('SIGKILL');
    await end(app);
    await expect.poll(() => heard('ended')).toBeDefined();

    app = launch();
    await openHost();
    await press('TURN ON HOST MODE');
    await says(`On ${boat.address}, port 7347.`);
    await phone.do('listen');
    await says('CAPTAIN · CONNECTED');
    await expect.poll(async () => (await track(seen)).fromSeq).toBe(seen + 1);
  });

  it('is announced again when the system stops finding others, and asks behind another router', async () => {
    const [, earlier = ''] = app.output.split('advertising on');
    expect(earlier).not.toContain('restarting');
    boat.killFinder();
    await expect.poll(() => app.output).toContain('advertising restarting');
    boat.startFinder();
    await expect
      .poll(() => app.output)
      .toMatch(/advertising restarting[\s\S]*advertising (on|failed)/);

    // Where NetworkManager runs, it knows the network's name.
    const manager = await startNetworkManager(boat, { router: ashore.address, ssid: 'Harbour' });
    const { link } = ashore;
    ashore.run('ip', 'link', 'set', link, 'address', '02:00:00:00:00:77');
    boat.run('ip', 'neigh', 'flush', 'dev', boat.link);
    callRouter();
    await says('Serve on "Harbour"?');
    await expect.poll(() => heard('ended')).toContain('4503');
    await expect(phone.do('ask', 'GET', '/signalk')).rejects.toThrow('ECONNREFUSED');
    manager.end();
  });

  it('knows its own router again, steers by an open chart only, and says when it ends', async () => {
    ashore.run('ip', 'link', 'set', ashore.link, 'address', ashore.mac);
    boat.run('ip', 'neigh', 'flush', 'dev', boat.link);
    callRouter();
    await says(`On ${boat.address}, port 7347.`);
    await phone.do('listen');
    await app.closeChart();
    const stop = () => phone.do('change', 'DELETE', COURSE);
    await expect.poll(stop).toMatch(/^503/);

    // Another launch only hands over, and brings the chart back.
    await end(launch());
    await expect.poll(stop).toMatch(/^200/);
    app.process.kill();
    await end(app);
    expect(await heard('ended')).toBe('4503 Host Mode stopped');
  });
});
