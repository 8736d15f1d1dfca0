type RandomSource = Partial<Pick<Crypto, 'randomUUID' | 'getRandomValues'>>;

/** A new record's id for life: a lower-case UUID, the only form that the backend takes. */
export function mintRowId(random: RandomSource | undefined = globalThis.crypto): string {
  if (random?.randomUUID) return random.randomUUID().toLowerCase();
  // A page that came over plain HTTP has random bytes, but no ready-made UUIDs.
  if (random?.getRandomValues) return uuidOf(random.getRandomValues(new Uint8Array(16)));
  throw new Error(
    '[sync] cannot mint a row id: this context has no Web Crypto. A non-uuid id is rejected by PostgREST and would block the whole batch.',
  );
}

function uuidOf(bytes: Uint8Array): string {
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5');
}
