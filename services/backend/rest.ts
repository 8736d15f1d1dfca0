/*
 * Answers a request by building one SQL statement and running it through the database with the
 * claims read from the token. A path under `rpc/` leads to a procedure found by its name and
 * argument names; any other path is looked up as a table and handled by onTable. Bodies go in as
 * one JSON parameter that the database unpacks into typed columns, and results come back as JSON
 * text that is mostly passed on as it is. Database errors are turned into HTTP refusals in one
 * place, at the end of answer.
 */
import { bearerOf, type Call, isObject, type Reply } from './call.ts';
import type { Procedure, Table } from './catalogue.ts';
import { type Database, isDatabaseError, type Sql } from './database.ts';
import {
  condition,
  ordering,
  paging,
  quote,
  restRefusal,
  selection,
  Values,
} from './rest-query.ts';
import type { Claims, Signer } from './signing.ts';

/** Tables and procedures over HTTP, each request under the role and claims of its token. */
export class Rest {
  readonly #database: Database;
  readonly #signer: Signer;

  constructor(database: Database, signer: Signer) {
    this.#database = database;
    this.#signer = signer;
  }

  async answer(call: Call): Promise<Reply> {
    const claims = this.#claims(call);
    try {
      const [, procedure] = /^rpc\/([^/]+)$/.exec(call.path) ?? [];
      // The await matters: a promise returned without it would reject after the try block was
      // left, and the error would miss refusalOf.
      if (procedure) return await this.#run(procedure, call, claims);
      const table = this.#database.catalogue.tables.get(call.path);
      if (!table) {
        throw restRefusal(
          404,
          'PGRST205',
          `Could not find the table 'public.${call.path}' in the schema cache`,
        );
      }
      // Every method but GET asks for write access, even one that onTable then refuses.
      const access = call.method === 'GET' ? 'read' : 'write';
      return await this.#database.as(claims, access, (sql) => onTable(sql, table, call));
    } catch (error) {
      throw refusalOf(error, claims);
    }
  }

  #claims(call: Call): Claims {
    // Without a bearer token the API key itself is read as the token, so its claims apply.
    const token = bearerOf(call.headers) ?? String(call.headers.apikey);
    const read = this.#signer.read(token);
    if (read.kind === 'valid') return read.claims;
    if (read.kind === 'expired') throw restRefusal(401, 'PGRST303', 'JWT expired');
    throw restRefusal(401, 'PGRST301', 'No suitable key or wrong key type');
  }

  async #run(name: string, call: Call, claims: Claims): Promise<Reply> {
    if (call.method !== 'POST') throw methodRefused();
    // An empty body counts as a call without arguments, although parse alone would refuse it.
    const given = call.body.length > 0 ? parse(call.body) : {};
    if (!isObject(given)) throw restRefusal(400, 'PGRST102', 'The arguments must be a JSON object');
    // Procedures may share a name; the first whose arguments fit the given keys is taken.
    const procedure = this.#database.catalogue.procedures.find((each) => takes(each, given, name));
    if (!procedure) {
      const names = Object.keys(given).join(', ');
      throw restRefusal(
        404,
        'PGRST202',
        `Could not find the function public.${name}(${names}) in the schema cache`,
      );
    }
    return this.#database.as(claims, procedure.reads ? 'read' : 'write', async (sql) => {
      const { rows } = await sql.query<{ body: string | null }>(callOf(procedure, given), [
        JSON.stringify(given),
      ]);
      if (procedure.returns === 'nothing') return { status: 204 };
      // A result that is SQL null arrives as null and is sent as the JSON word `null`.
      return json(200, rows[0]?.body ?? 'null');
    });
  }
}

