import { expect, it } from 'vitest';
import { fetchSurfaceVersions, surfaceVersionLabel } from './surface-versions.ts';

const SHA = 'b74cc24f3a5acdef595bf0e30ea442ddb05001a3';

it.each([
  [{ versions: { web: ' 0.4.0 ' }, sha: SHA }, '0.4.0', null],
  [{ sha: SHA, versions: { desktop: '1.2' } }, 'build b74cc24', '1.2'],
  [{ sha: 'b74cc2' }, null, null],
  ['not a stamp', null, null],
  [undefined, null, null],
])('a build stamp %j names the web and desktop versions %s and %s', async (stamp, web, desktop) => {
  const versions = await fetchSurfaceVersions(new AbortController().signal, async () =>
    stamp === undefined ? new Response('', { status: 404 }) : Response.json(stamp),
  );
  expect(surfaceVersionLabel('/mirl/web', versions)).toBe(web);
  expect(surfaceVersionLabel('/mirl/desktop', versions)).toBe(desktop);
  expect(surfaceVersionLabel('/mirl/iphone', versions)).toBeNull();
});
