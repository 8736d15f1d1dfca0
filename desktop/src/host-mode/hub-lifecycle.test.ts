import { randomBytes } from 'node:crypto';
import { expect, it } from 'vitest';
import { describeCause, type HostState } from './host-state.ts';
import { createHubIdentity, type HubIdentity } from './hub-identity.ts';
import { HostLifecycle } from './hub-lifecycle.ts';
import type { AdvertLoss } from './networks/hub-advert.ts';
import type { FirewallVerdict } from './system/firewall-verdict.ts';
import type { BlockRemoval } from './system/hub-win-host.ts';

interface Scene {
  verdicts?: FirewallVerdict[];
  removal?: BlockRemoval;
  rule?: 'added' | 'cancelled';
  addresses?: string[];
  takenPort?: number;
  canAdvertise?: boolean;
  /** Addresses at which nobody can listen yet. */
  notReady?: Set<string>;
}

function trial(scene: Scene = {}) {
  const { verdicts, addresses = ['192.168.1.2'], canAdvertise = true, notReady } = scene;
  const log: string[] = [];
  const open = new Set<string>();
  const timers: (() => void)[] = [];
  let starts = 0;
  let [identity, current] = [
    createHubIdentity({ now: 0, random: randomBytes }) as HubIdentity,
    addresses,
  ];
  let tellNetworks = (_: readonly string[]) => {};
  let tellLoss = (_: AdvertLoss) => {};
  const lifecycle = new HostLifecycle({
    firewall: verdicts
      ? {
          verdict: async () => verdicts.shift() ?? 'allowed',
          addRule: async () => scene.rule ?? 'added',
          removeBlockRules: async () => scene.removal ?? { outcome: 'removed', after: null },
        }
      : null,
    advertiser: {
      async advertise({ port, addresses: on }) {
        if (!canAdvertise) throw new Error('no responder');
        log.push(`advertise ${on.join()} ${port}`);
      },
      withdraw: async () => void log.push('withdraw'),
      onGone: (listener) => {
        tellLoss = listener;
        return () => {};
      },
    },
    networks: {
      current: () => current,
      subscribe: (listener) => {
        tellNetworks = listener;
        return () => {};
      },
    },
    server: {
      async start({ port }, on) {
        if (port === scene.takenPort)
          throw Object.assign(new Error('taken'), { code: 'EADDRINUSE' });
        const bound = port || 40_000;
        const serveOn = async (next: readonly string[]) => {
          open.clear();
          for (const address of next) if (!notReady?.has(address)) open.add(`${address}:${bound}`);
        };
        await serveOn(on);
        starts += 1;
        return {
          port: bound,
          serveOn,
          served: () => [...open].map((name) => name.replace(/:\d+$/, '')),
          close: async () => open.clear(),
        };
      },
    },
    identities: {
      load: () => identity,
      save: (next) => {
        identity = next;
      },
    },
    setTimer: (action) => void timers.push(action),
    log: (line) => void log.push(line),
  });
  const phases: HostState['phase'][] = [];
  lifecycle.subscribe(({ phase }) => void phases.push(phase));
  return {
    lifecycle,
    phases,
    log,
    open,
    timers,
    identity: () => identity,
    starts: () => starts,
    settled: () => new Promise((resolve) => setTimeout(resolve)),
    network(next: string[]) {
      current = next;
      tellNetworks(next);
    },
    lose: (loss: AdvertLoss) => tellLoss(loss),
  };
}

