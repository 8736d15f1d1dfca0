import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { parseArgs } from 'node:util';
import jsQR from 'jsqr';
import { PNG } from 'pngjs';
import { BoatPhone, isKnownBoat } from '../e2e/support/phone/boat-phone.ts';
import { passFor } from '../e2e/support/phone/phone-account.ts';
import { COMMANDS, obey } from '../e2e/support/phone/phone-commands.ts';
import { readAnonKey } from '../services/backend/index.ts';
import { parseJson } from '../src/lib/unknown-values.ts';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

// A phone for a boat whose computer serves phones: it joins, shows what it hears, and steers.

const DATA = join(PROJECT_ROOT, '.local');
const KEPT = join(DATA, 'phone.json');
const { values, positionals } = parseArgs({
  allowPositionals: true,
  options: { as: { type: 'string', default: 'crew@example.com' } },
});
const port = Number(process.env.PORT ?? 4180);
const [wanted] = positionals;

try {
  const kept = existsSync(KEPT) ? parseJson(readFileSync(KEPT, 'utf8')) : null;
  const phone = new BoatPhone(values.as.replace(/@.*/, ''), isKnownBoat(kept) ? kept : null);
  if (wanted) {
    const pass = await passFor(values.as, phone.thumbprint, {
      backendUrl: `http://localhost:${port + 1}`,
      siteUrl: `http://localhost:${port}`,
      anonKey: readAnonKey(DATA),
    });
    const link = wanted.endsWith('.png') ? linkIn(wanted) : wanted;
    if (link.includes('#')) await phone.join(link, pass);
    else await phone.pairAt(link, pass, (digits) => console.log(`The boat must show: ${digits}`));
    mkdirSync(dirname(KEPT), { recursive: true });
    writeFileSync(KEPT, JSON.stringify(phone.boat), { mode: 0o600 });
  }
  if (phone.boat) await stayAboard(phone);
  else explain();
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exitCode = 1;
}

async function stayAboard(phone: BoatPhone): Promise<void> {
  const stream = await phone.listen((path, value) =>
    console.log(`${path.padEnd(36)} ${JSON.stringify(value)}`),
  );
  stream.on('close', (code, reason) => {
    console.log(`The boat has ended the stream: ${code} ${reason}`);
    process.exit();
  });
  console.log(`Aboard. ${COMMANDS}`);
  for await (const line of createInterface({ input: process.stdin })) {
    if (line.trim()) console.log(await obey(phone, line.trim().split(/\s+/)));
  }
}

/** As the phone's camera reads it. */
function linkIn(picture: string): string {
  const { data, width, height } = PNG.sync.read(readFileSync(picture));
  const code = jsQR(new Uint8ClampedArray(data), width, height);
  if (!code) throw new Error(`There is no QR code in ${picture}.`);
  return code.data;
}

function explain(): void {
  console.log('npm run phone -- <what the boat shows> [--as crew@example.com]\n');
  console.log('  a join link, in quotes, or a PNG picture of its QR code');
  console.log('  192.168.1.5:7347   the address of the boat: its captain compares six digits');
  console.log('\nLater it goes on with the same boat: npm run phone');
}
