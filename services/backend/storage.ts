import { type Call, Refusal, type Reply } from './call.ts';
import type { Backend, ServerFunction } from './server-function.ts';

/** Handlers by method and path below `/storage/v1/`; the first that fits answers. */
const HANDLERS: readonly { method: string; path: RegExp; handle: ServerFunction }[] = [];

export async function answerStorage(call: Call, backend: Backend): Promise<Reply> {
  const found = HANDLERS.find(({ method, path }) => method === call.method && path.test(call.path));
  if (found) return found.handle(call, backend);
  throw new Refusal(404, { statusCode: '404', error: 'not_found', message: 'Bucket not found' });
}