it.each<[string, Scene, HostState['phase'][], object]>([
  ['no firewall', {}, ['serving'], {}],
  ['no network yet', { addresses: [] }, ['waiting-for-network'], {}],
  ['an allowed port', { verdicts: ['allowed'] }, ['checking-firewall', 'serving'], {}],
  [
    'a rule to add',
    { verdicts: ['needs-rule'] },
    ['checking-firewall', 'asking', 'serving'],
    { advertising: 'on' },
  ],
  [
    'a cancelled question',
    { verdicts: ['needs-rule'], rule: 'cancelled' },
    ['checking-firewall', 'asking', 'stopped'],
    { reason: { why: 'cancelled' } },
  ],
  [
    'a managed firewall',
    { verdicts: ['managed'] },
    ['checking-firewall', 'stopped'],
    { reason: { why: 'managed' } },
  ],
  [
    'a port that is taken, and a new one that is blocked',
    { takenPort: 7347, verdicts: ['allowed', 'needs-rule'] },
    ['checking-firewall', 'stopped'],
    { reason: { why: 'port-moved', port: 40_000 } },
  ],
  ['no responder', { canAdvertise: false }, ['serving', 'serving'], { advertising: 'failed' }],
])('turns on with %s', async (_, scene, phases, state) => {
  const host = trial(scene);
  await host.lifecycle.turnOn();
  expect(host.phases).toEqual(phases);
  expect(host.lifecycle.state).toMatchObject(state);
  expect(host.open.size).toBe(phases.at(-1) === 'serving' ? 1 : 0);
  await host.lifecycle.turnOff();
  expect([host.lifecycle.state.phase, host.open.size]).toEqual(['off', 0]);
});

it.each<[BlockRemoval, FirewallVerdict[], object]>([
  [{ outcome: 'removed', after: 'allowed' }, [], { phase: 'serving' }],
  [{ outcome: 'removed', after: null }, ['needs-rule'], { phase: 'serving' }],
  [{ outcome: 'removed', after: 'blocked' }, [], { reason: { why: 'still-blocked' } }],
  [{ outcome: 'unsupported', rules: ['a'] }, [], { reason: { why: 'unsupported', rules: ['a'] } }],
  [{ outcome: 'cancelled' }, [], { reason: { why: 'cancelled' } }],
])('goes on after %j', async (removal, verdicts, state) => {
  const { lifecycle } = trial({ verdicts: ['blocked', ...verdicts], removal });
  await lifecycle.turnOn();
  expect(lifecycle.state.phase).toBe('explain-block');
  await lifecycle.removeBlock();
  expect(lifecycle.state).toMatchObject(state);
});

it('serves on the networks that are approved now, at the port that it moved to', async () => {
  const host = trial({ takenPort: 7347 });
  await host.lifecycle.turnOn();
  expect(host.identity().port).toBe(40_000);
  host.network(['10.0.0.2', '192.168.1.2']);
  await host.settled();
  expect([...host.open]).toEqual(['10.0.0.2:40000', '192.168.1.2:40000']);
  host.network([]);
  await host.settled();
  expect([host.lifecycle.state.phase, host.open.size]).toEqual(['waiting-for-network', 0]);
  expect(host.log.at(-2)).toBe('withdraw');
  await host.lifecycle.turnOff();
  host.network(['10.0.0.2']);
  await host.settled();
  expect([host.lifecycle.state.phase, host.open.size]).toEqual(['off', 0]);
});

it('serves where it can, and tries the other addresses again while its phones stay', async () => {
  const notReady = new Set(['fd00::2']);
  const host = trial({ notReady });
  await host.lifecycle.turnOn();
  host.network(['192.168.1.2', 'fd00::2']);
  await host.settled();
  expect(host.lifecycle.state).toMatchObject({ phase: 'serving', addresses: ['192.168.1.2'] });
  notReady.clear();
  host.timers.shift()?.();
  await host.settled();
  expect(host.lifecycle.state).toMatchObject({ addresses: ['192.168.1.2', 'fd00::2'] });
  expect([host.starts(), host.timers.length]).toEqual([1, 0]);
});

it('announces once more after a loss, then goes on without', async () => {
  const { lifecycle, lose, settled, timers } = trial();
  const advertising = () => lifecycle.state.phase === 'serving' && lifecycle.state.advertising;
  await lifecycle.turnOn();
  lose('stopped');
  await settled();
  expect(advertising()).toBe('restarting');
  timers.shift()?.();
  await settled();
  expect(advertising()).toBe('on');
  lose('stopped');
  await settled();
  expect([advertising(), timers.length]).toEqual(['failed', 0]);
  lose('denied');
  await settled();
  expect(advertising()).toBe('denied');
});

it('writes a failure in one short line', () => {
  const cause = Object.assign(new Error(`a\n  ${'b'.repeat(400)}`), { code: 'EACCES' });
  expect(describeCause(cause)).toMatch(/^EACCES: a b+…$/);
  expect(describeCause(cause)).toHaveLength(300);
});
