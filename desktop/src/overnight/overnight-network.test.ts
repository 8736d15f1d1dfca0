/*
 * Feeds canned tool output to the cost probe, one table row for each system and situation, and
 * compares the whole reading. No real program is started: the runner looks the output up by
 * program name and fails when there is none. That makes a missing entry a case of its own, a tool
 * that can't be run.
 */
import { expect, it } from 'vitest';
import { probeCost } from './overnight-network.ts';

const unknown = { metered: null, constrained: null, basis: 'unknown' };
const reported = (metered: boolean, constrained: boolean | null) => ({
  metered,
  constrained,
  basis: 'reported',
});
const inferred = (metered: boolean) => ({ metered, constrained: null, basis: 'inferred' });

const ROUTE = { ip: 'default via 10.0.0.1 dev wlan0 proto dhcp\n' };
/**
 * The default route leaves through en0, which the listing calls Wi-Fi, so this set reads as
 * unmetered. Rows below replace one tool's output at a time.
 */
const MAC = {
  '/sbin/route': '   route to: default\n  interface: en0\n      flags: <UP>\n',
  '/usr/sbin/networksetup':
    'Hardware Port: Wi-Fi\nDevice: en0\n\nHardware Port: iPhone USB\nDevice: en7\n',
  '/usr/sbin/ipconfig': 'subnet_mask (ip): 255.255.255.0\nrouter (ip_mult): {10.0.0.1}\n',
};
/**
 * Both the router and the mask have to match for a lease to count as a phone's.
 */
const HOTSPOT = 'subnet_mask (ip): 255.255.255.240\nrouter (ip_mult): {172.20.10.1}\n';

// In the Windows rows the fields are plan, roaming, over the limit, near the limit and background
// restricted. `Fixed|False|False|False|False` is metered by its plan alone, `Unrestricted|True|…`
// by roaming alone.
it.each<[string, string, Record<string, string>, object]>([
  [
    'win32',
    'a plan with a limit',
    { 'powershell.exe': 'x\r\nFixed|False|False|False|False\r\n' },
    reported(true, false),
  ],
  [
    'win32',
    'roaming',
    { 'powershell.exe': 'Unrestricted|True|False|False|False' },
    reported(true, false),
  ],
  [
    'win32',
    'a limit that is near',
    { 'powershell.exe': 'Unrestricted|False|False|True|False' },
    reported(false, true),
  ],
  ['win32', 'an unknown plan', { 'powershell.exe': 'Unknown|False|True|True|True' }, unknown],
  [
    'win32',
    'an unknown plan abroad',
    { 'powershell.exe': 'Unknown|True|True|True|True' },
    { ...unknown, metered: true },
  ],
  ['win32', 'no network', { 'powershell.exe': 'NONE' }, unknown],
  ['linux', 'a guess', { ...ROUTE, nmcli: 'Yes (guessed)\n' }, inferred(true)],
  ['linux', 'a free network', { ...ROUTE, nmcli: 'no\n' }, reported(false, null)],
  ['linux', 'a word that says nothing', { ...ROUTE, nmcli: 'unknown\n' }, unknown],
  ['linux', 'no way out', { ip: '' }, unknown],
  ['darwin', 'the house', MAC, inferred(false)],
  ['darwin', 'a phone on the air', { ...MAC, '/usr/sbin/ipconfig': HOTSPOT }, inferred(true)],
  ['darwin', 'a phone on a cable', { ...MAC, '/sbin/route': 'interface: en7' }, inferred(true)],
  ['darwin', 'a lease without answer', { '/sbin/route': 'interface: en0' }, inferred(false)],
  ['plan9', 'anything', {}, unknown],
])('on %s, %s', async (system, _, outputs, expected) => {
  const run = async (program: string) => {
    // On darwin a missing lease or port listing still gives an inferred reading, since those two
    // failures are caught one by one.
    if (outputs[program] === undefined) throw new Error(`${program} can't be started`);
    return outputs[program];
  };
  expect(await probeCost(system, run)).toEqual(expected);
});
