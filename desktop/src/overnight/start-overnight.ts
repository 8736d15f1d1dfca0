import { join } from 'node:path';
import { err, ok } from '../../../src/desktop-bridge/bridge-result.ts';
import { OVERNIGHT_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import type { Shell, ShellWindow } from '../../shell/shell.ts';
import { broadcast } from '../channels/broadcast.ts';
import { answerAll, type HandlersOf } from '../channels/page-handlers.ts';
import type { DesktopFiles } from '../chart-store/files.ts';
import { StateFile } from '../profile/state-file.ts';
import { OvernightQueue } from './overnight.ts';
import { GrantAgent, overnightAcceptsUrl } from './overnight-grants.ts';
import { defaultCostProbe } from './overnight-network.ts';

const STATE_FILE = 'overnight-queue.json';
const LONGEST_TEXT = 200;
const LONGEST_NOTE = 400;

export interface OvernightDownloads {
  handlers: HandlersOf<typeof OVERNIGHT_CHANNELS>;
  keepPaths(): string[];
  /** A page that goes elsewhere lends its account no longer. */
  follow(window: ShellWindow): void;
}

interface Surroundings {
  profile: string;
  files: DesktopFiles;
  /** The pattern of the hosts that serve packs. */
  packStores: string;
}

/** Opens the queue of the downloads that the application makes by itself. */
export async function startOvernight(
  shell: Pick<Shell, 'application' | 'power' | 'windows'>,
  { profile, files, packStores }: Surroundings,
): Promise<OvernightDownloads> {
  const { application, power } = shell;
  const state = new StateFile(join(profile, STATE_FILE));
  const agent = new GrantAgent((isAttached) => void queue.setAppAttached(isAttached));
  const queue = new OvernightQueue({
    files,
    fetch,
    power: { isOnBattery: () => power.onBattery() },
    network: { isOnline: () => power.isOnline(), cost: defaultCostProbe() },
    keepAwake: () => power.keepAwake('Charts are being downloaded'),
    store: {
      load: async () => parseJson(await state.read()),
      save: (queued) => state.write(JSON.stringify(queued)),
    },
    grant: (job) => agent.askForGrant(job),
    acceptsUrl: overnightAcceptsUrl(packStores, application),
    notify: (snapshot) => broadcast(shell, OVERNIGHT_CHANNELS.changed, snapshot),
    now: Date.now,
  });
  power.on('supply-changed', () => void queue.refresh());
  power.on('suspend', () => void queue.suspend());
  power.on('resume', () => void queue.wakeUp());
  application.on('quit-begins', () => queue.dispose());
  await queue.start();
  return {
    handlers: handlersOf(queue, agent),
    keepPaths: () => queue.keepPaths(),
    follow(window) {
      window.page.on('navigation-starts', ({ mainFrame, sameDocument }) => {
        if (mainFrame && !sameDocument) agent.detach(window.page);
      });
    },
  };
}

const BUNDLE = /^[\w-]{1,64}$/;

const handlersOf = (
  queue: OvernightQueue,
  agent: GrantAgent,
): HandlersOf<typeof OVERNIGHT_CHANNELS> => ({
  [OVERNIGHT_CHANNELS.snapshot]: () => ok(queue.snapshot()),
  [OVERNIGHT_CHANNELS.enqueue]: async (_, order) => {
    const userId = order.userId.slice(0, LONGEST_TEXT);
    if (!BUNDLE.test(order.bundle) || userId === '') {
      return err('OvernightInputError', 'not a bundle id');
    }
    return ok(await queue.enqueue({ ...order, userId }));
  },
  [OVERNIGHT_CHANNELS.pause]: async (_, id) => ok(await queue.pause(id)),
  [OVERNIGHT_CHANNELS.resume]: async (_, id) => ok(await queue.resume(id)),
  [OVERNIGHT_CHANNELS.cancel]: async (_, id) => ok(await queue.cancel(id)),
  [OVERNIGHT_CHANNELS.setWindow]: async (_, window) => ok(await queue.setWindow(window)),
  [OVERNIGHT_CHANNELS.settle]: async (_, { id, ok: isSound, note }) => {
    const words = typeof note === 'string' ? note.slice(0, LONGEST_NOTE) : null;
    return ok(await queue.settle(id, isSound, words));
  },
  [OVERNIGHT_CHANNELS.attach]: (sender, userId) => agent.attach(sender, userId),
  [OVERNIGHT_CHANNELS.detach]: ({ page }) => agent.detach(page),
  [OVERNIGHT_CHANNELS.grantReply]: (sender, reply) => {
    agent.reply(sender, reply);
    return ok(null);
  },
});

/** A self-check run downloads nothing. */
export const HARNESS_OVERNIGHT: OvernightDownloads = {
  handlers: {
    ...answerAll(OVERNIGHT_CHANNELS, notStarted),
    [OVERNIGHT_CHANNELS.attach]: () => {},
    [OVERNIGHT_CHANNELS.detach]: () => {},
  },
  keepPaths: () => [],
  follow: () => {},
};

function notStarted() {
  return err('OvernightNotStarted', 'no downloads are started in a harness run');
}
