// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { writePreference } from '../../preferences/preference-store.ts';
import { PREFERENCES } from '../../preferences/table.ts';
import { hostPlatform } from '../../storage/host-platform.ts';
import { newPackRecord } from '../../tiles/packs/pack-record.ts';
import { PackStore } from '../../tiles/packs/pack-store.ts';
import { type ChartOrigin, useChartOrigin } from './use-chart-origin.ts';

it('goes back to online charts when there are none on the device, not when nobody can look', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  writePreference(PREFERENCES.offlineRender, true);
  const look = vi.spyOn(hostPlatform.records, 'getAll').mockRejectedValueOnce(new Error('full'));
  let origin!: ChartOrigin;
  const Probe = () => {
    origin = useChartOrigin('u', 'NOAA_ENC');
    return null;
  };
  const root = createRoot(document.createElement('div'));
  const until = (check: () => void) =>
    vi.waitFor(async () => {
      await act(() => new Promise<void>((resolve) => setTimeout(resolve, 20)));
      check();
    });
  await act(async () => root.render(<Probe />));
  await until(() => expect(look).toHaveBeenCalled());
  expect([origin.drawsOffline, origin.fellBack]).toEqual([true, false]);

  const build = { region: 'NOAA_ENC', buildId: 'b', buildTag: 'b', format: 'pmtiles' } as const;
  const pack = newPackRecord({ ...build, expectedBytes: 1, expectedSha256: null }, 0);
  const store = new PackStore(hostPlatform);
  await act(() => store.put('u', { ...pack, state: 'ready' }));
  await until(() => expect(origin.packAboard).toBe(true));
  await act(() => store.removeById('u', pack.id));
  await until(() => expect([origin.drawsOffline, origin.tellsFallBack]).toEqual([false, true]));
  act(() => root.unmount());
});
