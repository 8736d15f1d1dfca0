import type { HostPlatform } from '../storage/platform.ts';

/** Work that was ended has tried to go on. */
export class WorkEndedError extends Error {
  override name = 'WorkEndedError';

  constructor() {
    super('This work was ended.');
  }
}

/** The platform for work that may be ended: from then on nothing of it is stored, removed or sent. */
export function endablePlatform(platform: HostPlatform): {
  platform: HostPlatform;
  end(): void;
} {
  const { records, kv, net } = platform;
  let hasEnded = false;
  const unlessEnded =
    <Given extends unknown[], Answer>(act: (...given: Given) => Promise<Answer>) =>
    async (...given: Given): Promise<Answer> => {
      if (hasEnded) throw new WorkEndedError();
      return act(...given);
    };
  return {
    platform: {
      ...platform,
      records: {
        ...records,
        put: unlessEnded(records.put),
        putMany: unlessEnded(records.putMany),
        change: (namespace, key, edit) => unlessEnded(() => records.change(namespace, key, edit))(),
        changeMany: unlessEnded(records.changeMany),
        remove: unlessEnded(records.remove),
        clear: unlessEnded(records.clear),
      },
      kv: { ...kv, set: unlessEnded(kv.set), remove: unlessEnded(kv.remove) },
      net: { ...net, request: unlessEnded(net.request) },
    },
    end() {
      hasEnded = true;
    },
  };
}
