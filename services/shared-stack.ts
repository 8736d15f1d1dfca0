import { mkdir } from 'node:fs/promises';
import { connect, type Server, type Socket } from 'node:net';
import { createInterface } from 'node:readline';
import { listenAlone, socketIn } from '../src/node/sole-listener.ts';
import { type Stack, type StackOptions, startStack } from './stack.ts';

/**
 * The services of one data folder, shared by whoever starts them: the web site's command and the
 * desktop's can run at once. The later one joins the earlier one's, and takes them over on the same
 * ports when that one ends. Who listens on the socket in the folder runs the services.
 */
export async function shareStack(options: StackOptions): Promise<Stack> {
  await mkdir(options.dataDir, { recursive: true });
  const socket = socketIn(options.dataDir, 'services.sock');
  for (;;) {
    const door = await listenAlone(socket);
    if (door) return runStack(door, options);
    const joined = await joinStack(socket, options);
    if (joined) return joined;
  }
}

type Places = Omit<Stack, 'close'>;
type News = Places & { extraFeatureFiles: readonly string[] };

async function runStack(door: Server, options: StackOptions): Promise<Stack> {
  const guests = new Set<Socket>();
  let news = '';
  door.on('connection', (guest) => {
    guests.add(guest);
    guest.on('error', () => {}).on('close', () => guests.delete(guest));
    guest.write(news);
  });
  const closeDoor = () => {
    door.close();
    for (const guest of guests) guest.destroy();
  };
  try {
    const stack = await startStack(options);
    const { close, ...places } = stack;
    const { extraFeatureFiles = [] } = options;
    news = `${JSON.stringify({ ...places, extraFeatureFiles } satisfies News)}\n`;
    for (const guest of guests) guest.write(news);
    // Last, so that whoever takes over finds the ports free.
    return { ...places, close: () => close().finally(closeDoor) };
  } catch (error) {
    closeDoor();
    throw error;
  }
}

/** Null when the other copy stopped before its services ran. */
function joinStack(socket: string, options: StackOptions): Promise<Stack | null> {
  const { log } = options;
  return new Promise((resolve) => {
    const host = connect(socket);
    let own: Stack | null = null;
    let leaving = false;
    host.on('error', () => {});
    host.on('close', () => resolve(null));
    createInterface({ input: host, crlfDelay: Number.POSITIVE_INFINITY })
      .on('error', () => {})
      .once('line', (line) => {
        const { extraFeatureFiles: shown, ...places }: News = JSON.parse(line);
        log(`Services: those that run already, on ${places.url}`);
        const wanted = options.extraFeatureFiles ?? [];
        if (wanted.some((file) => !shown.includes(file))) {
          log('They show other charts than CHART_DATA names. End them first to see yours.');
        }
        host.on('close', () => {
          if (leaving) return;
          log('Services: the copy that ran them has ended; this one goes on with them.');
          shareStack({ ...options, port: Number(new URL(places.url).port) }).then(
            (stack) => {
              own = stack;
              if (leaving) void stack.close();
            },
            (error: unknown) => log(`Services: ${String(error)}`),
          );
        });
        resolve({
          ...places,
          async close() {
            leaving = true;
            host.destroy();
            await own?.close();
          },
        });
      });
  });
}
