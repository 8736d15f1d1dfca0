import { bringsWebPage } from './web-page.ts';

/**
 * From which byte on an answer brings a file of which `kept` bytes are there: from just behind them, or
 * from 0 when the whole file comes. Null for anything else, such as a network's login page.
 */
export function beginsAt(
  answer: { status: number; headers: { get(name: string): string | null } },
  { kept, total }: { kept: number; total: number },
): number | null {
  const { status, headers } = answer;
  if (status === 206) {
    const [, start] = /^bytes\s+(\d+)-/i.exec(headers.get('content-range')?.trim() ?? '') ?? [];
    return start !== undefined && Number(start) === kept ? kept : null;
  }
  if (status !== 200) return null;
  const length = headers.get('content-length');
  // Some servers don't say how much they send; that may cost nothing that is there.
  const isFile = length === null ? kept === 0 && !bringsWebPage(answer) : Number(length) === total;
  return isFile ? 0 : null;
}
