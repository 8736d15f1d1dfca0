/*
 * Checks that a second server's failed listen rejects its own promise, and leaves no unhandled
 * error event behind.
 */
import { expect, it } from 'vitest';
import { SignalKServer } from './signalk-server.ts';

it('says that a port is taken to whoever asks for it, and to nobody else', async () => {
  const [first, second] = [new SignalKServer(), new SignalKServer()];
  const port = await first.listen(0);
  await expect(second.listen(port)).rejects.toThrow('EADDRINUSE');
  first.close();
});
