import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { PGlite, type Transaction } from '@electric-sql/pglite';
import { needRoom } from '../disk-room.ts';
import { type Catalogue, readCatalogue } from './catalogue.ts';
import type { Claims } from './signing.ts';

export type Sql = Pick<Transaction, 'query' | 'exec'>;

/** First what a hosted project already has, then the application's own schema. */
const MIGRATIONS = ['hosted', 'schema'] as const;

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
    const postgres = await PGlite.create(folder);
    try {
      await migrate(postgres, log);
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

  close(): Promise<void> {
    return this.#postgres.close();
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

async function migrate(postgres: PGlite, log: (line: string) => void): Promise<void> {
  await postgres.exec(`
    create schema if not exists migrations;
    create table if not exists migrations.applied (
      name text primary key, digest text not null, applied_at timestamptz not null default now()
    )`);
  const { rows } = await postgres.query<{ name: string; digest: string }>(
    'select name, digest from migrations.applied',
  );
  const applied = new Map(rows.map(({ name, digest }) => [name, digest]));
  for (const folder of MIGRATIONS) {
    const place = new URL(`./${folder}/`, import.meta.url);
    const files = (await readdir(place)).filter((file) => file.endsWith('.sql')).sort();
    for (const file of files) {
      const text = await readFile(new URL(file, place), 'utf8');
      const name = `${folder}/${file}`;
      const digest = createHash('sha256').update(text).digest('hex');
      const before = applied.get(name);
      if (before === digest) continue;
      if (before !== undefined) {
        log(`${name} has changed since it was applied; delete the backend's data to start afresh`);
        continue;
      }
      await postgres.transaction(async (sql) => {
        await sql.exec(text);
        await sql.query('insert into migrations.applied (name, digest) values ($1, $2)', [
          name,
          digest,
        ]);
      });
    }
  }
}
