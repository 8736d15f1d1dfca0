import { type ChildProcess, fork } from 'node:child_process';
import { join } from 'node:path';
import { PROJECT_ROOT } from '../../src/node/project-root.ts';
import type { Computer } from './boat-network.ts';
import { inTime } from './in-time.ts';
import type { PhoneDeeds } from './phone-app.ts';

/** Has a phone on another computer do something. */
export class PhoneAboard {
  readonly #process: ChildProcess;
  #count = 0;

  constructor(computer: Computer) {
    this.#process = fork(join(PROJECT_ROOT, 'e2e', 'support', 'phone-app.ts'), {
      cwd: PROJECT_ROOT,
      execPath: computer.node,
      execArgv: ['--import', 'tsx'],
    });
  }

  do<Name extends keyof PhoneDeeds>(
    name: Name,
    ...values: Parameters<PhoneDeeds[Name]>
  ): Promise<Awaited<ReturnType<PhoneDeeds[Name]>>> {
    this.#count += 1;
    const id = this.#count;
    const done = new Promise<Awaited<ReturnType<PhoneDeeds[Name]>>>((resolve, reject) => {
      const hear = (answer: { id: number; value?: unknown; failure?: string }) => {
        if (answer.id !== id) return;
        this.#process.off('message', hear);
        if (answer.failure) reject(new Error(answer.failure));
        else resolve(answer.value as Awaited<ReturnType<PhoneDeeds[Name]>>);
      };
      this.#process.on('message', hear);
      this.#process.send({ id, name, values }, (failure) => failure && reject(failure));
    });
    return inTime(done, () => `no answer of the phone to ${JSON.stringify([name, ...values])}`);
  }

  end(): void {
    this.#process.kill();
  }
}
