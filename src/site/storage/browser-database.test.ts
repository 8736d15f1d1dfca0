import 'fake-indexeddb/auto';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { webKv, webRecords } from './browser-database.ts';

afterEach(async () => {
  vi.restoreAllMocks();
  await webRecords.clear('waypoint');
});

it('opens again once a full disk has room', async () => {
  vi.resetModules();
  const { webRecords: fresh } = await import('./browser-database.ts');
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    const request = { error: new DOMException('no room', 'UnknownError') } as IDBOpenDBRequest;
    queueMicrotask(() => request.onerror?.(new Event('error')));
    return request;
  });
  await expect(fresh.put('waypoint', 'a', 1)).rejects.toThrow('no room');
  await fresh.put('waypoint', 'a', 2);
  expect(await webRecords.get('waypoint', 'a')).toBe(2);
});

describe('records', () => {
  it('are kept by namespace and key, in key order', async () => {
    expect(await webRecords.get('waypoint', 'u:1')).toBeNull();
    await webRecords.putMany('waypoint', [
      ['u:2', { name: 'Two' }],
      ['u:1', { name: 'One' }],
    ]);
    await webRecords.put('waypoint', 'u:3', { name: 'Three' });
    await webRecords.remove('waypoint', 'u:2');
    await webRecords.remove('waypoint', 'u:9');
    expect(await webRecords.getAll('waypoint')).toEqual([{ name: 'One' }, { name: 'Three' }]);

    await webRecords.put('kv', 'device', 'id');
    expect(await webKv.get('device')).toBe('id');
  });

  it('are all written or none', async () => {
    await webRecords.put('waypoint', 'a', 'before');
    const unstorable = () => 'a function cannot be stored';
    await expect(
      webRecords.putMany('waypoint', [
        ['a', 'after'],
        ['b', unstorable],
      ]),
    ).rejects.toThrow();
    expect(await webRecords.getAll('waypoint')).toEqual(['before']);
  });

  it('count as written only when the transaction is committed to the disk', async () => {
    const durabilities: string[] = [];
    const put = IDBObjectStore.prototype.put;
    vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
      this: IDBObjectStore,
      ...args
    ) {
      durabilities.push(this.transaction.durability);
      return put.apply(this, args);
    });
    vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementationOnce(function (
      this: IDBTransaction,
    ) {
      this.abort();
    });
    await expect(webRecords.put('waypoint', 'a', 1)).rejects.toThrow();
    expect(await webRecords.get('waypoint', 'a')).toBeNull();
    expect(durabilities).toEqual(['strict']);
  });

  it('are changed in one step, so that no edit in between is lost', async () => {
    const add = (value: unknown) => (typeof value === 'number' ? value : 0) + 1;
    const answers = await Promise.all(
      Array.from({ length: 20 }, () => webRecords.change('waypoint', 'count', add)),
    );
    expect(answers.at(-1)).toBe(20);
    expect(await webRecords.get('waypoint', 'count')).toBe(20);

    const refuse = () => {
      throw new Error('not this one');
    };
    await expect(webRecords.change('waypoint', 'count', refuse)).rejects.toThrow('not this one');
    expect(await webRecords.get('waypoint', 'count')).toBe(20);
    await webRecords.change('waypoint', 'count', () => null);
    expect(await webRecords.getAll('waypoint')).toEqual([]);
  });
});