async function onTable(sql: Sql, table: Table, call: Call): Promise<Reply> {
  const { query } = call;
  const values = new Values();
  const target = `public.${quote(table.name)} as _t`;
  if (call.method === 'GET') {
    // The condition is bound before the paging: `id=eq.2&limit=1` makes 2 the first parameter and
    // 1 the second. The numbers follow the order of the calls, not the place in the text.
    const where = condition(table, query, values);
    const rows = `select ${selection(table, query)} from ${target}${where ? ` where ${where}` : ''}`;
    return collect(
      sql,
      call,
      `with _r as (${rows}${ordering(table, query)}${paging(query, values)})`,
      values,
    );
  }
  let change: string;
  if (call.method === 'POST') {
    // A null here means an empty list or an object without keys; there is nothing to insert, and
    // that is answered as a success.
    const given = columnsGiven(table, call);
    if (!given)
      return preferred(call, 'return', 'representation') ? json(201, '[]') : { status: 201 };
    const rows = rowsGiven(given, table, call, values);
    const names = given.map(quote).join(', ');
    // Columns that are not named stay out of the insert, so the table's defaults fill them.
    change = `insert into ${target} (${names}) select ${names} from ${rows}${onConflict(table, call, given)}`;
  } else if (call.method === 'PATCH' || call.method === 'DELETE') {
    // A change without a filter would reach every row the caller may write, so it is refused
    // before any SQL runs.
    const where = condition(table, query, values);
    if (!where) {
      const word = call.method === 'PATCH' ? 'UPDATE' : 'DELETE';
      throw restRefusal(400, '21000', `${word} requires a WHERE clause`);
    }
    // Left unheeded, a limit would let the change reach further than the caller meant.
    if (query.has('limit') || query.has('offset')) {
      throw restRefusal(400, 'PGRST100', 'limit and offset are for reading only');
    }
    if (call.method === 'DELETE') change = `delete from ${target} where ${where}`;
    else {
      const given = columnsGiven(table, call);
      if (!given) throw restRefusal(400, 'PGRST102', 'There is nothing to change');
      const rows = rowsGiven(given, table, call, values);
      const changes = given.map((name) => `${quote(name)} = _b.${quote(name)}`).join(', ');
      // `_t` is the table and `_b` the row from the body. For `id=eq.1` and a body with `name`,
      // the filter value is the first parameter and the body the second.
      change = `update ${target} set ${changes} from ${rows} where ${where}`;
    }
  } else throw methodRefused();

  if (!preferred(call, 'return', 'representation')) {
    // Nothing is read back: a rule may allow writing to somebody who may not read.
    await sql.query(change, values.list);
    return { status: call.method === 'POST' ? 201 : 204 };
  }
  // The changed rows become `_r`, so reading and writing share the same way of making the answer.
  return collect(sql, call, `with _r as (${change} returning ${selection(table, query)})`, values);
}

/** Runs a statement whose rows are `_r`, and lets the database write them as JSON. */
async function collect(sql: Sql, call: Call, rows: string, values: Values): Promise<Reply> {
  // Aggregating no rows gives null in SQL, hence the fallback to an empty list.
  const result = await sql.query<{ body: string; count: number }>(
    `${rows} select coalesce(json_agg(_r), '[]')::text as body, count(*)::int as count from _r`,
    values.list,
  );
  const { body, count } = result.rows[0]!;
  const status = call.method === 'POST' ? 201 : 200;
  // By default the answer is a list; this media type asks for exactly one object.
  if (!/application\/vnd\.pgrst\.object/.test(call.headers.accept ?? '')) return json(status, body);
  if (count !== 1) {
    const refusal = restRefusal(
      406,
      'PGRST116',
      'Cannot coerce the result to a single JSON object',
    );
    refusal.reply.body = {
      ...(refusal.reply.body as object),
      details: `The result contains ${count} rows`,
    };
    // Thrown and not returned, from inside the function given to the database: an update that hits
    // two rows when one was wanted must leave neither changed.
    throw refusal;
  }
  return json(status, JSON.stringify((JSON.parse(body) as unknown[])[0]));
}

/** The columns that the body fills, or null when it holds no row. */
function columnsGiven(table: Table, call: Call): string[] | null {
  const body = parse(call.body);
  const rows = Array.isArray(body) ? body : [body];
  if (!rows.every(isObject)) {
    throw restRefusal(400, 'PGRST102', 'The body must be a JSON object or a list of them');
  }
  if (!rows[0]) return null;
  const columns = call.query.get('columns');
  // With `columns` in the query, that list decides and the rows may differ in their keys. Without
  // it the keys of the first row decide.
  const names = columns
    ? columns.split(',').map((name) => name.replace(/^"(.*)"$/, '$1'))
    : Object.keys(rows[0]);
  for (const name of names) {
    if (table.columns.has(name)) continue;
    throw restRefusal(
      400,
      'PGRST204',
      `Could not find the '${name}' column of '${table.name}' in the schema cache`,
    );
  }
  // Equal counts and every name present mean the same set of keys, in any order. `{id, name}` next
  // to `{id}` is refused, since the missing name would otherwise be read as null.
  const alike = (row: object) =>
    Object.keys(row).length === names.length && names.every((name) => Object.hasOwn(row, name));
  if (!columns && !rows.every(alike)) {
    throw restRefusal(400, 'PGRST102', 'All object keys must match');
  }
  return names.length > 0 ? names : null;
}

