import {
  type AdvertLoss,
  type HubAdvert,
  type HubAdvertiser,
  hubTxt,
} from '../networks/hub-advert.ts';
import { type FirewallVerdict, firewallVerdict } from './firewall-verdict.ts';
import type { FirewallTarget, WinHelperHolder } from './hub-win-helper.ts';

export type BlockRemoval =
  /** The verdict right after, or null when it wasn't told. */
  | { outcome: 'removed' | 'nothing-to-remove'; after: FirewallVerdict | null }
  | { outcome: 'unsupported'; rules: readonly string[] }
  | { outcome: 'cancelled' }
  | { outcome: 'failed' };

/** The firewall as the boat's server meets it. */
export interface HubFirewall {
  verdict(port: number): Promise<FirewallVerdict>;
  removeBlockRules(port: number): Promise<BlockRemoval>;
  addRule(port: number): Promise<'added' | 'cancelled' | 'failed'>;
}

export function winFirewall(
  holder: WinHelperHolder,
  program: string,
  parentWindow: () => Uint8Array | null,
): HubFirewall {
  const target = (port: number): FirewallTarget => ({
    program,
    port,
    parentWindow: parentWindow(),
  });
  return {
    async verdict(port) {
      return firewallVerdict(await holder.get().firewallStatus(program), port);
    },
    async removeBlockRules(port) {
      const removal = await holder.get().removeBlockRules(target(port));
      const { outcome, after } = removal;
      if (outcome === 'unsupported') return { outcome, rules: removal.rules };
      if (outcome === 'cancelled' || outcome === 'failed') return { outcome };
      return { outcome, after: after && firewallVerdict(after, port) };
    },
    async addRule(port) {
      return (await holder.get().addFirewallRule(target(port))).outcome;
    },
  };
}

/** Windows: the companion program announces, and replaces what it announced before. */
export class WinAdvertiser implements HubAdvertiser {
  readonly #holder: WinHelperHolder;

  constructor(holder: WinHelperHolder) {
    this.#holder = holder;
  }

  async advertise(advert: HubAdvert): Promise<void> {
    const { port, addresses } = advert;
    const request = { port, txt: hubTxt(advert), addresses };
    const { interfaces } = await this.#holder.get().advertise(request);
    if (interfaces === 0) throw new Error('the helper found no approved interface to advertise on');
  }

  async withdraw(): Promise<void> {
    await this.#holder.running()?.withdraw();
  }

  onGone(listener: (loss: AdvertLoss) => void): () => void {
    return this.#holder.onUnexpectedExit(() => listener('stopped'));
  }
}
