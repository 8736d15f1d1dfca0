// @vitest-environment happy-dom
import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { BridgeResult, NmeaBridge } from '../../desktop-bridge/desktop-bridge.ts';
import type { InstrumentMode } from '../../instruments/feeds/feed-records.ts';
import { NMEA_SETTINGS } from '../../instruments/feeds/nmea-words.ts';
import { AutomaticSourcesSection } from './AutomaticSourcesSection.tsx';
import type { SignalKCheckResult } from './check-signalk-server.ts';
import { NmeaSettingsPanel } from './NmeaSettingsPanel.tsx';
import { SignalKServerForm } from './SignalKServerForm.tsx';
import { useNetworkLook } from './use-network-look.ts';

// React looks for this flag before it accepts act; without it, updates wrapped in act log warnings
// that the environment is not set up for them.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

let root: Root;
// A fresh root in its own div for each test, so no component state carries over from the one
// before.
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
afterEach(() => {
  // Unmounting inside act runs the effect cleanups before the body is emptied.
  act(() => root.unmount());
  document.body.replaceChildren();
});

/**
 * The async form of act also lets promises that are already settled run on, so answers from the
 * fake bridge are on screen when it returns. A second call in the same test updates the same root,
 * and components of the same type keep their state.
 */
const show = (content: ReactNode) => act(async () => root.render(content));
const text = () => document.body.textContent;
/**
 * Matches the whole text of a button, not a part of it. A name that is not there clicks nothing,
 * so the miss shows up at the next expectation and not here.
 */
const press = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('button')].find((b) => b.textContent === name)?.click(),
  );
/**
 * Picks the input by its place in the document: in the server form, 0 is the address and 1 the
 * port.
 */
const type = (at: number, value: string) =>
  act(async () => {
    const input = document.querySelectorAll('input')[at]!;
    // React puts its own value setter on the element to remember what it last saw. Setting through
    // the prototype goes round that, so the input event that follows counts as a change and the
    // handler runs.
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, value);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  });

const ok = (value: unknown): BridgeResult => ({ status: 'ok', value });
const failed: BridgeResult = { status: 'error', code: 'lookFailed', message: 'no sockets left' };
/**
 * The one source the fake inventory reports. Its id comes back in the tests as the entry that gets
 * excluded.
 */
const gps = {
  id: 'serial:/dev/ttyUSB0',
  label: 'GPS receiver on USB (ttyUSB0)',
  tier: 'wired',
  state: 'identified',
  carries: { position: 1 },
  devices: [],
  source: null,
};

/**
 * Builds a fake bridge and a way to render the section against it. The known answer is what the
 * bridge says the mode is; setMode does not alter it, so a test that wants a change to stick has
 * to write to that object itself.
 */
function automatic(known: BridgeResult) {
  const setMode = vi.fn(async (mode: unknown) => ok(mode));
  const onMode = vi.fn();
  const answer = async () => ok(null);
  const bridge: NmeaBridge = {
    endpoint: answer,
    setEndpoint: answer,
    status: answer,
    start: answer,
    stop: answer,
    // Hands back an unsubscribe function that does nothing, because no event is sent in these
    // tests.
    subscribe: () => () => {},
    setMode,
    lookAgain: async () => ({ status: 'ok', value: null }),
    mode: async () => known,
    // Fails in each test that uses this bridge, which is what the test of a failed look relies on.
    lookOnNetwork: async () => failed,
    inventory: async () => ok({ sources: [gps], chosen: { position: gps.id }, picked: [] }),
  };
  // useNetworkLook is a hook and so has to run inside a component. This one is made once per call
  // of automatic, so rendering its section again with another mode updates it; a second call of
  // automatic would make a new type and start from scratch.
  const Section = ({ mode }: { mode: InstrumentMode | null }) => {
    const look = useNetworkLook(bridge);
    return (
      <AutomaticSourcesSection
        bridge={bridge}
        mode={mode}
        look={look}
        onMode={onMode}
        onPin={() => {}}
      />
    );
  };
  const section = (mode: InstrumentMode | null) => <Section mode={mode} />;
  return { bridge, section, setMode, onMode };
}
/**
 * Already leaves one source out, so that a change which forgets the stored list shows up as a
 * missing 'can:can0'.
 */
