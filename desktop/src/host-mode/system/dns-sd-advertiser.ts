import type { ChildProcess } from 'node:child_process';
import { Listeners } from '../../../../src/lib/listeners.ts';
import {
  type AdvertLoss,
  type CarryingInterface,
  type HubAdvert,
  type HubAdvertiser,
  SERVICE_TYPE,
  txtStrings,
} from '../networks/hub-advert.ts';

const DNS_SD = '/usr/bin/dns-sd';
/** The user didn't let this application speak to the local network. */
const DNS_SD_POLICY_DENIED = -65_570;

export interface DnsSdEffects {
  spawn(file: string, args: readonly string[]): ChildProcess;
  interfacesOf(addresses: readonly string[]): readonly CarryingInterface[];
}

/** macOS: one process of the system's own tool announces on each interface while it runs. */
export class DnsSdAdvertiser implements HubAdvertiser {
  readonly #effects: DnsSdEffects;
  readonly #gone = new Listeners<AdvertLoss>();
  readonly onGone = this.#gone.add;
  #processes: readonly ChildProcess[] = [];

  constructor(effects: DnsSdEffects) {
    this.#effects = effects;
  }

  async advertise(advert: HubAdvert): Promise<void> {
    await this.withdraw();
    const indexes = this.#effects.interfacesOf(advert.addresses).map(({ index }) => index);
    if (indexes.length === 0 || !indexes.every((index) => index !== null)) {
      throw new Error('an approved interface has no index to advertise on');
    }
    const commands = indexes.map((index) => dnsSdArgs(index, advert));
    this.#processes = commands.map((args) => this.#run(args));
  }

  async withdraw(): Promise<void> {
    const ended = this.#processes;
    this.#processes = [];
    for (const child of ended) child.kill();
  }

  #run(args: readonly string[]): ChildProcess {
    const child = this.#effects.spawn(DNS_SD, args);
    let unfinished = '';
    child.stdout?.setEncoding('utf8').on('data', (text: string) => {
      const lines = (unfinished + text).split('\n');
      unfinished = lines.pop() ?? '';
      for (const line of lines) {
        const error = dnsSdError(line);
        if (error !== null)
          this.#lose(child, error === DNS_SD_POLICY_DENIED ? 'denied' : 'stopped');
      }
    });
    child.on('exit', () => this.#lose(child, 'stopped'));
    child.on('error', () => this.#lose(child, 'stopped'));
    return child;
  }

  /** An announcement that is missing on one network is ended on all, and told of once. */
  #lose(child: ChildProcess, loss: AdvertLoss): void {
    if (!this.#processes.includes(child)) return;
    void this.withdraw();
    this.#gone.tell(loss);
  }
}

export function dnsSdArgs(index: number, advert: HubAdvert): string[] {
  if (!Number.isInteger(index) || index <= 0)
    throw new RangeError(`not an interface index: ${index}`);
  const service = [advert.name, SERVICE_TYPE, 'local', String(advert.port)];
  return ['-i', String(index), '-R', ...service, ...txtStrings(advert)];
}

const NAME_IN_USE = -65_548;

/** The number of the error that a line of the tool tells of; null for any other line. */
export function dnsSdError(line: string): number | null {
  const said = line.trimEnd();
  if (said.endsWith(': Name in use, please choose another')) return NAME_IN_USE;
  const [, number] = /(?:: Error |DNSService call failed )([+-]?\d+)/.exec(said) ?? [];
  return number === undefined ? null : Number(number);
}
