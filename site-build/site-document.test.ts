import { expect, it } from 'vitest';
import { needSettings } from './site-document.ts';

it('refuses a site in a folder of another one, where no page would find its files', () => {
  const check = (SITE_ORIGIN: string) => () => needSettings({ SITE_KIND: 'local', SITE_ORIGIN });
  expect(check('https://club.example/charts')).toThrow('SITE_ORIGIN');
  expect(check('https://charts.club.example/')).not.toThrow();
});
