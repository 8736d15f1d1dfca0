/*
 * Drives the heartbeat by hand with a scheduler that records its tasks without running them, so no
 * time has to pass.
 */
import { expect, it } from 'vitest';
import { startHeartbeat } from './heartbeat.ts';

it('beats at once and after every period, ahead of other tasks, also when a beat is lost', () => {
  const posted: { task: () => void; options: unknown }[] = [];
  const scheduler = {
    async postTask(task: () => void, options: unknown) {
      posted.push({ task, options });
    },
  };
  let beats = 0;
  const send = () => {
    beats += 1;
    if (beats === 2) throw new Error('no connection');
  };
  expect(startHeartbeat(send, scheduler, 2500)).toBe(true);
  // The start made beat 1; this task makes beat 2, which throws but still posts the task for beat
  // 3.
  posted[0]?.task();
  posted[1]?.task();
  expect(beats).toBe(3);
  expect(posted[2]?.options).toEqual({ priority: 'user-blocking', delay: 2500 });
});

it('does nothing on a page that cannot put a task ahead of others', () => {
  let beats = 0;
  expect(startHeartbeat(() => (beats += 1), undefined, 2500)).toBe(false);
  expect(beats).toBe(0);
});
