import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { posix } from 'node:path';
import { expect, it } from 'vitest';
import { PROJECT_ROOT } from '../src/node/project-root.ts';

const read = (file: string) => readFileSync(posix.join(PROJECT_ROOT, file), 'utf8');

/** The README's rooms from the roof down: folders end in "/". */
function readRooms(readme: string): string[] {
  const rooms: string[] = [];
  let home = '';
  for (const line of readme.split('\n')) {
    const heading = /^[A-Z].*, in `(.+\/)`:$/.exec(line);
    if (heading) home = heading[1]!.replace('./', '');
    const room = /^\| `([^`]+)` \|/.exec(line);
    if (room) rooms.push(home + room[1]);
  }
  return rooms;
}

const README = read('README.md');
const ROOMS = readRooms(
  README.slice(README.indexOf('## Where things are'), README.indexOf('## Adding to it')),
);

const floorOf = (file: string) => ROOMS.findIndex((room) => file === room || file.startsWith(room));

const IMPORT = /(?:\bfrom|\bimport|@import|\bimport\()\s*(['"])(\.{1,2}\/[^'"?]+)/g;

const isProduct = (file: string) =>
  file.includes('/') && /\.(tsx?|mjs|css)$/.test(file) && !/\.(test|fixture)\.tsx?$/.test(file);

const files = execFileSync('git', ['ls-files', '--cached', '--others', '--exclude-standard'], {
  cwd: PROJECT_ROOT,
  encoding: 'utf8',
})
  .trim()
  .split('\n')
  .filter(isProduct);

it('gives every folder with code its place in the README', () => {
  expect(files.filter((file) => floorOf(file) < 0)).toEqual([]);
});

it('lets no file import from a room above its own', () => {
  const up = files.flatMap((file) =>
    [...read(file).matchAll(IMPORT)]
      .map(([, , path]) => posix.join(posix.dirname(file), path!))
      .filter((target) => floorOf(target) >= 0 && floorOf(target) < floorOf(file))
      .map((target) => `${file} imports ${target}`),
  );
  expect(up).toEqual([]);
});
