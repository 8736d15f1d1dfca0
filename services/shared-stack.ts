import { mkdir, rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { join, relative } from 'node:path';
import { createInterface } from 'node:readline';
import { type Stack, type StackOptions, startStack } from './stack.ts';

/**
 * The services of one data folder, shared by whoever starts them: the web site's command and the
 * desktop's can run at once. The later one joins the earlier one's, and takes them over on the same
 * ports when that one ends. Who listens on the socket in the folder runs the services.
 */
export async function shareStack(options: StackOptions): Promise<Stack> {
  const socket = socketIn(options.dataDir);
  await mkdir(options.dataDir, { recursive: true });
  for (;;) {
    const door = await openDoor(socket);
    if (door) return runStack(door, options);
    const joined = await joinStack(socket, options);
    if (typeof joined === 'object') return joined;
    if (joined === 'killed') await rm(socket, { force: true });
  }
}

type Places = Omit<Stack, 'close'>;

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
    news = `${JSON.stringify(places satisfies Places)}\n`;
    for (const guest of guests) guest.write(news);
    // Last, so that whoever takes over finds the ports free.
    return { ...places, close: () => close().finally(closeDoor) };
  } catch (error) {
    closeDoor();
    throw error;
  }
}

/** "ended": the other copy stopped before its services ran; "killed": it left its socket behind. */
function joinStack(socket: string, options: StackOptions): Promise<Stack | 'ended' | 'killed'> {
  const { log } = options;
  return new Promise((resolve) => {
    const host = connect(socket);
    let own: Stack | null = null;
    let leaving = false;
    host.on('error', ({ code }: NodeJS.ErrnoException) =>
      resolve(code === 'ECONNREFUSED' ? 'killed' : 'ended'),
    );
    host.on('close', () => resolve('ended'));
    createInterface({ input: host, crlfDelay: Number.POSITIVE_INFINITY })
      .on('error', () => {})
      .once('line', (line) => {
        const places: Places = JSON.parse(line);
        log(`Services: those that run already, on ${places.url}`);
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

/** Null when another copy has it, alive or dead. */
function openDoor(socket: string): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const door = createServer();
    door.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(null) : reject(error),
    );
    door.listen(socket, () => resolve(door));
  });
}

/** Relative, since a socket's name may not be long. */
function socketIn(dataDir: string): string {
  return process.platform === 'win32'
    ? `\\\\.\\pipe\\${join(dataDir, 'services').replaceAll('\\', '-')}`
    : relative(process.cwd(), join(dataDir, 'services.sock'));
}
