import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { HOST_CHANNELS } from '../../../src/desktop-bridge/channels.ts';
import { Emitter } from '../../shell/events.ts';
import type { Sender, Shell, WindowEvents } from '../../shell/shell.ts';
import { startHost } from './start-host.ts';

const profile = mkdtempSync(join(tmpdir(), 'start-host-'));
afterAll(() => rmSync(profile, { recursive: true, force: true }));

it('lets the Host Mode window alone look and press, and serves nobody while it checks itself', async () => {
  const page = Object.assign(new Emitter(), { load: async () => {} });
  const window = Object.assign(new Emitter<WindowEvents>(), { page, focus: () => {} });
  const application = { folder: () => profile, version: '1.2.3' };
  const shell = { application, createWindow: () => window } as unknown as Shell;
  const host = startHost(shell, { profile, settings: {}, feeds: null });
  const [view, act] = [host.handlers[HOST_CHANNELS.view], host.handlers[HOST_CHANNELS.act]];
  const sender = { page, window } as unknown as Sender;
  const stranger = { page: {}, window: {} } as Sender;

  expect(await act(sender, { kind: 'turn-on' })).toMatchObject({ code: 'NotTheHostWindow' });
  host.openHost();
  expect(await act(stranger, { kind: 'turn-on' })).toMatchObject({ code: 'NotTheHostWindow' });
  expect(await view(stranger)).toMatchObject({ code: 'NotTheHostWindow' });
  expect(await view(sender)).toMatchObject({ value: { banner: { title: 'HOST MODE' } } });
  expect(await act(sender, { kind: 'turn-on' })).toMatchObject({ code: 'Refused' });
  window.emit('closed', undefined);
  expect(await view(sender)).toMatchObject({ code: 'NotTheHostWindow' });
});
