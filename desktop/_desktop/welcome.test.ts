// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';

/**
 * Read once for the whole file. The tests run against the real markup, so an id missing from the
 * page shows up here too.
 */
const PAGE = readFileSync(join(import.meta.dirname, 'welcome.html'), 'utf8');
const ok =
  (value: unknown = null) =>
  async () => ({ status: 'ok', value });
/**
 * The promise resolves with an error answer instead of rejecting, so these tests take the path
 * where the shell replies that something failed.
 */
const failed = (code: string, message: string) => async () => ({ status: 'error', code, message });

/** The page with this bridge. Buttons are pressed and lines read by their ids. */
async function open(bridge: object | undefined) {
  // The pattern matches twice: everything up to and including the opening body tag, and everything
  // from the closing one on. What is left is the body's markup, put fresh into the document on
  // each call.
  document.body.innerHTML = PAGE.replace(/[\s\S]*<body>|<\/body>[\s\S]*/g, '');
  Object.assign(globalThis, { zuruDevivor: bridge });
  // welcome.ts does its work while it is being imported, so the bridge and the markup must be in
  // place first. Without the reset, a second open would get the cached module, and the new page
  // would stay unwired.
  vi.resetModules();
  await import('./welcome.ts');
  const element = (id: string) => document.getElementById(id) as HTMLButtonElement;
  return {
    element,
    // Null stands for a hidden element. Only the element's own flag counts, not that of a card
    // around it.
    text: (id: string) => (element(id).hidden ? null : element(id).textContent),
    async press(id: string) {
      element(id).click();
      // A timer runs after the promise callbacks already waiting, so the answer of a mocked bridge
      // has been handled when press returns.
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}

/**
 * Must stay configurable, because one test replaces the answer several times.
 */
const geolocation = (answer: (done: PositionCallback, fail: PositionErrorCallback) => void) =>
  Object.defineProperty(navigator, 'geolocation', {
    configurable: true,
    value: { getCurrentPosition: answer },
  });

it('asks for the position, and says where it can be allowed after a refusal', async () => {
  const openLocationSettings = failed('NoLocationSettings', 'none');
  const welcome = { complete: ok(), openLocationSettings };
  const page = await open({ platform: 'linux', welcome });
  expect(page.text('product-name')).toBe('DUDAriva for Linux');
  const refused = { code: 1, PERMISSION_DENIED: 1 } as GeolocationPositionError;
  geolocation((_, fail) => fail(refused));
  await page.press('allow');
  expect([page.text('location-pill'), page.text('settings')]).toEqual([
    ...['BLOCKED', 'Open location settings'],
  ]);
  await page.press('settings');
  expect(page.text('result')).toMatch(/DUDAriva cannot open that for you on this desktop\.$/);
  expect(page.text('settings')).toBeNull();

  // Code 3 differs from PERMISSION_DENIED, which is still 1, so the page offers another try
  // instead of reporting a block.
  geolocation((_, fail) => fail({ ...refused, code: 3 }));
  await page.press('allow');
  expect([page.text('location-pill'), page.text('allow')]).toEqual(['NOT YET ASKED', 'Try again']);
  geolocation((done) => done({ coords: { accuracy: 41.6 } } as GeolocationPosition));
  // Neither the refusal nor the timeout has switched the preference on; only a position does.
  expect(localStorage.getItem('zavo.position.ownPosition')).toBeNull();
  await page.press('allow');
  expect(page.text('result')).toBe('Position available, accurate to about 42 m.');
  // The chart takes it up.
  expect(localStorage.getItem('zavo.position.ownPosition')).toBe('on');
});

it('lets the user try again when the chart does not open', async () => {
  const complete = failed('DesktopBridgeError', 'no room');
  const page = await open({ welcome: { complete, openLocationSettings: ok() } });
  await page.press('continue');
  expect(page.text('result')).toBe('DUDAriva could not continue to the chart: no room');
  expect(page.element('continue').disabled).toBe(false);
  // With no bridge the page is still drawn, and the fault is told only when a button needs the
  // shell.
  const broken = await open(undefined);
  await broken.press('continue');
  expect(broken.text('result')).toContain('did not provide window.zuruDevivor.welcome');
});

it('lists what was found on the boat, to be picked where it needs that', async () => {
  const source = {
    id: 'tcp:10.0.0.2:2000',
    label: 'gateway at 10.0.0.2',
    tier: 'network',
    state: 'identified',
    reason: null,
    carries: { position: 1, ais: 2 },
    devices: [],
  };
  const inventory = (picked: string[]) => ({ sources: [source], chosen: {}, picked });
  // Replaced by the page's own handler once it subscribes, so the test can send inventories as the
  // shell would.
  let push = (_inventory: unknown) => {};
  const pick = vi.fn(failed('notSaved', 'no space left on device'));
  const page = await open({
    nmea: {
      automatic: true,
      pick,
      inventory: ok({ sources: [] }),
      lookOnNetwork: ok({ found: 70, ms: 5, ended: 'complete' }),
      subscribeInventory: (handler: typeof push) => {
        push = handler;
      },
    },
  });
  expect(page.text('instruments-pill')).toBe('NONE YET');
  push(inventory([]));
  const row = () => page.element('instruments-found').textContent;
  expect(row()).toBe(
    'Gateway at 10.0.0.2: position, AIS — not used until you pick it. Pick to use',
  );
  const button = page.element('instruments-found').querySelector('button')!;
  button.click();
  // The handler disables the button before its first await, so this holds directly after the
  // click.
  expect(button.disabled).toBe(true);
  await vi.waitFor(() => expect(button.disabled).toBe(false));
  expect(page.text('result')).toContain('In use now, but not saved');
  expect(pick).toHaveBeenCalledWith({ id: source.id, picked: true });
  push(inventory([source.id]));
  // The id is now among the picked ones, so the redrawn row has neither the hint nor the button.
  expect(row()).toBe('Gateway at 10.0.0.2: position, AIS.');

  await page.press('look-network');
  // The mocked look claims 70, yet 64 is what the page reports: the count is limited on its way to
  // the sentence.
  expect(page.text('network-result')).toMatch(/^Found 64 on this network — listed below/);
  expect(page.text('look-network')).toBe('Look again');
});
