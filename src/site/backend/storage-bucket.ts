import * as v from 'valibot';
import { eachOf, orNull, record } from '../../lib/schema.ts';

/** A file of a bucket, or a folder, which has no id. */
const bucketEntry = record({ name: v.string(), id: orNull(v.string()) });
export type BucketEntry = v.InferOutput<typeof bucketEntry>;

/** One of the backend's buckets, as the signed-in user may see it. Fails when there is no good answer. */
export interface StorageBucket {
  /** Some of what a folder holds: the backend chooses how many. */
  list(folder: string): Promise<BucketEntry[]>;
  /** Answers how many were removed. */
  remove(paths: readonly string[]): Promise<number>;
}

export function storageBucket(
  storageUrl: string,
  name: string,
  request: (url: string, init: RequestInit) => Promise<Response>,
): StorageBucket {
  const ask = async (path: string, method: string, body: object): Promise<unknown[]> => {
    const answer = await request(`${storageUrl}/object/${path}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    if (!answer.ok) throw new Error(`the bucket "${name}" answered ${answer.status}`);
    const given: unknown = await answer.json();
    if (!Array.isArray(given)) throw new Error(`the bucket "${name}" answered no list`);
    return given;
  };
  return {
    async list(folder) {
      const entries = await ask(`list/${name}`, 'POST', { prefix: folder, limit: 100, offset: 0 });
      return v.parse(eachOf(bucketEntry), entries);
    },
    remove: async (paths) => (await ask(name, 'DELETE', { prefixes: paths })).length,
  };
}
