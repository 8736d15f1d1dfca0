import { type ColourTableName, S52_COLOUR_TABLES } from './colour-tables.ts';

/** The colour of a token as "#rrggbb"; text that names no token takes the table's ink. */
export function resolveColourToken(token: string, table: ColourTableName = 'DAY'): string {
  const colours: Readonly<Record<string, string>> = S52_COLOUR_TABLES[table];
  const colour = Object.hasOwn(colours, token) ? colours[token] : undefined;
  return colour ?? (table === 'NIGHT' ? '#c8aa78' : '#000000');
}

/** Tables for e-paper and other slow displays. */
export function isEinkTable(table: string): boolean {
  return table === 'EINK_COLOR' || isMonoEinkTable(table);
}

/** The e-paper tables that know greys only. */
export function isMonoEinkTable(table: string): boolean {
  return table === 'EINK_MONO' || table === 'EINK_NIGHT';
}
