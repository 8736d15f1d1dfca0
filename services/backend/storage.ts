import { type Call, Refusal, type Reply, readObject } from './call.ts';
import { askerOf } from './questions.ts';
import type { Backend } from './server-function.ts';
import type { Claims } from './signing.ts';

const MOST_LISTED = 1_000;

/** Files of a bucket: what a folder holds, and their removal, under the row rules of whoever asks. */
export async function answerStorage(call: Call, backend: Backend): Promise<Reply> {
  const asker = await askerOf(call, backend.accounts);
  const claims: Claims = { role: 'authenticated', sub: asker.id };
  const [, bucket] = /^object\/(?:list\/)?([^/]+)$/.exec(call.path) ?? [];
  const input = readObject(call.body) ?? {};
  if (bucket && call.method === 'POST' && call.path.startsWith('object/list/')) {
    const { prefix = '', limit = 100, offset = 0 } = input;
    if (typeof prefix !== 'string' || !isCount(limit) || !isCount(offset)) throw refused(400);
    return { status: 200, body: await list(backend, claims, { bucket, prefix, limit, offset }) };
  }
  if (bucket && call.method === 'DELETE') {
    const { prefixes: names } = input;
    if (!Array.isArray(names) || !names.every((name) => typeof name === 'string')) {
      throw refused(400);
    }
    const removed = await backend.database.as(claims, 'write', (sql) =>
      sql.query<object>(
        `delete from storage.objects where bucket_id = $1 and name = any ($2)
         returning name, id, bucket_id, created_at, updated_at, metadata`,
        [bucket, names],
      ),
    );
    return { status: 200, body: removed.rows };
  }
  throw refused(404);
}

/** One level of a folder: its files, and the folders in it without an id. */
async function list(
  { database }: Backend,
  claims: Claims,
  asked: { bucket: string; prefix: string; limit: number; offset: number },
): Promise<object[]> {
  const folder = asked.prefix.replace(/^\/+|\/+$/g, '');
  const start = folder ? `${folder}/` : '';
  const { rows } = await database.as(claims, 'read', (sql) =>
    sql.query<object>(
      `with found as (
         select substr(name, length($2) + 1) as rest, * from storage.objects
         where bucket_id = $1 and starts_with(name, $2)
       )
       select rest as name, id, created_at, updated_at, last_accessed_at, metadata
         from found where position('/' in rest) = 0
       union all
       select distinct split_part(rest, '/', 1), null::uuid, null::timestamptz, null::timestamptz,
           null::timestamptz, null::jsonb
         from found where position('/' in rest) > 0
       order by name limit $3 offset $4`,
      [asked.bucket, start, Math.min(asked.limit, MOST_LISTED), asked.offset],
    ),
  );
  return rows;
}

const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0;

const REFUSALS = {
  400: { error: 'invalid_request', message: 'The request cannot be read' },
  404: { error: 'not_found', message: 'The resource was not found' },
} as const;

const refused = (status: keyof typeof REFUSALS): Refusal =>
  new Refusal(status, { statusCode: `${status}`, ...REFUSALS[status] });
