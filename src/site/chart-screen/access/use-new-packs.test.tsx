// @vitest-environment happy-dom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { fakeRenderer } from '../../../lib/map/renderer.fixture.ts';
import { newPackRecord } from '../../tiles/packs/pack-record.ts';
import { useNewPacks } from './use-new-packs.ts';

it('shows the charts on the device in the gaps that a lost line has left', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const build = { buildId: 'b0', buildTag: 'a0', expectedBytes: 1, expectedSha256: null };
  const pack = newPackRecord({ region: 'NOAA_ENC', format: 'pmtiles', ...build }, 0);
  const { map, show, aborted, refreshed } = fakeRenderer({ NOAA_ENC: {} });
  Object.assign(map, { getSource: () => ({}) });
  show('NOAA_ENC', { 1: 'loaded', 2: 'loading' });
  function Probe({ isCutOff }: { isCutOff: boolean }) {
    useNewPacks(
      map,
      'NOAA_ENC',
      isCutOff
        ? { kind: 'pack', reason: 'no-network', pack, packs: [pack] }
        : { kind: 'network', reason: 'fresher-online', pack },
    );
    return null;
  }
  const root = createRoot(document.createElement('div'));
  act(() => root.render(<Probe isCutOff={false} />));
  expect(refreshed).toEqual([]);
  act(() => root.render(<Probe isCutOff />));
  expect(refreshed).toEqual([['NOAA_ENC', undefined]]);
  // What the dead line still owes would fail later, and take the new tile away.
  expect(aborted).toEqual(['2']);
  act(() => root.unmount());
  vi.unstubAllGlobals();
});