const mode: InstrumentMode = { mode: 'pinned', excluded: ['can:can0'], picked: [] };

// With the mode prop null, the exclusions can come from nowhere but the bridge's own answer. A
// change built from the prop alone would send an empty list and bring back a source the user had
// left out.
it('keeps what the user has left out, also while the page has not read it yet', async () => {
  const { section, setMode } = automatic(ok(mode));
  await show(section(null));
  await press('USE AUTOMATIC');
  expect(setMode).toHaveBeenLastCalledWith({ mode: 'automatic', excluded: ['can:can0'] });
  await press("NOT THIS BOAT'S");
  // The mode is 'pinned' and not 'automatic', although automatic was just chosen: the bridge still
  // answers with its original value, and the change is built on that answer.
  expect(setMode).toHaveBeenLastCalledWith({ mode: 'pinned', excluded: ['can:can0', gps.id] });
  await show(section(mode));
  await press('PUT BACK');
  expect(setMode).toHaveBeenLastCalledWith({ mode: 'pinned', excluded: [] });
});

// An unreadable mode means unknown exclusions. Sending a change anyway could wipe them, so neither
// the bridge nor the parent hears of one.
it('sends nothing while the mode can’t be read, and says so', async () => {
  const { section, setMode, onMode } = automatic(failed);
  await show(section(null));
  await press('USE AUTOMATIC');
  expect(setMode).not.toHaveBeenCalled();
  expect(onMode).not.toHaveBeenCalled();
  expect(text()).toContain('Nothing was changed; try again.');
});

// Two presses come before the first change is answered. The second has to wait and build on what
// the first left behind, or its list would lack the source that was just excluded.
it('makes one change after the other, and shows one that a full disk didn’t take', async () => {
  const known = { status: 'ok' as const, value: { ...mode, mode: 'automatic' } };
  const { section, setMode, onMode } = automatic(known);
  // One release function for each setMode call, in order of arrival; calling it lets that change
  // finish.
  const saved: (() => void)[] = [];
  setMode.mockImplementation(async (change) => {
    await new Promise<void>((resolve) => saved.push(resolve));
    // The change is applied and then reported as not saved, which plays a setting that is in force
    // but did not reach the disk. The object is altered in place, so the next read of the mode
    // sees it.
    known.value = { ...mode, ...(change as object) };
    return { status: 'error', code: 'notSaved', message: 'no space left on device' };
  });
  await show(section({ ...mode, mode: 'automatic' }));
  await press("NOT THIS BOAT'S");
  await press('STOP USING A FEED');
  // Still one call after two presses: the second change is held back until the first is answered.
  expect(setMode).toHaveBeenCalledTimes(1);
  // Releasing the first change starts the second, which adds the second release function. So the
  // two have to be released in this order, each in its own act.
  await act(async () => saved[0]!());
  await act(async () => saved[1]!());
  const both = { mode: 'off', excluded: ['can:can0', gps.id] };
  expect(setMode).toHaveBeenLastCalledWith(both);
  // The parent is told of the new mode although the save failed, because that mode is the one in
  // use. It gets the picked list as well, which the change sent to the bridge leaves out.
  expect(onMode).toHaveBeenLastCalledWith({ ...both, picked: [] });
  expect(text()).toContain('In use now, but not saved: the next start uses the earlier one.');
});

// A failed look must not read like an empty result, since that would tell the user there is
// nothing on the network. The fake lookOnNetwork answers with an error, so the failure sentence is
// due here.
it('tells a look that failed from one that found nothing', async () => {
  await show(automatic(ok(mode)).section({ ...mode, mode: 'automatic' }));
  expect(text()).toContain('POSITION IN USE');
  await press(NMEA_SETTINGS.automaticLookOnNetwork);
  expect(text()).toContain('The network could not be looked at.');
});

// The mode prop decides which button is shown, so the section has to be rendered again with 'off'
// before automatic is offered once more. The exclusions outlive the switch to off.
it('ends automatic mode like any other feed, and offers it again', async () => {
  const { section, setMode, onMode } = automatic(ok({ ...mode, mode: 'automatic' }));
  await show(section({ ...mode, mode: 'automatic' }));
  await press('STOP USING A FEED');
  const off = { mode: 'off', excluded: ['can:can0'] };
  expect(setMode).toHaveBeenLastCalledWith(off);
  await show(section({ ...mode, mode: 'off' }));
  expect(text()).toContain('USE AUTOMATIC');
  expect(text()).not.toContain('STOP USING A FEED');
  expect(onMode).toHaveBeenCalled();
});

