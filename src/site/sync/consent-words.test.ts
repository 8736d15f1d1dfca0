/*
 * Holds the consent texts against the platform they are shown on and against the columns that are
 * uploaded. The text modules are imported inside the tests, because static imports would be
 * evaluated before the global is stubbed. Modules stay cached within a test file, so in a full run
 * the second test reads the texts loaded under the first one's stub.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { WAYPOINT_COLUMNS } from '../marks/waypoint-columns.ts';
import { ROUTE_COLUMNS } from '../routes/route-columns.ts';

afterEach(() => vi.unstubAllGlobals());

it('asks nobody at a desktop application about a browser', async () => {
  const names = ['read', 'readRange', 'size', 'write', 'remove', 'exists'];
  const files = Object.fromEntries(names.map((name) => [name, () => {}]));
  vi.stubGlobal('zuruDevivor', { kind: 'desktop', platform: 'linux', files });
  const { WAYPOINT_CONSENT_COPY } = await import('./waypoint-consent-words.ts');
  const { ROUTE_CONSENT_COPY } = await import('./route-consent-words.ts');
  const { SettingsConsentCopy } = await import('./settings/settings-consent-words.ts');
  const said = [WAYPOINT_CONSENT_COPY, ROUTE_CONSENT_COPY, SettingsConsentCopy].flatMap((table) =>
    Object.values<string>(table),
  );
  // Proves that the desktop wording was loaded, so that the empty result below means something.
  expect(said).toContain("Include this app's boats");
  expect(said.filter((text) => /browser|site data|private window/i.test(text))).toEqual([]);
});

/** How the consent speaks of each column. A new one needs new words, and they a new version. */
const MARKS: Record<keyof typeof WAYPOINT_COLUMNS, string> = {
  name: "each saved waypoint's name",
  lat: 'latitude',
  lon: 'longitude',
  note: 'any note you wrote on it',
};
const ROUTES: Record<keyof typeof ROUTE_COLUMNS, string> = {
  name: 'the name you gave each route',
  waypointIds: 'the ordered list of which of your marks it points at',
};

it('tells of every column that leaves the device', async () => {
  const { WAYPOINT_CONSENT_COPY } = await import('./waypoint-consent-words.ts');
  const { ROUTE_CONSENT_COPY } = await import('./route-consent-words.ts');
  // The types demand a phrase for each column, but Vitest doesn't check types. This comparison
  // does so at run time, and it also requires the same order of keys.
  expect(Object.keys(MARKS)).toEqual(Object.keys(WAYPOINT_COLUMNS));
  expect(Object.keys(ROUTES)).toEqual(Object.keys(ROUTE_COLUMNS));
  for (const words of Object.values(MARKS))
    expect(WAYPOINT_CONSENT_COPY.whatLeaves).toContain(words);
  for (const words of Object.values(ROUTES)) expect(ROUTE_CONSENT_COPY.whatLeaves).toContain(words);
});
