import { PassThrough } from 'node:stream';
import { expect, it } from 'vitest';
import { PortsInUse } from '../feeds/ports-in-use.ts';
import { systemTiming } from '../feeds/timing.ts';
import { probeSerialPort, SERIAL_PROBE_TUNING } from './serial-probe.ts';

const GLL = '$GPGLL,4916.45,N,12311.12,W,225444,A,*1D\r\n';
const VDM = '!AIVDM,1,1,,B,13njCt031t0DA=lN2:jKmad60l1p,0*12\r\n';
const STATUS = '$PDGY,000000,4,1,20,0,100,0\r\n';
const GARBLED = '\xf8\x80\xe6\x00\x9e\xf8';

const tuning = { ...SERIAL_PROBE_TUNING, firstWindowMs: 60, windowMs: 40, openTimeoutMs: 100 };

/** A device that speaks at one speed and is garbled at every other. */
function device(speed: number, says: string, elsewhere = GARBLED) {
  const speeds: number[] = [];
  let now = 0;
  const ports: PassThrough[] = [];
  const around = {
    ...systemTiming,
    platform: 'linux' as const,
    ports: new PortsInUse(async (path) => path),
    async run(_file: string, args: readonly string[]) {
      now = Number(args[2]);
      return '';
    },
    async openPort() {
      const port = new PassThrough();
      speeds.push(now);
      ports.push(port);
      port.write(Buffer.from(now === speed ? says : elsewhere, 'latin1'));
      return port;
    },
  };
  return { around, speeds, ports };
}

const never = new AbortController().signal;

it.each([
  ['a GPS', 4800, GLL.repeat(4), GARBLED, { state: 'identified', baud: 4800 }, 1],
  [
    'an AIS receiver that hears one ship',
    38_400,
    VDM,
    GARBLED,
    { state: 'identified', baud: 38_400 },
    3,
  ],
  ['an idle gateway', 115_200, STATUS, '', { state: 'idleGateway', format: 'ikonvert' }, 5],
  ['something else', 9600, 'AT+OK\r\n', GARBLED, { state: 'unreadable' }, 5],
  ['nothing', 4800, '', '', { state: 'silent' }, 5],
])('knows %s by its speed', async (_what, speed, says, elsewhere, expected, tries) => {
  const { around, speeds, ports } = device(speed, says, elsewhere);
  const result = await probeSerialPort('/dev/ttyUSB0', around, never, tuning);
  expect(result).toMatchObject(expected);
  expect(speeds).toEqual([4800, 115_200, 38_400, 9600, 230_400].slice(0, tries));
  expect(ports.every(({ destroyed }) => destroyed)).toBe(true);
});

it('says why it could not listen', async () => {
  const { around } = device(4800, '');
  const busy = Object.assign(new Error(), { code: 'EBUSY' });
  const openPort = () => Promise.reject(busy);
  expect(await probeSerialPort('x', { ...around, openPort }, never, tuning)).toEqual({
    state: 'closed',
    reason: 'busy',
  });
  const unplugged = async () => new PassThrough().end();
  const ended = { ...around, openPort: unplugged };
  expect(await probeSerialPort('x', ended, never, tuning)).toEqual({
    state: 'closed',
    reason: 'unplugged',
  });
});

it('closes the device at once when it is cut short', async () => {
  const { around, speeds, ports } = device(4800, '', '');
  const cut = new AbortController();
  const long = { ...tuning, firstWindowMs: 60_000 };
  const probe = probeSerialPort('x', around, cut.signal, long);
  while (speeds.length === 0) await new Promise((resolve) => setImmediate(resolve));
  cut.abort();
  await probe;
  expect(ports.map(({ destroyed }) => destroyed)).toEqual([true]);
});