// Closing passes isOpen false to a panel that stays mounted. It shows nothing, yet the candidates
// and the choice made among them are there when it opens again.
it('keeps what the search has found while the settings are closed', async () => {
  // Goes through the same check as a real answer, so a shape the check turns down would show the
  // failure sentence in place of this candidate.
  const result = {
    networks: [],
    checked: 1,
    notChecked: 0,
    refusedByThisMachine: 0,
    announcementsDropped: 0,
    candidatesDropped: 0,
    durationMs: 9,
    ended: 'complete',
    candidates: [{ kind: 'tcp', host: '10.0.0.5', port: 2000, lines: [], protocol: null }],
  };
  const bridge = { ...automatic(ok(mode)).bridge, discover: async () => ok(result) };
  const settings = (isOpen: boolean) => (
    <NmeaSettingsPanel bridge={bridge} chartUses="instrument" isOpen={isOpen} />
  );
  await show(settings(true));
  await press('FIND INSTRUMENTS ON THIS NETWORK');
  await press('CHOOSE THIS ONE');
  await show(settings(false));
  expect(text()).toBe('');
  await show(settings(true));
  expect(text()).toContain('10.0.0.5:2000');
  expect(text()).toContain('Filled in below. Press USE THIS FEED to use it.');
});

// Follows the form through a refused address, a failed save, a good save and two overlapping
// checks. The steps share one mounted form, so their order matters.
it('tries a Signal K server once it is kept, and keeps none that can’t be reached', async () => {
  const onSave = vi.fn(async (): Promise<string | null> => null);
  const check = vi.fn(
    async (): Promise<SignalKCheckResult> => ({
      verdict: 'position',
      server: { name: 'Boat', version: '2.0' },
    }),
  );
  const form = { saved: null, onSave, check, takesEffect: '' };
  // The bare-name refusal and the browser's permission question both concern secure pages, so the
  // page has to count as one.
  vi.stubGlobal('isSecureContext', true);
  await show(<SignalKServerForm {...form} inDesktop={false} localNetworkPermission />);
  await type(0, 'boat');
  await type(1, '3000');
  await press('USE THIS SERVER');
  expect(document.querySelector('[role=alert]')?.textContent).toContain('A bare name like boat');
  // The address is refused before anything is stored, so the saved setting cannot become one the
  // browser would not connect to.
  expect(onSave).not.toHaveBeenCalled();

  // The port inside the address wins over the 3000 in the other field, and the name is put in
  // lower case: the save below ends with 'boat.local' and '3002' in the two inputs.
  await type(0, 'BOAT.local:3002');
  expect(text()).toContain('the browser will ask whether this page may reach devices');
  // A string from onSave is the reason it was not kept and null means success. This holds for one
  // call, so the next press succeeds.
  onSave.mockResolvedValueOnce('Not kept.');
  await press('USE THIS SERVER');
  // What was not kept is not tried either, so no verdict appears for an address that is not in
  // use.
  expect(check).not.toHaveBeenCalled();
  await press('USE THIS SERVER');
  expect(check).toHaveBeenCalledWith({ host: 'boat.local', port: 3002 }, false);
  expect([...document.querySelectorAll('input')].map(({ value }) => value)).toEqual([
    'boat.local',
    '3002',
  ]);
  expect(text()).toContain('ANSWERED AS Boat 2.0');

  // The address is corrected while the wrong one is still being tried.
  let giveUp = (_: SignalKCheckResult) => {};
  // The first of the next two checks hangs until giveUp is called; the second gets the usual good
  // answer at once.
  check.mockImplementationOnce(() => new Promise((resolve) => (giveUp = resolve)));
  await press('USE THIS SERVER');
  await press('USE THIS SERVER');
  // The older check answers last. Its noAnswer has to be dropped, or it would replace the verdict
  // on the newer attempt.
  await act(async () => giveUp({ verdict: 'noAnswer', server: null }));
  expect(text()).toContain('ANSWERED AS Boat 2.0');
  vi.unstubAllGlobals();
});
