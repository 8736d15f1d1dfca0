import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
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
  await second.close();
  expect(log).toEqual([]);
  await rm(folder, { recursive: true });
});

it('sets aside what it cannot go on with, and says where', async () => {
  const parent = await mkdtemp(join(tmpdir(), 'database-'));
  const folder = join(parent, 'database');
  const log: string[] = [];
  const open = () => Database.open(folder, (line) => log.push(line));
  const first = await open();
  await first.own((sql) => sql.exec(`update migrations.applied set digest = 'older'`));
  await first.own((sql) => sql.query(`insert into auth.users (email) values ('ann@example.com')`));
  await first.close();
  const second = await open();
  expect(log[0]).toMatch(/hosted\/001_auth\.sql has changed since/);
  const { rows } = await second.own((sql) => sql.query('select from auth.users'));
  expect(rows).toEqual([]);
  await second.close();

  await writeFile(join(folder, 'PG_VERSION'), '18\n');
  await (await open()).close();
  expect(log[2]).toMatch(/PostgreSQL 18 made it/);
  const kept = (await readdir(parent)).filter((name) => name !== 'database');
  expect(kept).toHaveLength(2);
  for (const name of kept) expect(log.join('\n')).toContain(join(parent, name));
  await rm(parent, { recursive: true });
});
