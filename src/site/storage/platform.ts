import { type HostWords, WEB_WORDS } from '../device/host-words.ts';
import { type NetClient, webNet } from '../device/net-client.ts';
import { type KvStore, type RecordStore, webKv, webRecords } from './browser-database.ts';
import type { FileStore } from './file-store.ts';
import { webFiles } from './opfs-files.ts';

/** What the client's stores and engines stand on, the same on the web and in the desktop application. */
export type HostPlatform = {
  kind: 'web' | 'desktop';
  words: HostWords;
  kv: KvStore;
  records: RecordStore;
  net: NetClient;
  files: FileStore;
};

export const webPlatform: HostPlatform = {
  kind: 'web',
  words: WEB_WORDS,
  kv: webKv,
  records: webRecords,
  net: webNet,
  files: webFiles,
};
