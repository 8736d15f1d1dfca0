import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

const BODY = '0123456789';

/**
 * Stands in for the store that serves chart packs: it says nothing to pages of other origins, and
 * refuses their preflights. Lives until the process ends; answers its address.
 */
export async function startVerifyR2(): Promise<string> {
  const server = createServer(({ method, headers }, response) => {
    response.setHeader('X-Mock-Secret', 'for nobody but the store');
    if (method === 'OPTIONS') {
      response.writeHead(403).end();
      return;
    }
    const from = /^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1];
    const start = Number(from ?? 0);
    response.setHeader('Accept-Ranges', 'bytes');
    if (from === undefined) response.writeHead(200);
    else
      response.writeHead(206, {
        'Content-Range': `bytes ${start}-${BODY.length - 1}/${BODY.length}`,
      });
    response.end(method === 'HEAD' ? undefined : BODY.slice(start));
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', resolve);
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
