import { readdir, readFile } from 'node:fs/promises';
import type { CanInterfaceInfo } from '../../../../src/instruments/feeds/feed-records.ts';
import {
  asRecord,
  finiteOrNull,
  listOf,
  membersOf,
  parseJson,
  textOrNull,
} from '../../../../src/lib/unknown-values.ts';
import { readCanInterfaceName } from '../records/nmea-source.ts';
import { type CommandRunner, runCommand } from './run-command.ts';

const INTERFACES = '/sys/class/net';
/** The kernel's number for the link type CAN. */
const CAN_LINK_TYPE = 280;
const INTERFACE_IS_UP = 1;

/** A desktop session's search path often lacks the folders of system programs. */
const IP_PROGRAMS = ['ip', '/usr/bin/ip', '/bin/ip', '/usr/sbin/ip', '/sbin/ip'];

export interface InterfaceSurroundings {
  list(folder: string): Promise<string[]>;
  read(file: string): Promise<string>;
  run: CommandRunner;
}

const system: InterfaceSurroundings = {
  list: readdir,
  read: (file) => readFile(file, 'utf8'),
  run: runCommand,
};

export interface CanLink {
  name: string;
  up: boolean;
}

/** The CAN interfaces, and whether each is up. Empty when they can't be listed. */
export async function canLinks({ list, read } = system): Promise<CanLink[]> {
  const names = await canNames({ list, read });
  return Promise.all(
    names.map(async (name) => {
      // Unplugged since it was listed.
      const flags = await read(`${INTERFACES}/${name}/flags`).catch(() => '');
      const bits = Number.parseInt(flags.trim(), 16);
      // Without its flags, only reading it can tell.
      return { name, up: Number.isNaN(bits) || (bits & INTERFACE_IS_UP) !== 0 };
    }),
  );
}

/** The CAN interfaces with what the system says about each. */
export async function listCanInterfaces(around = system): Promise<CanInterfaceInfo[]> {
  const names = await canNames(around);
  if (names.length === 0) return [];
  const details = parseIpLinkJson(await describeLinks(around.run));
  return names.map((name) => details.get(name) ?? { ...UNKNOWN, name });
}

async function canNames({ list, read }: Omit<InterfaceSurroundings, 'run'>): Promise<string[]> {
  // A system without that folder has no such interface.
  const names = await list(INTERFACES).catch(() => []);
  const isCan = await Promise.all(
    names.map(async (name) => {
      if (!readCanInterfaceName(name).ok) return false;
      // Unplugged since it was listed.
      const type = await read(`${INTERFACES}/${name}/type`).catch(() => '');
      return Number(type.trim()) === CAN_LINK_TYPE;
    }),
  );
  return names.filter((_, index) => isCan[index]).sort();
}

async function describeLinks(run: CommandRunner): Promise<string | null> {
  for (const program of IP_PROGRAMS) {
    // The next program may be there; without any, reading an interface tells.
    const output = await run(program, ['-details', '-json', 'link', 'show']).catch(() => null);
    if (output !== null) return output;
  }
  return null;
}

const UNKNOWN: Omit<CanInterfaceInfo, 'name'> = {
  kind: null,
  virtual: false,
  up: false,
  bitrate: null,
  mode: null,
  state: null,
  errors: null,
};

/** What the system's program says about CAN links, by name. */
function parseIpLinkJson(text: string | null): Map<string, CanInterfaceInfo> {
  const links = new Map<string, CanInterfaceInfo>();
  for (const link of listOf(parseJson(text)).map(membersOf)) {
    const named = readCanInterfaceName(link.ifname);
    if (link.link_type !== 'can' || !named.ok) continue;
    const info = membersOf(link.linkinfo);
    const data = membersOf(info.info_data);
    const kind = textOrNull(info.info_kind);
    links.set(named.name, {
      name: named.name,
      kind,
      virtual: kind === 'vcan' || kind === 'vxcan',
      up: listOf(link.flags).includes('UP'),
      bitrate: finiteOrNull(membersOf(data.bittiming).bitrate),
      mode: modeOf(data),
      state: textOrNull(data.state),
      errors: errorsOf(data.berr_counter),
    });
  }
  return links;
}

function modeOf({ ctrlmode, state }: Readonly<Record<string, unknown>>): CanInterfaceInfo['mode'] {
  if (Array.isArray(ctrlmode)) return ctrlmode.includes('LISTEN-ONLY') ? 'listenOnly' : 'normal';
  return typeof state === 'string' ? 'normal' : null;
}

function errorsOf(value: unknown): CanInterfaceInfo['errors'] {
  const tx = finiteOrNull(asRecord(value)?.tx);
  const rx = finiteOrNull(asRecord(value)?.rx);
  return tx === null || rx === null ? null : { tx, rx };
}
