/*
 * Picks, by platform, how the running build's signature is judged and which installer could put a
 * successor in its place, and reads the feed address from the packaged configuration.
 * platformTrust hands back closures: signature checks and configuration reads wait until verdict
 * or installer is called. The Windows branch and feedOf both go through readConfig, which turns a
 * failed read into null; each caller decides what that null means.
 */
import { join } from 'node:path';
import { parse } from 'yaml';
import { readerOf, record, writtenText } from '../../../src/lib/schema.ts';
import { readOwnFile } from '../../shell/own-files.ts';
import type { Runner } from '../launchers/run-helper.ts';
import { verifyAppImage } from './appimage-signature.ts';
import { VerifyingAppImageUpdater } from './appimage-updater.ts';
import { macInstaller } from './mac-installer.ts';
import type { PinnedKey } from './openpgp-signature.ts';
import { interpretLinux, macVerdict } from './signed-detection.ts';
import type { Installer } from './update-client.ts';
import { windowsInstaller } from './windows-installer.ts';
import {
  authenticode,
  judgeWindowsBuild,
  publisherNamesFromAppUpdateYml,
  type TrustVerdict,
} from './windows-publisher.ts';

const CONFIG_FILE = 'app-update.yml';

export interface TrustHost {
  platform: NodeJS.Platform;
  version: string;
  execPath: string;
  /** The application's own folder, which holds the update client's configuration. */
  resources: string;
  env: NodeJS.ProcessEnv;
  /** The keys with which Linux releases are signed. */
  keys: readonly PinnedKey[];
  run: Runner;
  onMoved(from: string, to: string): void;
}

/** How a system tells that this build is genuine, and that its successor is. */
export interface PlatformTrust {
  verdict(): Promise<TrustVerdict>;
  installer(): Promise<Installer>;
}

export function platformTrust(host: TrustHost): PlatformTrust {
  const { platform, version, execPath, env, keys, run, onMoved } = host;
  // Null means the file could not be read. The verdict passes that null on, while the Windows
  // installer gets an empty list of names instead.
  const publishers = async () => {
    const text = await readConfig(host.resources);
    return text === null ? null : publisherNamesFromAppUpdateYml(text);
  };
  switch (platform) {
    case 'darwin':
      return {
        verdict: () => macVerdict(execPath, run),
        installer: async () => macInstaller(version, execPath, run),
      };
    case 'win32':
      return {
        verdict: async () =>
          judgeWindowsBuild(await authenticode(execPath, run), await publishers()),
        installer: async () => windowsInstaller(version, (await publishers()) ?? [], run),
      };
    case 'linux': {
      // Without APPIMAGE the path is falsy, so verifyAppImage is skipped and interpretLinux gets
      // null, which it reports as an open question, not as unsigned.
      const path = env.APPIMAGE ?? '';
      return {
        verdict: async () => interpretLinux(path ? await verifyAppImage(path, keys) : null),
        installer: async () => new VerifyingAppImageUpdater({ path, version, keys, onMoved }),
      };
    }
    default:
      return {
        // An unknown platform gets an answer with a reason, so asking for the verdict doesn't
        // fail; asking for the installer rejects.
        verdict: async () => ({
          signed: null,
          why: `there is no signature check for ${platform}`,
        }),
        installer: async () => {
          throw new Error(`no updater for ${platform}`);
        },
      };
  }
}

async function readConfig(resources: string): Promise<string | null> {
  const file = await readOwnFile(join(resources, CONFIG_FILE)).catch(() => null);
  return file?.toString() ?? null;
}

const readConfigured = readerOf(record({ url: writtenText }));

/** Where this build looks for its successors. */
export async function feedOf(resources: string): Promise<string> {
  const text = await readConfig(resources);
  if (text === null) throw new Error(`${CONFIG_FILE} can not be read`);
  // Malformed YAML makes parse throw its own error; the check below is for YAML that parses but
  // has no usable url.
  const config = readConfigured(parse(text));
  if (!config) throw new Error(`${CONFIG_FILE} names no update feed`);
  return config.url;
}
