import { afterEach, expect, it, vi } from 'vitest';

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
  expect(said).toContain("Include this app's boats");
  expect(said.filter((text) => /browser|site data|private window/i.test(text))).toEqual([]);
});
