// @vitest-environment happy-dom
import type { Map as RendererMap } from 'maplibre-gl';
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { newPackRecord } from '../../tiles/packs/pack-record.ts';
import { useNewPacks } from './use-new-packs.ts';

it('shows the charts on the device in the gaps that a lost line has left', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  const build = { buildId: 'b0', buildTag: 'a0', expectedBytes: 1, expectedSha256: null };
  const pack = newPackRecord({ region: 'NOAA_ENC', format: 'pmtiles', ...build }, 0);
  const refreshTiles = vi.fn();
  const map = { style: {}, getSource: () => ({}), refreshTiles } as object as RendererMap;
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
  expect(refreshTiles).not.toHaveBeenCalled();
  act(() => root.render(<Probe isCutOff />));
  expect(refreshTiles).toHaveBeenCalledExactlyOnceWith('NOAA_ENC');
  act(() => root.unmount());
  vi.unstubAllGlobals();
});
