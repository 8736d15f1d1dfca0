/*
 * Turns the query string of a table request into pieces of SQL: a select list, a condition, an
 * order and a page. Nothing is run here; the caller joins the pieces into one statement and sends
 * them with the Values they were bound to, because placeholders are numbered in the order of
 * binding. A filter goes from condition through joined, which calls itself for nested groups, to
 * test and comparison. Text that cannot be read, or a column that the table lacks, throws a
 * refusal with status 400.
 */
import { Refusal } from './call.ts';
import type { Table } from './catalogue.ts';

/**
 * The query language of the tables, turned into SQL. Every value becomes a bound parameter, every
 * name comes out of the catalogue, operators and directions out of the lists below.
 */

const COMPARISONS: Readonly<Record<string, string>> = {
  eq: '=',
  neq: '<>',
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  like: 'like',
  ilike: 'ilike',
};
/**
 * These words go into the SQL as keywords, because `is` does not take a bound parameter.
 */
const STATES: Readonly<Record<string, string>> = {
  null: 'null',
  not_null: 'not null',
  true: 'true',
  false: 'false',
  unknown: 'unknown',
};
const DIRECTIONS: Readonly<Record<string, string>> = {
  asc: 'asc',
  desc: 'desc',
  nullsfirst: 'nulls first',
  nullslast: 'nulls last',
};
/**
 * condition passes over these names, so at the top level a column called `limit` cannot be
 * filtered.
 */
const WORDS = new Set(['select', 'order', 'limit', 'offset', 'on_conflict', 'columns']);
/**
 * The outermost group is depth 1, so ten levels pass and the eleventh is refused.
 */
const DEEPEST_NESTING = 10;

/** Collects the values of one statement. */
export class Values {
  readonly list: string[] = [];

  /**
   * The first value bound as bigint yields `$1::text::bigint`. Values travel as text and the
   * database casts them, so a text that does not fit its type fails there and not here.
   */
  bind(text: string, type = 'text'): string {
    this.list.push(text);
    return `$${this.list.length}::text${type === 'text' ? '' : `::${type}`}`;
  }
}

export function quote(name: string): string {
  return `"${name.replaceAll('"', '""')}"`;
}

export function restRefusal(status: number, code: string, message: string, hint?: string): Refusal {
  return new Refusal(status, { code, message, details: null, hint: hint ?? null });
}

/** A column of `_t`, the name that the statement gives to its table. */
function columnOf(table: Table, name: string): { sql: string; type: string } {
  const type = table.columns.get(name);
  if (!type) throw restRefusal(400, '42703', `column ${table.name}.${name} does not exist`);
  return { sql: `_t.${quote(name)}`, type };
}

export function selection(table: Table, query: URLSearchParams): string {
  // An absent or empty `select` means `*`, which expands to the catalogue's columns.
  const names = splitList(query.get('select') || '*').flatMap((name) =>
    name === '*' ? [...table.columns.keys()] : [unquote(name)],
  );
  return names.map((name) => columnOf(table, name).sql).join(', ');
}

/** The condition without `where`, or null when the request filters nothing. */
export function condition(table: Table, query: URLSearchParams, values: Values): string | null {
  const tests: string[] = [];
  // A repeated name gives one test each time: `id=gte.1&id=lt.5` requires both.
  for (const [name, value] of query) {
    if (WORDS.has(name)) continue;
    const group = /^(not\.)?(and|or)$/.exec(name);
    tests.push(
      group
        ? joined(table, group[2]!, value, Boolean(group[1]), values, 1)
        : test(table, name, value, values, false),
    );
  }
  return tests.length > 0 ? tests.join(' and ') : null;
}

export function ordering(table: Table, query: URLSearchParams): string {
  const order = query.get('order');
  if (!order) return '';
  const terms = splitList(order).map((term) => {
    const [name = '', ...rest] = splitName(term);
    // `lat.desc.nullslast` splits into `lat` and `desc.nullslast`, and the latter into two words
    // that are looked up one by one.
    const words = rest.join('.').split('.').filter(Boolean);
    return [columnOf(table, name).sql, ...words.map((word) => known(DIRECTIONS, word, term))].join(
      ' ',
    );
  });
  return ` order by ${terms.join(', ')}`;
}

export function paging(query: URLSearchParams, values: Values): string {
  let sql = '';
  for (const word of ['limit', 'offset']) {
    const text = query.get(word);
    if (text === null) continue;
    // Fifteen digits always fit a bigint; signs, fractions and an empty text are refused.
    if (!/^\d{1,15}$/.test(text)) throw unreadable(`${word}=${text}`);
    sql += ` ${word} ${values.bind(text, 'bigint')}`;
  }
  return sql;
}

