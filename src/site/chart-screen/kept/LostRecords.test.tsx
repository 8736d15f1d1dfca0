// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { forceCloseDatabase } from 'fake-indexeddb';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { type ChartScreen, ChartScreenProvider } from '../../chart-frame/chart-screen.ts';
import { createLocalWaypoint } from '../../marks/waypoint-actions.ts';
import { webPlatform as platform } from '../../storage/platform.ts';
import { LostRecords } from './LostRecords.tsx';

it('says so when the browser throws the records away under an open chart', async () => {
  const opening = vi.spyOn(IDBFactory.prototype, 'open');
  await createLocalWaypoint(platform, 'ann', { name: 'Reef', lat: 42, lon: -71 });
  const page = document.createElement('div');
  const root = createRoot(page);
  root.render(
    <ChartScreenProvider value={{ userId: 'ann' } as ChartScreen}>
      <LostRecords />
    </ChartScreenProvider>,
  );
  await vi.waitFor(() => expect(Object.keys(localStorage).join()).toContain('kept'));

  await platform.records.clear('waypoint');
  forceCloseDatabase(opening.mock.results[0]!.value.result);
  await vi.waitFor(() => expect(page.textContent).toContain('1 mark'));
  root.unmount();
});
