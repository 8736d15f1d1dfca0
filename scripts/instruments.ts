import { existsSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { parseArgs } from 'node:util';
import { LinePlayer } from '../services/instruments/line-player.ts';
import { readRecording } from '../services/instruments/recording.ts';
import { ownPosition, SCENARIOS, type Scenario } from '../services/instruments/scenarios.ts';
import { SignalKServer } from '../services/instruments/signalk-server.ts';

// Plays a boat's instruments on this machine, for the application to read.

const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: {
    port: { type: 'string', default: '10110' },
    signalk: { type: 'string', default: '3000' },
  },
});
const [wanted] = positionals;
const scenarios: Readonly<Record<string, Scenario>> = SCENARIOS;

if (wanted && Object.hasOwn(scenarios, wanted)) await playScenario(scenarios[wanted]!);
else if (wanted && existsSync(wanted)) await playRecording(wanted);
else {
  const width = Math.max(...Object.keys(scenarios).map((name) => name.length));
  if (wanted) console.error(`There is neither a scenario nor a file "${wanted}".\n`);
  console.log('npm run instruments -- <scenario or file> [--port 10110] [--signalk 3000]\n');
  for (const [name, { words }] of Object.entries(scenarios))
    console.log(`  ${name.padEnd(width)}  ${words}`);
  console.log('\nA file holds NMEA 0183 sentences or the lines of an NMEA 2000 gateway.');
  process.exitCode = wanted ? 1 : 0;
}

async function playScenario(scenario: Scenario): Promise<void> {
  const player = await startPlayer();
  const signalK = new SignalKServer();
  const port = await signalK.listen(Number(values.signalk)).catch(() => null);
  console.log(
    port
      ? `Signal K: 127.0.0.1:${port}`
      : `Signal K: none, port ${values.signalk} is taken. Choose another with --signalk.`,
  );
  console.log(`Playing ${scenario.words}. Ctrl+C ends it.`);
  const started = Date.now();
  for (let seconds = 0; ; seconds++) {
    player.send(scenario.heard(seconds, new Date()));
    const { latitude, longitude, courseTrue, knots } = ownPosition(seconds);
    signalK.send({
      'navigation.position': { latitude, longitude },
      'navigation.speedOverGround': (knots * 1852) / 3600,
      'navigation.courseOverGroundTrue': (courseTrue * Math.PI) / 180,
      'navigation.gnss.horizontalDilution': 0.9,
      'navigation.gnss.satellites': 10,
      'navigation.gnss.methodQuality': 'GNSS Fix',
    });
    await sleep(Math.max(started + (seconds + 1) * 1000 - Date.now(), 0));
  }
}

async function playRecording(path: string): Promise<void> {
  const recording = readRecording(path);
  const player = await startPlayer();
  console.log(`Playing ${recording.length} lines of ${path}, again and again. Ctrl+C ends it.`);
  for (;;) {
    for (const { line, afterMs } of recording) {
      if (afterMs > 0) await sleep(afterMs);
      player.send([line]);
    }
    await sleep(1000);
  }
}

async function startPlayer(): Promise<LinePlayer> {
  const player = new LinePlayer();
  await player.listen(Number(values.port)).catch((error: Error) => {
    const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
    console.error(
      `Port ${values.port} ${isTaken ? 'is taken' : `can't be used (${error.message})`}. Choose another with --port, and with --signalk one for Signal K.`,
    );
    process.exit(1);
  });
  console.log(`Instruments: TCP and UDP 127.0.0.1:${values.port}`);
  return player;
}
