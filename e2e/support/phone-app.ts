import { LinePlayer } from '../../services/instruments/line-player.ts';
import { SCENARIOS } from '../../services/instruments/scenarios.ts';
import { pester } from './pest.ts';
import { BoatPhone } from './phone/boat-phone.ts';
import { change, obey } from './phone/phone-commands.ts';

// What runs on the other computer of a boat's network: a phone, and the instruments. A wish comes as a
// message and is answered by one.

const player = new LinePlayer();
let sailing: NodeJS.Timeout | undefined;
const phone = new BoatPhone('Anna');
/** The latest value of every path, and what ended the stream. */
const heard: Record<string, unknown> = {};

const DEEDS = {
  thumbprint: async () => phone.thumbprint,
  join: (link: string, pass: string) => phone.join(link, pass),
  ask: (method: string, path: string, wish?: object) => phone.ask(method, path, wish),
  change: (method: string, path: string, body?: object) => change(phone, method, path, body),
  obey: (...words: string[]) => obey(phone, words),
  async listen() {
    delete heard.ended;
    const stream = await phone.listen((path, value) => {
      heard[path] = value;
    });
    stream.on('close', (code, reason) => {
      heard.ended = `${code} ${reason}`;
    });
  },
  heard: async () => heard,
  /** Has the phone know the boat by another key; answers the one before. */
  async expect(pin: string) {
    const before = phone.boat?.pin ?? '';
    if (phone.boat) phone.boat = { ...phone.boat, pin };
    return before;
  },
  /** Answers the port at which the boat's instruments speak from now on. */
  async sail(address: string) {
    let seconds = 0;
    sailing = setInterval(() => player.send(SCENARIOS.passage.heard(seconds++, new Date())), 1000);
    return player.listen(0, address);
  },
  /** They fall silent, and their connection stays. */
  hush: async () => clearInterval(sailing),
  async pester(link: string, address: string) {
    pester(link, address);
  },
};
export type PhoneDeeds = typeof DEEDS;

process.on(
  'message',
  async ({ id, name, values }: { id: number; name: string; values: unknown[] }) => {
    const deed: (...given: never[]) => Promise<unknown> = DEEDS[name as keyof PhoneDeeds];
    await deed(...(values as never[])).then(
      (value) => process.send?.({ id, value }),
      (error) => process.send?.({ id, failure: String(error) }),
    );
  },
);
process.on('disconnect', () => process.exit());
