import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';

/** Serves a page that imports the client's modules as they stand, at an address without anything else. */
export async function serveSourcePage(
  page: string,
): Promise<{ origin: string; close(): Promise<void> }> {
  const server = await createServer({
    configFile: false,
    root: fileURLToPath(new URL('../..', import.meta.url)),
    cacheDir: '.local/vite-stores',
    logLevel: 'error',
    optimizeDeps: { noDiscovery: true },
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    appType: 'custom',
    plugins: [
      {
        name: 'blank-pages',
        configureServer: ({ middlewares }) => {
          middlewares.use((request, response, next) => {
            if (request.url !== '/' && request.url !== '/empty') return next();
            response.setHeader('content-type', 'text/html');
            response.end(request.url === '/' ? page : '<!doctype html><title>empty</title>');
          });
        },
      },
    ],
  });
  await server.listen();
  const address = server.httpServer?.address();
  if (!address || typeof address === 'string') throw new Error('The page server has no port.');
  return { origin: `http://127.0.0.1:${address.port}`, close: () => server.close() };
}
