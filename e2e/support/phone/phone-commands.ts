import { isRecord } from '../../../src/lib/unknown-values.ts';
import type { BoatPhone } from './boat-phone.ts';

const COURSE = '/signalk/v2/api/vessels/self/navigation/course';
const RECORDING = '/zavo/hub/v1/recording';

export const COMMANDS =
  'goto 42.35 -71.03 Buoy · next · back · stop · record start|pause|resume|stop · fix 42.35 -71.03 · track · leave';

/** Does what one line asks for, and answers what the boat said. */
export async function obey(phone: BoatPhone, [verb, ...words]: string[]): Promise<string> {
  const [latitude, longitude] = words.map(Number);
  const position = { latitude, longitude };
  const name = words.slice(2).join(' ');
  switch (verb) {
    case 'goto':
      return change(phone, 'PUT', `${COURSE}/destination`, { position, ...(name && { name }) });
    case 'next':
      return change(phone, 'PUT', `${COURSE}/activeRoute/nextPoint`, { value: 1 });
    case 'back':
      return change(phone, 'PUT', `${COURSE}/activeRoute/nextPoint`, { value: -1 });
    case 'stop':
      return change(phone, 'DELETE', COURSE);
    case 'record':
      return change(phone, 'POST', RECORDING, { action: words[0] });
    case 'fix':
      return said(
        await phone.ask('POST', '/zavo/hub/v1/gps', {
          body: {
            position,
            time: new Date().toISOString(),
            simulated: false,
            accuracyBasis: 'android-r68-scaled',
            accuracyM: 8,
          },
        }),
      );
    case 'track':
      return said(await phone.ask('GET', '/zavo/hub/v1/track'));
    case 'leave':
      return said(await phone.ask('DELETE', '/zavo/hub/v1/devices/self'));
    default:
      return COMMANDS;
  }
}

/** A change names the state that it was made for. */
export async function change(
  phone: BoatPhone,
  method: string,
  path: string,
  body?: object,
): Promise<string> {
  const state = await phone.ask('GET', path.startsWith(COURSE) ? COURSE : path);
  const headers = { 'if-match': String(state.headers.etag) };
  return said(await phone.ask(method, path, { headers, body }));
}

const said = ({ status, body }: { status: number; body: unknown }): string =>
  `${status} ${isRecord(body) ? JSON.stringify(body) : ''}`.trim();
