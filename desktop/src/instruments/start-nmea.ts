import { join } from 'node:path';
import type { Shell } from '../../shell/shell.ts';
import { broadcast } from '../broadcast.ts';
import { NMEA_CHANNELS } from '../channels.ts';
import { StateFile } from '../state-file.ts';
import { feedMaker } from './feeds/feed-for.ts';
import { InstrumentFeeds } from './instrument-feeds.ts';
import { platformOf } from './records/nmea-device.ts';

/** The instrument feeds of this launch, with the choices of the profile. */
export async function startNmea(shell: Shell): Promise<InstrumentFeeds> {
  const platform = platformOf(process.platform);
  const profile = shell.application.folder('profile');
  const feeds = await InstrumentFeeds.restore({
    platform,
    sourceFile: new StateFile(join(profile, 'nmea-endpoint.json')),
    modeFile: new StateFile(join(profile, 'instrument-mode.json')),
    feedFor: feedMaker(platform),
    output: {
      onStatus: (status) => broadcast(shell, NMEA_CHANNELS.changed, status),
      onLines: (lines) => broadcast(shell, NMEA_CHANNELS.sentences, [...lines]),
    },
    log: (line) => console.log(`[feed] ${line}`),
  });
  shell.application.on('quit-begins', () => feeds.dispose());
  return feeds;
}
