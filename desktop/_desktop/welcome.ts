/*
 * Runs the first-run page as soon as it is imported: it reads the bridge from the global object
 * once, picks the words for the platform, fills in the fixed lines and wires the buttons. The
 * bridge and the page's elements must therefore exist before the import. Location and the way on
 * to the chart report in one shared result line, and so does a failed pick; the look on the
 * network has a line of its own. Instruments appear only when the bridge offers them, and their
 * list is redrawn whole from each inventory that arrives.
 */
import {
  asDesktopPlatform,
  type NmeaBridge,
  type WelcomeBridge,
} from '../../src/desktop-bridge/desktop-bridge.ts';
import type { NmeaInventory } from '../../src/instruments/feeds/feed-records.ts';
import { foundSentence, NOT_SAVED } from '../../src/instruments/feeds/found-words.ts';
import {
  asNetworkLook,
  asNmeaInventory,
  awaitsPick,
} from '../../src/instruments/feeds/inventory-checks.ts';
import { desktopWordsFor } from '../../src/site/device/host-words.ts';
import { writePreference } from '../../src/site/preferences/preference-store.ts';
import { PREFERENCES } from '../../src/site/preferences/table.ts';
import { NETWORK_LOOK_WORDS, networkLookOutcome } from '../src/instruments/network-look-words.ts';
import { button, element, write, writeOrHide } from './page-elements.ts';
import { FIRST_RUN_INSTRUMENT_WORDS, FIRST_RUN_WORDS } from './welcome/first-run-words.ts';

/** The first-run page: what the application is for, the location permission, found instruments. */

const FIRST_RUN_PICK = 'Pick to use';
/**
 * Handed to the browser as the timeout. When it runs out, the error is not a refusal, so the user
 * may try again.
 */
const LOCATION_MS = 20_000;

type Mark = 'idle' | 'ok' | 'blocked' | 'looking' | 'none';

/**
 * Everything is optional, since the page has to work with whatever the shell provides. The
 * platform is unknown until asDesktopPlatform has checked it.
 */
interface Bridge {
  platform?: unknown;
  welcome?: WelcomeBridge;
  nmea?: Partial<NmeaBridge>;
}
/**
 * The empty object lets the page draw its words without a shell; shellFor tells of the lack once a
 * button needs it.
 */
const bridge: Bridge = Reflect.get(globalThis, 'zuruDevivor') ?? {};
const platform = asDesktopPlatform(bridge.platform);
const words = FIRST_RUN_WORDS[platform];
const hostWords = desktopWordsFor(platform);
const instrumentWords = FIRST_RUN_INSTRUMENT_WORDS[platform];

const allow = button('allow');
const settings = button('settings');
const proceed = button('continue');
const locationPill = element('location-pill');
const result = element('result');

write('product-name', hostWords.productName);
write('location-prompt', words.locationPrompt);
write('location-hardware', words.locationHardware);
write('location-method', words.locationMethod);
write(
  'location-later',
  `You can change location access later in ${hostWords.locationPermissionHome}.`,
);
// This label is also used by openSettings to build its sentence when there is no shell.
settings.textContent = words.openLocationSettings;

allow.addEventListener('click', askForPosition);
settings.addEventListener('click', openSettings);
proceed.addEventListener('click', goToChart);
const { nmea } = bridge;
// Instruments and the network look are offered independently: a bridge may have either one without
// the other.
if (nmea?.automatic === true && nmea.inventory) showInstruments(nmea);
if (nmea?.lookOnNetwork) offerLook(nmea.lookOnNetwork);

/**
 * One row for each stage of the location request: text and mark of the pill, mark of the result
 * line, whether the settings button shows, and whether Allow can be pressed. After a success Allow
 * stays disabled; after a refusal both buttons can be used.
 */
const LOCATION_STATES = {
  asking: { pill: 'ASKING…', pillMark: 'idle', mark: 'none', settings: false, allow: false },
  ok: { pill: 'ON', pillMark: 'ok', mark: 'ok', settings: false, allow: false },
  blocked: { pill: 'BLOCKED', pillMark: 'blocked', mark: 'blocked', settings: true, allow: true },
  retry: { pill: 'NOT YET ASKED', pillMark: 'idle', mark: 'none', settings: false, allow: true },
} as const;

function setState(state: keyof typeof LOCATION_STATES, sentence: string): void {
  const look = LOCATION_STATES[state];
  locationPill.textContent = look.pill;
  locationPill.dataset.state = look.pillMark;
  settings.hidden = !look.settings;
  allow.disabled = !look.allow;
  // The label is changed only here and never set back, so it stays "Try again" through later
  // states.
  if (state === 'retry') allow.textContent = 'Try again';
  say(look.mark, sentence);
}

function askForPosition(): void {
  // Comes before the request, so that an answer, however quick, is written over the waiting state
  // and not the other way round.
  setState('asking', words.locationWaiting);
  navigator.geolocation.getCurrentPosition(
    ({ coords }) => {
      // The chart shows it as long as no instrument does.
      writePreference(PREFERENCES.ownPosition, true);
      setState('ok', `Position available, accurate to about ${Math.round(coords.accuracy)} m.`);
    },
    ({ code, PERMISSION_DENIED }) =>
      code === PERMISSION_DENIED
        ? setState('blocked', words.locationBlocked)
        : setState('retry', words.locationRetry),
    { enableHighAccuracy: true, timeout: LOCATION_MS, maximumAge: 0 },
  );
}

