import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { PGlite, type Transaction } from '@electric-sql/pglite';
import { needRoom } from '../disk-room.ts';
import { type Catalogue, readCatalogue } from './catalogue.ts';
import type { Claims } from './signing.ts';

export type Sql = Pick<Transaction, 'query' | 'exec'>;

/** First what a hosted project already has, then the application's own schema. */
const MIGRATIONS = ['hosted', 'schema'] as const;

/** The major version of the embedded database. It can't read the files of another one. */
const POSTGRES_VERSION = '17';

/** Postgres in this process. Requests run one after another, each in a transaction of its own. */
export class Database {
  readonly #folder: string;
  readonly #postgres: PGlite;
  readonly catalogue: Catalogue;

  private constructor(folder: string, postgres: PGlite, catalogue: Catalogue) {
    this.#folder = folder;
    this.#postgres = postgres;
    this.catalogue = catalogue;
  }

  static async open(folder: string, log: (line: string) => void): Promise<Database> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    await needRoom(folder);
    const migrations = await readMigrations();
    const version = await readFile(join(folder, 'PG_VERSION'), 'utf8').catch(() => null);
    if (version !== null && version.trim() !== POSTGRES_VERSION) {
      await setAside(folder, `PostgreSQL ${version.trim()} made it`, log);
    }
    const postgres = await openStanding(folder, migrations, log);
    try {
      await migrate(postgres, migrations);
      return new Database(folder, postgres, await readCatalogue(postgres));
    } catch (error) {
      await postgres.close();
      throw error;
    }
  }

  /** Under the role and the claims of a token: row rules hold. */
  async as<T>(
    claims: Claims,
    access: 'read' | 'write',
    work: (sql: Sql) => Promise<T>,
  ): Promise<T> {
    if (access === 'write') await needRoom(this.#folder);
    return this.#postgres.transaction(async (sql) => {
      if (access === 'read') await sql.exec('set transaction read only');
      await sql.query(`select set_config('request.jwt.claims', $1, true)`, [
        JSON.stringify(claims),
      ]);
      await sql.exec(
        `set local role ${claims.role === 'authenticated' ? 'authenticated' : 'anon'}`,
      );
      return work(sql);
    });
  }

  /** As the backend itself, past every row rule. */
  async own<T>(work: (sql: Sql) => Promise<T>): Promise<T> {
    await needRoom(this.#folder);
    return this.#postgres.transaction(work);
  }

  async close(): Promise<void> {
    const { exitCode } = process;
    await this.#postgres.close();
    // The database's own process would end well here, and with it ours, whatever has failed.
    process.exitCode = exitCode;
  }
}

export function isDatabaseError(
  error: unknown,
): error is Error & { code: string; detail?: string; hint?: string } {
  return error instanceof Error && 'severity' in error && 'code' in error;
}

/** True when the database can't hold a value that it was given: a text with a NUL, for one. */
export const isUnfitValue = (error: unknown): boolean =>
  isDatabaseError(error) && error.code.startsWith('22');

interface Migration {
  name: string;
  text: string;
  digest: string;
}

async function readMigrations(): Promise<Migration[]> {
  const migrations: Migration[] = [];
  for (const folder of MIGRATIONS) {
    const place = new URL(`./${folder}/`, import.meta.url);
    for (const file of (await readdir(place)).filter((each) => each.endsWith('.sql')).sort()) {
      const text = await readFile(new URL(file, place), 'utf8');
      const digest = createHash('sha256').update(text).digest('hex');
      migrations.push({ name: `${folder}/${file}`, text, digest });
    }
  }
  return migrations;
}

/** Opens the database, or an empty one in place of what other migrations have made. */
async function openStanding(
  folder: string,
  migrations: readonly Migration[],
  log: (line: string) => void,
): Promise<PGlite> {
  const postgres = await PGlite.create(folder);
  const outdated = await findOutdated(postgres, migrations);
  if (!outdated) return postgres;
  await postgres.close();
  await setAside(folder, `${outdated} has changed since`, log);
  return PGlite.create(folder);
}

/** A file that the database was made with and that stands here no longer, or not as it was. */
async function findOutdated(
  postgres: PGlite,
  migrations: readonly Migration[],
): Promise<string | undefined> {
  const standing = new Map(migrations.map(({ name, digest }) => [name, digest]));
  const applied = await readApplied(postgres);
  return applied.find(({ name, digest }) => standing.get(name) !== digest)?.name;
}

async function readApplied(postgres: PGlite): Promise<{ name: string; digest: string }[]> {
  await postgres.exec(`
    create schema if not exists migrations;
    create table if not exists migrations.applied (
      name text primary key, digest text not null, applied_at timestamptz not null default now()
    )`);
  const { rows } = await postgres.query<{ name: string; digest: string }>(
    'select name, digest from migrations.applied',
  );
  return rows;
}

async function migrate(postgres: PGlite, migrations: readonly Migration[]): Promise<void> {
  const applied = new Set((await readApplied(postgres)).map(({ name }) => name));
  for (const { name, text, digest } of migrations) {
    if (applied.has(name)) continue;
    await postgres.transaction(async (sql) => {
      await sql.exec(text);
      await sql.query('insert into migrations.applied (name, digest) values ($1, $2)', [
        name,
        digest,
      ]);
    });
  }
}

async function setAside(folder: string, why: string, log: (line: string) => void): Promise<void> {
  const place = `${folder}-until-${new Date().toISOString().replace(/[:.]/g, '-')}`;
  await rename(folder, place);
  await mkdir(folder, { mode: 0o700 });
  log(`The backend starts with an empty database: it can't go on with the last one (${why}).`);
  log(`That one is kept in ${place}. Sign in again; any name works.`);
}