function rowsGiven(given: readonly string[], table: Table, call: Call, values: Values): string {
  const columns = given.map((name) => `${quote(name)} ${table.columns.get(name)}`).join(', ');
  // The whole body is a single parameter, so the number of rows does not change the number of
  // placeholders.
  const body = values.bind(call.body.toString(), 'json');
  // The first character that is not white space tells a list from an object. Reading as latin1
  // maps each byte to one character, so the cut at 100 bytes cannot split one.
  return /^\s*\[/.test(call.body.toString('latin1', 0, 100))
    ? `json_to_recordset(${body}) as _b (${columns})`
    : `json_to_record(${body}) as _b (${columns})`;
}

function onConflict(table: Table, call: Call, given: readonly string[]): string {
  const merge = preferred(call, 'resolution', 'merge-duplicates');
  if (!merge && !preferred(call, 'resolution', 'ignore-duplicates')) return '';
  const named = call.query.get('on_conflict')?.split(',');
  // Without `on_conflict` the primary key decides what counts as a duplicate.
  const keys = named ?? table.primaryKey;
  const unknown = keys.find((name) => !table.columns.has(name));
  if (unknown !== undefined) {
    throw restRefusal(400, '42703', `column "${unknown}" does not exist`);
  }
  const target = ` on conflict (${keys.map(quote).join(', ')})`;
  if (!merge) return `${target} do nothing`;
  // `excluded` is the row that was to be inserted. Only the given columns are overwritten; the
  // others keep what they hold.
  const changes = given.map((name) => `${quote(name)} = excluded.${quote(name)}`);
  return `${target} do update set ${changes.join(', ')}`;
}

/**
 * Every given key must be an argument, and every argument without a default must be given.
 * `rename_marks` fits with `p_ids` and `p_name` alone, because `p_note` is optional.
 */
function takes(procedure: Procedure, given: Record<string, unknown>, name: string): boolean {
  const known = new Set(procedure.arguments.map((each) => each.name));
  return (
    procedure.name === name &&
    Object.keys(given).every((each) => known.has(each)) &&
    procedure.arguments.every((each) => each.optional || Object.hasOwn(given, each.name))
  );
}

function callOf(procedure: Procedure, given: Record<string, unknown>): string {
  // Arguments that were not sent are left out of the call, so that their defaults apply; passing
  // null would override them.
  const passed = procedure.arguments.filter(({ name }) => Object.hasOwn(given, name));
  const columns = passed.map(({ name, type }) => `${quote(name)} ${type}`).join(', ');
  const list = passed.map(({ name }) => `${quote(name)} => _a.${quote(name)}`).join(', ');
  const result = `public.${quote(procedure.name)}(${list}) as _r`;
  // `_given` stays even without arguments, because the statement is always sent with one parameter
  // and must mention it. `_a` is dropped then, since a record needs at least one column.
  const source =
    passed.length > 0
      ? `(select $1::text::json as _body) _given, json_to_record(_given._body) as _a (${columns}), ${result}`
      : `(select $1::text::json as _body) _given, ${result}`;
  // A procedure that returns many rows yields one list, `[]` when there are none; otherwise the
  // single result is converted directly.
  const rows = procedure.returns === 'many' ? `coalesce(json_agg(_r), '[]')` : 'to_json(_r)';
  return `select ${rows}::text as body from ${source}`;
}

function parse(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    throw restRefusal(400, 'PGRST102', 'Empty or invalid json');
  }
}

function preferred(call: Call, name: string, value: string): boolean {
  const prefer = String(call.headers.prefer ?? '');
  // The header may hold several wishes, as in `return=representation,resolution=merge-duplicates`;
  // each must match whole.
  return prefer.split(',').some((each) => each.trim() === `${name}=${value}`);
}

function json(status: number, body: string): Reply {
  return { status, headers: { 'content-type': 'application/json; charset=utf-8' }, body };
}

function methodRefused(): Error {
  return restRefusal(405, 'PGRST117', 'Unsupported HTTP method');
}

/** What the database refuses, with the status that the client library expects for it. */
function refusalOf(error: unknown, claims: Claims): unknown {
  // Refusals thrown by the code above are no database errors and pass through unchanged.
  if (!isDatabaseError(error)) return error;
  const { code, message, detail, hint } = error;
  const refusal = restRefusal(statusOf(code, claims), code, message, hint);
  // The body is set again because restRefusal leaves `details` null, and here the database may
  // have supplied one.
  refusal.reply.body = { code, message, details: detail ?? null, hint: hint ?? null };
  return refusal;
}

function statusOf(code: string, claims: Claims): number {
  // Somebody without a session may gain the right by signing in, hence 401; a signed-in person
  // gets 403.
  if (code === '42501') return claims.role === 'anon' ? 401 : 403;
  if (code === '23503' || code === '23505') return 409;
  // A procedure chooses its own status: raise sqlstate 'PT404'.
  const own = /^PT([45]\d\d)$/.exec(code)?.[1];
  // `PT418` gives 418, while `PT200` does not match and ends as 500 below.
  if (own) return Number(own);
  // Errors that come from the request's data or names, such as `22P02` for a failed cast, give
  // 400; whatever is left counts as the server's own failure.
  return /^(2[1-3]|42|P0)/.test(code) ? 400 : 500;
}
