import { writeFileSync } from 'node:fs';
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { failureMessage } from '../../../src/lib/failure-message.ts';
import { readerOf, record, writtenText } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import { APP_LINK_SCHEME } from '../../../src/site/addresses/chart-address.ts';
import type { Shell, ShellWindow } from '../../shell/shell.ts';
import { followLaunchers } from '../launchers/app-launchers.ts';
import { followAutostart } from '../launchers/open-at-login.ts';
import { runProgram } from '../launchers/run-helper.ts';
import { copyBeside } from './appimage-updater.ts';
import type { PinnedKey } from './openpgp-signature.ts';
import { feedOf, platformTrust } from './platform-trust.ts';
import { UpdateClient } from './update-client.ts';
import { checksEnabled, feedProblems, PREF_FILE } from './update-policy.ts';
import { Updater } from './updater.ts';

const DOWNLOADS_DIRNAME = 'updates';
const FAILED_FILE = 'update-failed.json';
const readFailed = readerOf(record({ version: writtenText, why: writtenText }));
const RELEASE_PAGE = '/mirl/desktop';

/** What a build knows of its releases. It is built in: nothing that is read later adds a key. */
export interface ReleaseSettings {
  /** Where newer versions are listed, as the update client's own configuration names it too. */
  feed: string;
  /** Updates come from this domain and the names under it. */
  domain: string;
  /** The keys with which Linux releases are signed. */
  keys: readonly PinnedKey[];
  /** A certificate to trust beside those of the system. */
  ca?: string;
}

interface Build {
  release: ReleaseSettings | undefined;
  /** The profile folder. */
  profile: string;
  /** The public site's origin, if the build has one. */
  site: string | undefined;
  chartWindow(): ShellWindow | null;
  onStatus(): void;
}

export function createUpdater(shell: Shell, build: Build): Updater {
  const { application } = shell;
  const { release, profile, site, chartWindow, onStatus } = build;
  const { packaged, version } = application;
  const [home, resources] = [application.folder('home'), application.folder('resources')];
  const releaseDomain = release?.domain ?? '';
  const failures = join(profile, FAILED_FILE);
  const trust = platformTrust({
    platform: process.platform,
    version,
    execPath: process.execPath,
    resources,
    env: process.env,
    keys: release?.keys ?? [],
    run: runProgram,
    onMoved(from, to) {
      followAutostart(process.env, home, from, to);
      const desktopDir = application.folder('desktop');
      followLaunchers({ env: process.env, home, desktopDir }, from, to);
      application.moveSchemeHandler?.(APP_LINK_SCHEME, from, to);
    },
  });
  return new Updater({
    shell,
    chartWindow,
    onStatus,
    releasePage: site === undefined ? null : site + RELEASE_PAGE,
    lastFailure: {
      note(failed) {
        try {
          writeFileSync(failures, JSON.stringify(failed));
        } catch (failure) {
          console.error(`[updater] the failure could not be noted: ${failureMessage(failure)}`);
        }
      },
      async take() {
        const text = await readFile(failures, 'utf8').catch(() => null);
        if (text !== null) await rm(failures, { force: true });
        return readFailed(parseJson(text));
      },
    },
    async environment() {
      const { signed, why } = packaged ? await trust.verdict() : { signed: null, why: null };
      const preference = await readFile(join(profile, PREF_FILE), 'utf8').catch(() => null);
      return {
        packaged,
        signed,
        signedWhy: why,
        releaseDomain,
        feedUrl: release?.feed ?? null,
        userEnabled: checksEnabled(preference),
      };
    },
    async client() {
      // A power cut in the middle of an install leaves an unfinished copy.
      if (process.env.APPIMAGE) await rm(copyBeside(process.env.APPIMAGE), { force: true });
      return new UpdateClient({
        version,
        feed: await feedOf(resources),
        installer: await trust.installer(),
        problemsOf: (address) => feedProblems(address, releaseDomain),
        folder: join(profile, DOWNLOADS_DIRNAME),
        ca: release?.ca,
      });
    },
  });
}
