import type { IncomingMessage, ServerResponse } from 'node:http';

/** Says which request failed and why, and answers 500 as long as there is no other answer. */
export function answerFailure(
  service: string,
  request: IncomingMessage,
  response: ServerResponse,
  error: unknown,
  log: (line: string) => void = console.error,
): void {
  // Whoever asked has closed the connection.
  if (response.destroyed) return;
  const path = request.url?.split('?')[0];
  log(`${service}: ${request.method} ${path} failed: ${String(error)}`);
  if (response.headersSent) return void response.destroy();
  const body = { code: 'unexpected_failure', message: 'Internal error' };
  response.writeHead(500, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}
