import { PNG } from 'pngjs';
import { S52_COLOUR_TABLES } from '../../src/portrayal/catalogue/colour-tables.ts';
import { SYMBOL_FAMILIES } from '../../src/portrayal/style/chart-style.ts';

/** The client draws its own symbols; the renderer only wants to find a sheet, in these two files. */
export const NO_SPRITES = {
  json: '{}',
  png: PNG.sync.write(new PNG({ width: 1, height: 1 })),
};

/** The sheets that the client's styles name, without their endings. */
export const spriteNames = (): string[] =>
  SYMBOL_FAMILIES.flatMap((family) =>
    Object.keys(S52_COLOUR_TABLES).flatMap((table) =>
      ['', '@2x'].map((ratio) => `${family}-${table.toLowerCase()}${ratio}`),
    ),
  );
