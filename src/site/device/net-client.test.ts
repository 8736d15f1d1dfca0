import { afterEach, expect, it, vi } from 'vitest';
import { askFunction } from '../backend/function-exchange.ts';
import { webNet } from './net-client.ts';

afterEach(() => void vi.unstubAllGlobals());

it('takes the login page of a network for no answer, whatever was to be recorded or deleted', async () => {
  const login = '<!doctype html><title>Marina WiFi</title>';
  vi.stubGlobal('fetch', async () => new Response(login));
  const deletion = { url: 'https://b.example/rest/v1/waypoints', method: 'DELETE' };
  await expect(webNet.request(deletion)).rejects.toThrow('login page');
  const backend = {
    functionsUrl: 'https://b.example/functions/v1',
    anonKey: 'key',
    accessToken: async () => 'token',
  };
  const report = { name: 'submit-mirl-support', body: {}, timeoutMs: 1000 };
  expect(await askFunction(backend, report)).toEqual({ kind: 'unreachable' });

  vi.stubGlobal('fetch', async () => new Response(login, { status: 502 }));
  expect(await webNet.request(deletion)).toMatchObject({ status: 502, ok: false });
});

it('leaves no answer on the disk', async () => {
  const request = vi.fn(async (..._: Parameters<typeof fetch>) => new Response('[]'));
  vi.stubGlobal('fetch', request);
  await webNet.request({ url: 'https://b.example/rest/v1/waypoint', method: 'GET' });
  expect(request.mock.lastCall?.[1]).toMatchObject({ cache: 'no-store' });
});
