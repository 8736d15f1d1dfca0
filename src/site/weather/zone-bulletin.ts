/** What a marine forecast says of one group of zones, in its own words and order. */
export interface ZoneSegment {
  zoneCodes: readonly string[];
  /** Day, hour and minute in UTC at which it ends, as "160315". */
  expiryRaw: string;
  headlines: readonly string[];
  passages: readonly ForecastPassage[];
}

export interface ForecastPassage {
  /** The period or the section; null for words that belong to none. */
  label: string | null;
  text: string;
}

/** "AMZ600-GMZ606-160900-", also over several lines: zones and ranges of zones, then the end. */
const ZONE_LINE = /^([A-Z]{3}\d{3}(?:[->]\s*(?:[A-Z]{3})?\d{3})*)-\s*(\d{6})-[ \t]*$/gm;
const SEGMENT_END = '$$';
/** "253 PM EST Sun Nov 15 2026 /153 PM CST Sun Nov 15 2026/", also on two lines. */
const ISSUE_LINE = /^\/?(\d{3,4} [AP]M|NOON|MIDNIGHT)\b.* \d{4}\/?$/i;
/** Stands between the parts of a forecast. */
const PART_END = '&&';

export function parseZoneBulletin(text: string): ZoneSegment[] {
  const lines = text.replaceAll('\r', '');
  const heads = [...lines.matchAll(ZONE_LINE)];
  return heads.map((head, index) => {
    const [whole, zones = '', expiryRaw = ''] = head;
    const body = lines.slice(head.index + whole.length, heads[index + 1]?.index);
    const [own = ''] = body.split(SEGMENT_END);
    return { zoneCodes: expandUgcZones(zones), expiryRaw, ...readBody(own) };
  });
}

/** The segment of one zone, whatever its place in the group. */
export const segmentForZone = (
  segments: readonly ZoneSegment[],
  zoneId: string,
): ZoneSegment | null =>
  segments.find(({ zoneCodes }) => zoneCodes.includes(zoneId.toUpperCase())) ?? null;

/** "LEZ061-162>164" names LEZ061, LEZ162, LEZ163 and LEZ164. */
export function expandUgcZones(list: string): string[] {
  let prefix = '';
  return list.split('-').flatMap((part) => {
    const [first = '', last = first] = part.trim().split(/>\s*/);
    prefix = /^[A-Z]{3}/.exec(first)?.[0] ?? prefix;
    const [from, to] = [Number(first.slice(-3)), Number(last.slice(-3))];
    return Array.from(
      { length: Math.max(0, to - from + 1) },
      (_, index) => prefix + String(from + index).padStart(3, '0'),
    );
  });
}

const linesOf = (body: string): string[] =>
  body.split('\n').map((line) => (line.trim() === PART_END ? '' : line.trim()));

function readBody(body: string): Pick<ZoneSegment, 'headlines' | 'passages'> {
  const headlines: string[] = [];
  const passages: ForecastPassage[] = [];
  for (const statement of statementsIn(withoutHead(linesOf(body)))) {
    const [, period, wording] = /^\.([^.].*?)\.{3}(.*)$/.exec(statement) ?? [];
    const [, dots, title] = /^(\.{2,})(.*?)\.*$/.exec(statement) ?? [];
    if (period !== undefined) passages.push({ label: period.trim(), text: (wording ?? '').trim() });
    else if (title === undefined) passages.push({ label: null, text: statement });
    else if (title.trim() === '') continue;
    else if (dots === '...') headlines.push(title.trim());
    else passages.push({ label: title.trim(), text: '' });
  }
  return { headlines, passages };
}

/** Without the names of the zones and the time of issue: both are told from better sources. */
function withoutHead(lines: readonly string[]): readonly string[] {
  const start = lines.findIndex((line) => line !== '');
  const blank = lines.indexOf('', start);
  const head = lines.slice(0, blank < 0 ? undefined : blank);
  const issue = head.findLastIndex((line) => ISSUE_LINE.test(line));
  return lines.slice(1 + (issue < 0 ? head.findLastIndex((line) => line.endsWith('-')) : issue));
}

/** Wrapped lines joined. A period begins with one dot; a headline stands between dots. */
function statementsIn(lines: readonly string[]): string[] {
  const statements: string[] = [];
  const isHeadline = (text: string) => /^\.\..*\.\.$/.test(text);
  let open: string | null = null;
  for (const line of lines) {
    const isNew = open === null || /^\.[^.]/.test(line) || isHeadline(line);
    if (line === '') open = null;
    else {
      if (isNew) statements.push(line);
      else statements[statements.length - 1] = `${open} ${line}`;
      open = statements.at(-1) ?? null;
      if (open !== null && isHeadline(open)) open = null;
    }
  }
  return statements;
}
