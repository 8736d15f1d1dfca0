export interface TextRun {
  text: string;
  strong: boolean;
}

const MARK = '**';

/** Splits a paragraph at its pairs of marks. A mark without another stays as it was written. */
export function parseBoldMarkup(paragraph: string): TextRun[] {
  const runs: TextRun[] = [];
  let plain = '';
  let rest = paragraph;
  for (let start = rest.indexOf(MARK); start >= 0; start = rest.indexOf(MARK)) {
    const inner = rest.slice(start + MARK.length);
    const end = inner.indexOf(MARK);
    if (end > 0) {
      plain += rest.slice(0, start);
      if (plain) runs.push({ text: plain, strong: false });
      runs.push({ text: inner.slice(0, end), strong: true });
      plain = '';
      rest = inner.slice(end + MARK.length);
    } else {
      plain += rest.slice(0, start) + MARK;
      rest = inner;
    }
  }
  plain += rest;
  if (plain) runs.push({ text: plain, strong: false });
  return runs;
}
