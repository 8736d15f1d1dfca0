// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it, vi } from 'vitest';
import { webPlatform } from '../storage/platform.ts';
import { loadChartVisibility } from './chart-visibility.ts';
import { ShownItems } from './shown-items.ts';

it('is one memory for all tabs of an account, also when both change it at once', async () => {
  const tabs = [new ShownItems(webPlatform, 'ann'), new ShownItems(webPlatform, 'ann')] as const;
  const ends = tabs.map((tab) => tab.start());
  const [one, other] = tabs;
  one.change((kept) => kept.setAll(false, 'mark'));
  other.toggle('r', 'route');
  one.show(['a'], 'mark');
  const seen = () =>
    tabs.map((tab) => {
      const shown = tab.get();
      return [shown.isVisible('r', 'route'), ...shown.visible(['a', 'b'], 'mark')].join();
    });
  await vi.waitFor(() => expect(seen()).toEqual(['true,a', 'true,a']));
  expect((await loadChartVisibility(webPlatform, 'ben')).isVisible('b', 'mark')).toBe(true);
  other.forget(['r'], 'route');
  await vi.waitFor(() => expect(seen()).toEqual(['false,a', 'false,a']));
  for (const end of ends) end();
});
