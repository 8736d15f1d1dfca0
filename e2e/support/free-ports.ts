import { createServer } from 'node:http';
import { listen } from '../../services/listen.ts';

/** The first of four ports in a row that nobody uses: another copy of the project may be tested too. */
export async function freePorts(from: number): Promise<number> {
  for (let port = from; port < from + 80; port += 4) if (await areFree(port)) return port;
  throw new Error(`All ports from ${from} to ${from + 80} are in use.`);
}

async function areFree(first: number): Promise<boolean> {
  const tries = [0, 1, 2, 3].map((step) => listen(createServer(), first + step));
  const opened = await Promise.allSettled(tries);
  await Promise.all(opened.map((one) => one.status === 'fulfilled' && one.value.close()));
  return opened.every(({ status }) => status === 'fulfilled');
}
