import { join } from 'node:path';
import { type ClientBuild, ensureClientBuild } from '../site-build/client-build.ts';
import { DevicePasses } from './backend/device-passes.ts';
import { readAnonKey, startBackend } from './backend/index.ts';
import { startCharts } from './charts/index.ts';
import { needRoom } from './disk-room.ts';
import type { RunningService } from './service.ts';
import { startSite } from './site/index.ts';
import { takeSnapshots } from './site/snapshots.ts';
import { TileTokens } from './tile-tokens.ts';
import { type Identity, keptIdentity } from './updates/certificate.ts';
import { startUpdates } from './updates/index.ts';
import { startWeather } from './weather/index.ts';

export interface StackOptions {
  /** The site's port; the backend, the charts, the weather office and the updates take those after it. */
  port: number;
  dataDir: string;
  /** Where the cut charts are kept; the data folder unless several stacks share them. */
  chartsDir?: string;
  outDir: string;
  /** Puts the client into the folder above; builds it unless told otherwise. */
  provideClient?: (build: ClientBuild) => Promise<unknown>;
  extraFeatureFiles?: string[];
  /** False leaves the invented harbour out of the charts. */
  hasSample?: boolean;
  /** Origin of a site elsewhere that the services work for, in place of the one beside them. */
  siteAddress?: string;
  /** The name under which others reach the services. */
  hostName?: string;
  log(line: string): void;
}

export interface Stack extends RunningService {
  backendUrl: string;
  chartsUrl: string;
  weatherUrl: string;
  anonKey: string;
  /** With which boats check what the account service says of phones. */
  passKeys: string;
}

/** Where a browser sees the desktop application's pages come from. */
const DESKTOP_ORIGIN = 'http://dudariva.localhost';

/** The client, and its pages' texts for readers without scripts. Those need a browser, and the rest doesn't. */
async function buildSite(build: ClientBuild, log: StackOptions['log']): Promise<void> {
  if (!(await ensureClientBuild(build))) return;
  await takeSnapshots(build.outDir).catch((error: Error) => {
    log(`Site:    its pages hold no text for readers without scripts. ${error.message}`);
  });
}

/** Of the invented harbour: what the charts behind the site's headlines drift between. */
const SAMPLE_VIEWS = '-71.03,42.357,12.9,-16 -71.05,42.362,12.58,-8';

/** Where the services of a data folder are, and what a client is built with that asks them. */
export function stackPlaces({ port, dataDir, hostName = 'localhost', siteAddress }: StackAddress) {
  const siteOrigin = siteAddress ?? `http://${hostName}:${port}`;
  const backendUrl = `http://${hostName}:${port + 1}`;
  const chartsUrl = `http://${hostName}:${port + 2}`;
  const weatherUrl = `http://${hostName}:${port + 3}`;
  const clientSettings = {
    MIRL_SUPABASE_URL: backendUrl,
    MIRL_SUPABASE_ANON_KEY: readAnonKey(dataDir),
    TILE_WORKER_BASE: chartsUrl,
    OFFLINE_BASE_URL: chartsUrl,
    NWS_BASE_URL: weatherUrl,
    SITE_ORIGIN: siteOrigin,
    SITE_KIND: 'local',
    // Browsers refuse the update service, whose certificate they don't know: the site answers for it.
    UPDATE_FEED: siteOrigin,
    // Stand-ins, so that the pages of all applications and of the developer platform can be seen.
    SITE_DESKTOP_SYSTEMS: 'macos windows linux raspberry-pi',
    APP_STORE_URL: 'https://apps.apple.com/',
    SITE_API_HOST: 'api.dudariva.example',
    SITE_TILE_HOST: 'tiles.dudariva.example',
    SITE_PLATFORM_HOST: 'platform.dudariva.example',
    SITE_BASEMAP_STYLE: `${chartsUrl}/v1/public/mirl-basemap/style.json`,
    SITE_HERO_VIEWS: SAMPLE_VIEWS,
  };
  return { siteOrigin, backendUrl, chartsUrl, weatherUrl, clientSettings };
}

type StackAddress = Pick<StackOptions, 'port' | 'dataDir' | 'hostName' | 'siteAddress'>;

/** Where the desktop's releases lie in a data folder, and by what their server is known. */
export const releasesIn = (dataDir: string): { folder: string; identity: Identity } => ({
  folder: join(dataDir, 'releases'),
  identity: keptIdentity(join(dataDir, 'keys', 'updates.pem')),
});

/** With which boats check what the backend of a data folder says of phones. */
export const passKeysIn = (dataDir: string): string => DevicePasses.fromFolder(dataDir).publicKeys;

/** Everything the application needs from outside, on this machine. */
export async function startStack(options: StackOptions): Promise<Stack> {
  const { port, dataDir, log, provideClient = (build) => buildSite(build, log) } = options;
  const places = stackPlaces(options);
  const { siteOrigin, backendUrl, chartsUrl, weatherUrl, clientSettings } = places;
  const tileTokens = TileTokens.fromFile(join(dataDir, 'keys', 'tile-tokens'));
  await needRoom(dataDir);
  const releases = releasesIn(dataDir);
  const running: RunningService[] = [];
  const close = async () => {
    await Promise.all(running.splice(0).map((service) => service.close()));
  };

  try {
    const build = provideClient({ outDir: options.outDir, settings: clientSettings });
    const weather = await startWeather({ port: port + 3, pageOrigins: [siteOrigin] });
    running.push(weather);
    log(`Weather: ${weather.url}`);
    const updates = await startUpdates({ port: port + 4, ...releases });
    running.push(updates);
    log(`Updates: ${updates.url}`);
    const charts = await startCharts({
      port: port + 2,
      dataDir: options.chartsDir ?? dataDir,
      tileTokens,
      extraFeatureFiles: options.extraFeatureFiles ?? [],
      hasSample: options.hasSample ?? true,
      log,
    });
    running.push(charts);
    log(`Charts:  ${charts.url}`);
    const backend = await startBackend({
      port: port + 1,
      dataDir,
      siteOrigin,
      publicUrl: backendUrl,
      desktopOrigins: [DESKTOP_ORIGIN],
      tileTokens,
      buildTags: () => charts.buildTags(),
      chartedFeatures: () => charts.chartedFeatures(),
      offlineToken: (grant) => charts.offlineToken(grant),
      log,
    });
    running.push(backend);
    log(`Backend: ${backend.url}`);
    await build;
    const site = await startSite({ port, folder: options.outDir, releases: releases.folder });
    running.push(site);
    log(`Site:    ${site.url}`);
    const anonKey = clientSettings.MIRL_SUPABASE_ANON_KEY;
    const passKeys = passKeysIn(dataDir);
    return { url: site.url, backendUrl, chartsUrl, weatherUrl, anonKey, passKeys, close };
  } catch (error) {
    await close();
    throw error;
  }
}