async function openSettings(): Promise<void> {
  // The button's label becomes part of the sentence: "Open System Settings" gives "could not open
  // system settings".
  const shell = shellFor((settings.textContent ?? '').toLowerCase());
  const answer = await shell?.openLocationSettings();
  // Without a shell the answer is undefined, and this returns too, because shellFor has already
  // said what is wrong.
  if (answer?.status !== 'error') return;
  // The button goes away after a failure, until a new refusal brings it back through setState.
  settings.hidden = true;
  say(
    'blocked',
    answer.code === 'NoLocationSettings'
      ? `${words.locationBlocked} DUDAriva cannot open that for you on this desktop.`
      : `DUDAriva could not open your location settings: ${answer.message}`,
  );
}

async function goToChart(): Promise<void> {
  const shell = shellFor('continue to the chart');
  if (!shell) return;
  // Prevents a second request while the first is under way. Only an error enables the button
  // again.
  proceed.disabled = true;
  // When it succeeds, this page is gone.
  const answer = await shell.complete();
  if (answer.status === 'ok') return;
  proceed.disabled = false;
  say('blocked', `DUDAriva could not continue to the chart: ${answer.message}`);
}

/** What answers this page's own requests; without it the page says so. */
function shellFor(action: string): WelcomeBridge | null {
  if (bridge.welcome) return bridge.welcome;
  say(
    'blocked',
    `DUDAriva could not ${action}: this build's desktop shell did not provide window.zuruDevivor.welcome. Reinstall DUDAriva, or report this build as broken.`,
  );
  return null;
}

function say(mark: Mark, sentence: string): void {
  result.dataset.state = mark;
  result.textContent = sentence;
}

function showInstruments({ inventory, subscribeInventory, pick }: Partial<NmeaBridge>): void {
  element('instruments-network').hidden = true;
  writeOrHide('instruments-usb', instrumentWords.usbOnce);
  // Once the subscription has delivered, the answer to the single request below is dropped, as it
  // could be older than what is shown. Subscribing comes first so that no news is missed while
  // that request is under way.
  let pushed = false;
  subscribeInventory?.((news) => {
    pushed = true;
    renderFound(asNmeaInventory(news), pick);
  });
  renderFound(null, pick);
  // offerLook reads this flag later, to know whether there is a list that its words can point to.
  element('instruments-card').hidden = false;
  inventory?.()
    .then((answer) => {
      if (answer.status === 'ok' && !pushed) renderFound(asNmeaInventory(answer.value), pick);
    })
    // The list comes by itself as soon as something is found.
    .catch(() => {});
}

/**
 * Null is drawn like an inventory without sources. Rows are made only from an inventory's own
 * sources, so the non-null assertions inside the loop hold.
 */
function renderFound(inventory: NmeaInventory | null, pick: NmeaBridge['pick']): void {
  const sources = inventory?.sources ?? [];
  const rows = sources.map((source) => {
    const row = document.createElement('li');
    row.append(foundSentence(source, inventory!));
    if (pick && awaitsPick(inventory!, source)) row.append(' ', pickButton(source.id, pick));
    return row;
  });
  // Replaces all rows, and the old buttons with them. That is how a button left disabled by a
  // successful pick disappears.
  element('instruments-found').replaceChildren(...rows);
  element('instruments-none').hidden = sources.length > 0;
  write('instruments-pill', sources.length === 0 ? 'NONE YET' : `${sources.length} FOUND`);
  // One refused source is enough for the note, which appears once however many were refused. On
  // platforms whose note is null the line stays hidden.
  const refused = sources.some(({ reason }) => reason === 'refusedByOs');
  writeOrHide('instruments-refused', refused ? instrumentWords.refusedOnce : null);
}

const PICK_FAILED = 'DUDAriva could not pick that instrument. Nothing was changed; try again.';

/**
 * The button only sends the request; it never changes the list itself. A rejected call becomes
 * null and gets the general failure sentence, while "notSaved" has its own, because there the pick
 * is in use already.
 */
function pickButton(id: string, pick: NonNullable<NmeaBridge['pick']>): HTMLButtonElement {
  const made = document.createElement('button');
  made.type = 'button';
  made.textContent = FIRST_RUN_PICK;
  made.dataset.source = id;
  made.addEventListener('click', async () => {
    made.disabled = true;
    // The button works again.
    const answer = await pick({ id, picked: true }).catch(() => null);
    // When it succeeds, the list is drawn again.
    if (answer?.status === 'ok') return;
    made.disabled = false;
    say('blocked', answer?.code === 'notSaved' ? NOT_SAVED : PICK_FAILED);
  });
  return made;
}

function offerLook(lookOnNetwork: NonNullable<NmeaBridge['lookOnNetwork']>): void {
  const look = button('look-network');
  const line = element('network-result');
  look.textContent = NETWORK_LOOK_WORDS.button;
  look.hidden = false;
  writeOrHide('network-once', instrumentWords.networkOnce);
  look.addEventListener('click', async () => {
    look.disabled = true;
    line.hidden = false;
    line.dataset.state = 'looking';
    line.textContent = NETWORK_LOOK_WORDS.looking;
    // An error answer and a rejected call are both brought into the same failure shape, so
    // networkLookOutcome has one kind of failure to put into words.
    const answer = await lookOnNetwork().then(
      (given) =>
        given.status === 'ok' ? { look: asNetworkLook(given.value) } : { failure: given.message },
      (failure: unknown) => ({ failure: failure instanceof Error ? failure.message : '' }),
    );
    // Whether the instruments card is visible is read after the answer has come, not when the
    // button was pressed.
    const outcome = networkLookOutcome(answer, !element('instruments-card').hidden);
    line.dataset.state = outcome.kind === 'failed' ? 'blocked' : 'none';
    line.textContent = outcome.words;
    look.textContent = NETWORK_LOOK_WORDS.again;
    look.disabled = false;
  });
}
