import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { Database } from './database.ts';

it('keeps its rows over a restart, and guards every table by row rules', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'database-'));
  const log: string[] = [];
  const open = () => Database.open(folder, (line) => log.push(line));
  const first = await open();
  await first.own((sql) => sql.query(`insert into auth.users (email) values ('ann@example.com')`));
  await first.close();

  const second = await open();
  const { rows } = await second.own((sql) => sql.query('select email from public.profiles'));
  expect(rows).toEqual([{ email: 'ann@example.com' }]);
  const unguarded = await second.own((sql) =>
    sql.query(`select relname from pg_class where relnamespace = 'public'::regnamespace
      and relkind in ('r', 'p') and not relrowsecurity`),
  );
  expect(unguarded.rows).toEqual([]);
  await second.own((sql) => sql.query(`update migrations.applied set digest = 'older'`));
  await second.close();

  expect(log).toEqual([]);
  await (await open()).close();
  expect(log).toContainEqual(expect.stringContaining('schema/001-profiles.sql has changed'));
  await rm(folder, { recursive: true });
});
