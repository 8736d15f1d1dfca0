import { createInterface } from 'node:readline';
import { createLogJudge } from './log-judge.ts';

// Tells what the application makes of a captured log, one JSON object for each line:
//
//     npm run --silent replay < boat.log

// Whoever reads the answers may have seen enough.
process.stdout.on('error', () => process.exit());
process.stdin.setEncoding('latin1');

if (process.stdin.isTTY) {
  console.error('Waiting for lines of a log. To read a file: npm run --silent replay < boat.log');
}

const judge = createLogJudge();
let line = 0;
for await (const text of createInterface({ input: process.stdin })) {
  line++;
  if (text.trim() === '') continue;
  const goesOn = process.stdout.write(`${JSON.stringify({ line, ...judge(text) })}\n`);
  if (!goesOn) await new Promise((resolve) => process.stdout.once('drain', resolve));
}
