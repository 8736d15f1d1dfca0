import { fork } from 'node:child_process';
import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import { hasPseudoTerminals } from './feeds/pseudo-terminal.fixture.ts';

const PROGRAM = fileURLToPath(new URL('ten-hours.fixture.ts', import.meta.url));

it.runIf(process.platform === 'linux' && hasPseudoTerminals)(
  'holds no more after ten hours in which every instrument came and went a hundred times',
  async () => {
    const program = fork(PROGRAM, { execArgv: ['--expose-gc', '--import', 'tsx'] });
    const ended = once(program, 'exit').then(([code]) => [`ended early: ${code}`]);
    onTestFinished(() => void program.kill());
    const [told] = await Promise.race([once(program, 'message'), ended]);
    expect(told).toMatchObject({ hours: expect.any(Number) });
    const { hours, before, after } = told;
    expect(hours).toBeGreaterThan(10);
    expect(after).toMatchObject({
      resources: before.resources,
      handles: before.handles,
      timers: before.timers,
    });
    // What is compiled on the way takes one.
    expect(after.megabytes - before.megabytes).toBeLessThan(3);
  },
);
