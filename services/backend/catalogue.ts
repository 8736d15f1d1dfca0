/*
 * Reads from the Postgres system tables which tables, views and functions the `public` schema
 * offers. `readCatalogue` runs one query for the columns, folds its rows into one entry per table,
 * and then runs a second for the functions. The result is a snapshot: later changes to the schema
 * don't show until it is read again.
 */
import type { PGlite } from '@electric-sql/pglite';

export interface Table {
  name: string;
  /** Type by column name, as it is written in a cast. */
  columns: ReadonlyMap<string, string>;
  /**
   * Empty for a view; otherwise in the order of the table's columns, not that of the key's
   * definition.
   */
  primaryKey: readonly string[];
}

export interface Procedure {
  name: string;
  arguments: readonly { name: string; type: string; optional: boolean }[];
  returns: 'nothing' | 'one' | 'many';
  /**
   * True for functions declared stable or immutable, false for volatile ones, which is the default
   * in Postgres.
   */
  reads: boolean;
}

/** The names that a request may use. Whatever isn't here never reaches a statement. */
export interface Catalogue {
  tables: ReadonlyMap<string, Table>;
  /**
   * A list and not a map, since overloaded functions share a name.
   */
  procedures: readonly Procedure[];
}

export async function readCatalogue(postgres: Pick<PGlite, 'query'>): Promise<Catalogue> {
  const columns = await postgres.query<{
    name: string;
    column: string;
    type: string;
    key: boolean;
  }>(`
    select c.relname as name, a.attname as column, format_type(a.atttypid, null) as type,
      exists (select from pg_index i where i.indrelid = c.oid and i.indisprimary
        and a.attnum = any (i.indkey)) as key
    from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
    where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'v', 'p')
    order by c.relname, a.attnum`);
  const tables = new Map<
    string,
    { name: string; columns: Map<string, string>; primaryKey: string[] }
  >();
  // One row per column; the first row of a table creates its entry and later ones extend it.
  for (const { name, column, type, key } of columns.rows) {
    const table = tables.get(name) ?? {
      name,
      columns: new Map<string, string>(),
      primaryKey: [] as string[],
    };
    table.columns.set(column, type);
    if (key) table.primaryKey.push(column);
    tables.set(name, table);
  }
  // Defaults belong to the last arguments: with three arguments and one default, only `i = 3`
  // exceeds 3 - 1 and is optional.
  const procedures = await postgres.query<Procedure>(`
    select p.proname as name, p.provolatile <> 'v' as reads,
      case when p.prorettype = 'void'::regtype then 'nothing'
        when p.proretset then 'many' else 'one' end as returns,
      coalesce((
        select json_agg(json_build_object(
          'name', coalesce(p.proargnames[i], ''),
          'type', format_type(p.proargtypes[i - 1], null),
          'optional', i > p.pronargs - p.pronargdefaults) order by i)
        from generate_series(1, p.pronargs) i
      ), '[]') as arguments
    from pg_proc p
    where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
      and p.prorettype <> 'trigger'::regtype`);
  return { tables, procedures: procedures.rows };
}
