import { expect, it } from 'vitest';
import type { DiscoveryResult } from '../../../src/instruments/feeds/feed-records.ts';
import { UserSearch } from './user-search.ts';

it('searches once at a time, and answers early when it is stopped', async () => {
  const result = { ended: 'stopped' } as DiscoveryResult;
  const search = new UserSearch(() => {
    let stop = () => {};
    const run = () =>
      new Promise<DiscoveryResult>((resolve) => {
        stop = () => resolve(result);
      });
    return { run, stop: () => stop() };
  });
  search.stop();
  for (const _time of ['first', 'second']) {
    const running = search.run();
    expect(await search.run()).toMatchObject({ status: 'error', code: 'busy' });
    search.stop();
    expect(await running).toEqual({ status: 'ok', value: result });
  }
});
