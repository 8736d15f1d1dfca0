/**
 * What is being removed of an account: its copies on the backend, which may take minutes, or its records on
 * this device, which takes a moment.
 */
export type Removal = 'copies' | 'records';

/** What writes an account's records by itself. The user's own writes are never held up, nor dropped. */
export type Writer = 'sync' | 'download' | 'recording';

/**
 * What would bring back what is being removed. A recording goes on while the copies go; while the records
 * go, the database itself lets every write come before or after.
 */
const RESTS: Readonly<Record<Removal, readonly Writer[]>> = {
  copies: ['sync'],
  records: ['sync', 'download', 'recording'],
};

export const mustRest = (writer: Writer, removal: Removal): boolean =>
  RESTS[removal].includes(writer);