function joined(
  table: Table,
  word: string,
  list: string,
  negated: boolean,
  values: Values,
  depth: number,
): string {
  const inner = /^\((.*)\)$/s.exec(list)?.[1];
  // An empty group is refused too, since `()` is no condition in SQL.
  if (!inner || depth > DEEPEST_NESTING) throw unreadable(list);
  const tests = splitList(inner).map((item) => {
    // A nested group has no dot before its bracket, as in `not.or(id.eq.1,id.eq.2)`; anything else
    // is read as `name.operator.value`.
    const group = /^(not\.)?(and|or)(\(.*\))$/s.exec(item);
    if (group) return joined(table, group[2]!, group[3]!, Boolean(group[1]), values, depth + 1);
    const [name, rest] = splitName(item);
    if (name === undefined || rest === undefined) throw unreadable(item);
    return test(table, name, rest, values, true);
  });
  // The brackets keep an `or` together when other tests are added with `and`.
  return `${negated ? 'not ' : ''}(${tests.join(word === 'or' ? ' or ' : ' and ')})`;
}

function test(table: Table, name: string, text: string, values: Values, inList: boolean): string {
  const column = columnOf(table, name);
  // The operator ends at the first dot after it, so `gt.42.3` gives `gt` and `42.3`.
  const [, negation, operator, rest] = /^(not\.)?([a-z]+)\.(.*)$/s.exec(text) ?? [];
  if (!operator || rest === undefined) throw unreadable(`${name}=${text}`);
  const sql = comparison(
    column,
    operator,
    inList && operator !== 'in' ? unquote(rest) : rest,
    values,
  );
  return negation ? `not (${sql})` : sql;
}

function comparison(
  column: { sql: string; type: string },
  operator: string,
  text: string,
  values: Values,
): string {
  if (operator === 'is') return `${column.sql} is ${known(STATES, text.toLowerCase(), text)}`;
  if (operator === 'in') {
    const inner = /^\((.*)\)$/s.exec(text)?.[1];
    if (inner === undefined) throw unreadable(`in.${text}`);
    const items = splitList(inner).map((item) => values.bind(unquote(item), column.type));
    // SQL has no empty `in ()`, so `in.()` becomes false, and `not.in.()` matches every row.
    return items.length > 0 ? `${column.sql} in (${items.join(', ')})` : 'false';
  }
  const sign = known(COMPARISONS, operator, `${operator}.${text}`);
  if (operator === 'like' || operator === 'ilike') {
    // `*_100%` is bound as `%_100%`: the star is another way to write `%`, while `%` and `_` keep
    // their meaning. The pattern stays text whatever the column's type.
    return `${column.sql} ${sign} ${values.bind(text.replaceAll('*', '%'))}`;
  }
  return `${column.sql} ${sign} ${values.bind(text, column.type)}`;
}

function known(list: Readonly<Record<string, string>>, word: string, where: string): string {
  // Looking at own keys only keeps inherited names such as `constructor` from counting as
  // operators.
  const sql = Object.hasOwn(list, word) ? list[word] : undefined;
  if (!sql) throw unreadable(where);
  return sql;
}

function unreadable(text: string): Refusal {
  return restRefusal(400, 'PGRST100', `"failed to parse (${text.slice(0, 200)})"`);
}

/** Splits at the commas that stand outside quotes and brackets. */
function splitList(text: string): string[] {
  const items: string[] = [];
  let start = 0;
  let depth = 0;
  let quoted = false;
  for (let at = 0; at < text.length; at += 1) {
    const sign = text[at];
    if (quoted) {
      // A backslash shields the next character, so `\"` does not end the quoted part.
      if (sign === '\\') at += 1;
      else if (sign === '"') quoted = false;
    } else if (sign === '"') quoted = true;
    else if (sign === '(') depth += 1;
    else if (sign === ')') depth -= 1;
    else if (sign === ',' && depth === 0) {
      items.push(text.slice(start, at));
      start = at + 1;
    }
  }
  if (quoted || depth !== 0) throw unreadable(text);
  if (text !== '') items.push(text.slice(start));
  return items;
}

/** `name.rest`, where the name may stand in quotes. */
function splitName(text: string): [string, string] | [string] {
  // A quoted name may contain dots: `"a.b".eq.1` gives `a.b` and `eq.1`. Without a dot after the
  // name there is no second element, which ordering accepts and joined refuses.
  const [, quoted, plain, rest] = /^(?:("(?:[^"\\]|\\.)*")|([^.]*))(?:\.(.*))?$/s.exec(text) ?? [];
  const name = quoted ? unquote(quoted) : (plain ?? '');
  return rest === undefined ? [name] : [name, rest];
}

function unquote(text: string): string {
  // Text without quotes at both ends comes back unchanged, backslashes included.
  const inner = /^"(.*)"$/s.exec(text)?.[1];
  return inner === undefined ? text : inner.replace(/\\(.)/gs, '$1');
}
