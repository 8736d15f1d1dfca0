import { expect, it } from 'vitest';
import { Kept, launched } from '../../instruments/instrument-feeds.fixture.ts';
import { HubFixTap } from './hub-fix-tap.ts';
import { instrumentTap } from './instrument-tap.ts';

/** Two rounds of one second each: the first ends with the second's beginning. */
const SENTENCES = ['120000.00', '120001.00'].flatMap((time) => [
  `$GPGGA,${time},4221.6,N,07103.0,W,1,10,0.9,12.0,M,,M,,`,
  `$GPRMC,${time},A,4221.6,N,07103.0,W,5.0,90.0,010627,,,A`,
]);

it('follows the instrument that the user has chosen, while a tap is there', async () => {
  const tcp = { kind: 'tcp', host: '10.0.0.5', port: 10_110 } as const;
  const { feeds, made } = await launched(new Kept(JSON.stringify(tcp)), new Kept(null));
  const setFixTap = instrumentTap(feeds);
  const tap = new HubFixTap();
  setFixTap(tap);
  expect(tap.source()).toMatchObject({ id: 'tcp:10.0.0.5:10110', readInMain: true });
  feeds.demand.hold('host');
  made[0]!.say({ kind: 'open', since: 1 });
  made[0]!.events.onLines(SENTENCES);
  expect(tap.current().fix).toMatchObject({ latitude: 42.36 });

  await feeds.setSource({ kind: 'signalk', host: 'boat.local', port: 3000 });
  expect(tap.source()).toMatchObject({ id: 'signalk:boat.local:3000', readInMain: false });
  setFixTap(null);
  await feeds.setSource(tcp);
  expect(tap.source()).toMatchObject({ id: 'signalk:boat.local:3000' });
  feeds.dispose();
});
