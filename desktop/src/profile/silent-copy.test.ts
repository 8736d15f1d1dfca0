import { expect, it, vi } from 'vitest';
import type { InstanceAnswer, MessageBox } from '../../shell/shell.ts';
import type { ProcessTable } from '../sessions/process-table.ts';
import { takeProfile } from './silent-copy.ts';

const END = 1;
const silent = (pid: number | null, settles: Promise<'taken' | 'gone'> = new Promise(() => {})) =>
  ({ kind: 'silent', copy: { pid, settles } }) as const;

it.each([
  { what: 'nobody has it', answers: [{ kind: 'first' }], has: true, asked: 0 },
  { what: 'a copy runs', answers: [{ kind: 'handed-over' }], has: false, asked: 0 },
  { what: 'the user waits', answers: [silent(7)], pressed: 0, has: false, asked: 1 },
  {
    what: 'the user ends the silent copy',
    answers: [silent(7), { kind: 'first' }],
    pressed: END,
    has: true,
    asked: 1,
  },
  {
    what: 'the silent copy can not be ended',
    answers: [silent(7)],
    pressed: END,
    immortal: true,
    has: false,
    asked: 2,
  },
  { what: 'nothing is known of the silent copy', answers: [silent(null)], has: false, asked: 1 },
  {
    what: 'the silent copy wakes up',
    answers: [silent(7, Promise.resolve('taken'))],
    has: false,
    asked: 1,
  },
  {
    what: 'the silent copy ends by itself',
    answers: [silent(7, Promise.resolve('gone')), { kind: 'first' }],
    has: true,
    asked: 1,
  },
] as {
  what: string;
  answers: InstanceAnswer[];
  pressed?: number;
  immortal?: boolean;
  has: boolean;
  asked: number;
}[])('when $what', async ({ answers, pressed, immortal = false, has, asked }) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const boxes: MessageBox[] = [];
  let alive = true;
  const processes = {
    sleep: () => {},
    isAlive: () => alive || immortal,
    signal: () => {
      alive = false;
    },
  } as unknown as ProcessTable;
  const askApart = (box: MessageBox) => {
    boxes.push(box);
    let close = () => {};
    const answer = new Promise<number>((resolve) => {
      close = () => resolve(0);
      if (pressed !== undefined || !box.buttons) setTimeout(resolve, 10, pressed ?? 0);
    });
    return { answer, close };
  };
  const taken = takeProfile(
    {
      application: { takeSingleInstanceLock: async () => answers.shift()! },
      dialogs: { askApart },
    },
    { hidden: false, processes },
  );
  await vi.runAllTimersAsync();
  expect([await taken, boxes.length, answers]).toEqual([has, asked, []]);
  vi.useRealTimers();
});
