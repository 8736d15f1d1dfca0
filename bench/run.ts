import { readdirSync } from 'node:fs';
import type { Figure } from './measure.ts';

const OWN = new Set(['run.ts', 'measure.ts']);
const only = process.argv[2];

/** Every other file of this folder measures one thing and answers its figures. */
for (const file of readdirSync(import.meta.dirname).sort()) {
  if (OWN.has(file) || !file.endsWith('.ts') || (only && file !== `${only}.ts`)) continue;
  const { default: measure } = (await import(`./${file}`)) as {
    default: () => Promise<Figure[]>;
  };
  for (const { name, value, unit } of await measure()) {
    console.log(`${inOneWord(name)} ${Number(value.toPrecision(4))} ${unit}`);
  }
}
process.exit(0);

/** So that a program can read the lines, too. */
function inOneWord(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9]+/g, '-');
}
