import { readdir, readFile } from 'node:fs/promises';
import * as v from 'valibot';
import type { CanInterfaceInfo } from '../../../../src/instruments/feeds/feed-records.ts';
import {
  eachOf,
  eachOfList,
  finite,
  orNull,
  readerOf,
  record,
} from '../../../../src/lib/schema.ts';
import { parseJson } from '../../../../src/lib/unknown-values.ts';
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
  const links = readLinks(parseJson(await describeLinks(around.run))) ?? [];
  return names.map((name) => links.find((link) => link.name === name) ?? { ...UNKNOWN, name });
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

const linkDetails = record({
  bittiming: orNull(record({ bitrate: orNull(finite) })),
  ctrlmode: orNull(eachOfList(v.string())),
  state: orNull(v.string()),
  berr_counter: orNull(record({ tx: finite, rx: finite })),
});

/** A CAN link as the system's program tells of it. */
const canLink = v.pipe(
  record({
    ifname: v.string(),
    link_type: v.literal('can'),
    flags: eachOf(v.string()),
    linkinfo: orNull(record({ info_kind: orNull(v.string()), info_data: orNull(linkDetails) })),
  }),
  v.transform(({ ifname, flags, linkinfo }): CanInterfaceInfo => {
    const kind = linkinfo?.info_kind ?? null;
    const { bittiming, ctrlmode, state = null, berr_counter = null } = linkinfo?.info_data ?? {};
    const usual = state === null ? null : 'normal';
    return {
      name: ifname,
      kind,
      virtual: kind === 'vcan' || kind === 'vxcan',
      up: flags.includes('UP'),
      bitrate: bittiming?.bitrate ?? null,
      mode: ctrlmode ? (ctrlmode.includes('LISTEN-ONLY') ? 'listenOnly' : 'normal') : usual,
      state,
      errors: berr_counter,
    };
  }),
);
const readLinks = readerOf(eachOf(canLink));
