import type { AttributeValueTable, S57AttributeValue } from './drawn-values.ts';

/** Texts by attribute code. Shared by all callers, and frozen for that. */
export type CodeTexts = Readonly<Record<number, string>>;

export const NO_TEXTS: CodeTexts = Object.freeze({});

/** One text of each value, by attribute; missing where the value has none. */
export function textsByAttribute(
  values: Readonly<Record<string, AttributeValueTable>>,
  textOf: (value: S57AttributeValue) => string | undefined,
): ReadonlyMap<string, CodeTexts> {
  const tables = Object.entries(values).map(([acronym, table]) => {
    const texts: Record<number, string> = {};
    for (const value of Object.values(table)) {
      const text = textOf(value);
      if (text !== undefined) texts[value.code] = text;
    }
    return [acronym, Object.freeze(texts)] as const;
  });
  return new Map(tables);
}
