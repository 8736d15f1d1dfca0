/** The first byte of a partial answer, by its Content-Range header; null when that can't be read. */
export function contentRangeStart(header: string | null): number | null {
  const [, start] = /^bytes\s+(\d+)-/i.exec(header?.trim() ?? '') ?? [];
  return start !== undefined && Number.isSafeInteger(Number(start)) ? Number(start) : null;
}
