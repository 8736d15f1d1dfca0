/** One event as the weather service codes it in its messages. */
export interface VtecEntry {
  /** What the message does to the event: NEW, CON, EXT, CAN, UPG, EXP … */
  action: string;
  /** With its significance, as "GL.W" for a gale warning. */
  phenomenon: string;
  /** Null when the code leaves it open. */
  begins: number | null;
  ends: number | null;
}

const ENTRY =
  /\/[OTEX]\.([A-Z]{3})\.[A-Z]{4}\.([A-Z]{2}\.[A-Z])\.\d{4}\.(\d{6}T\d{4}Z)-(\d{6}T\d{4}Z)\//g;

/** Every code in the text, in its order. */
export const parseVtec = (text: string): VtecEntry[] =>
  [...text.matchAll(ENTRY)].map(([, action = '', phenomenon = '', begins = '', ends = '']) => ({
    action,
    phenomenon,
    begins: parseVtecTime(begins),
    ends: parseVtecTime(ends),
  }));

/** "251216T1400Z"; null for a time left open, "000000T0000Z", and for one that no calendar has. */
function parseVtecTime(text: string): number | null {
  const [, year = 0, month = 0, day = 0, hour = 0, minute = 0] =
    /^(\d\d)(\d\d)(\d\d)T(\d\d)(\d\d)Z$/.exec(text)?.map(Number) ?? [];
  const time = new Date(Date.UTC(2000 + year, month - 1, day, hour, minute));
  return time.getUTCMonth() === month - 1 && time.getUTCDate() === day ? time.getTime() : null;
}
