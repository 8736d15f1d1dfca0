/*
 * Builds a platform that keeps its records in one map in memory, so that several devices can live
 * in one test without sharing anything stored. All namespaces share that map, told apart by the
 * start of the key, and the key-value store is a view of one of them. The rest comes from the web
 * platform, with the caller's network client.
 */
import type { NetClient } from '../device/net-client.ts';
import {
  IDB_NAMESPACES,
  type KvStore,
  type Namespace,
  type RecordStore,
} from '../storage/browser-database.ts';
import { type HostPlatform, webPlatform } from '../storage/platform.ts';

/** A device of its own, whose records are gone with the test. */
export function trialDevice(net: NetClient): HostPlatform {
  const kept = new Map<string, unknown>();
  const place = (namespace: Namespace, key: string) => `${namespace}/${key}`;
  // Cuts off the namespace and its slash: `kv/a` comes back as `a`.
  const keys = async (namespace: Namespace, prefix = '') =>
    [...kept.keys()]
      .filter((key) => key.startsWith(place(namespace, prefix)))
      .sort()
      .map((key) => key.slice(namespace.length + 1));
  const records: RecordStore = {
    keys,
    get: async (namespace, key) => kept.get(place(namespace, key)) ?? null,
    getAll: async (namespace, prefix) =>
      (await keys(namespace, prefix)).map((key) => kept.get(place(namespace, key))),
    put: async (namespace, key, value) => void kept.set(place(namespace, key), value),
    async putMany(namespace, entries) {
      for (const [key, value] of entries) kept.set(place(namespace, key), value);
    },
    // Nothing is awaited between reading and writing, so two changes of one key can't overwrite
    // each other.
    async change(namespace, key, edit) {
      const after = edit(kept.get(place(namespace, key)) ?? null);
      kept.set(place(namespace, key), after);
      return after;
    },
    async changeMany(namespace, changed, edit) {
      for (const key of changed) {
        const before = kept.get(place(namespace, key)) ?? null;
        const after = edit(before, key);
        // Null removes the entry here, whereas `change` would store it.
        if (after === null) kept.delete(place(namespace, key));
        else kept.set(place(namespace, key), after);
      }
    },
    remove: async (namespace, key) => void kept.delete(place(namespace, key)),
    async clear(namespace, prefix) {
      for (const key of await keys(namespace, prefix)) kept.delete(place(namespace, key));
    },
    async clearAll(prefix, texts, edit) {
      // Texts are not cleared by prefix: `edit` decides about each one named.
      for (const namespace of IDB_NAMESPACES)
        if (namespace !== 'kv') await records.clear(namespace, prefix);
      await records.changeMany('kv', texts, edit);
    },
  };
  const kv: KvStore = {
    get: async (key) => (await records.get('kv', key)) as string | null,
    set: (key, value) => records.put('kv', key, value),
    remove: (key) => records.remove('kv', key),
  };
  return { ...webPlatform, records, kv, net };
}
