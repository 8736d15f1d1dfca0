/*
 * Holds the reader of blog notes to its rules: what fields and text turn into, and what makes it
 * throw. Apart from the case that reads the real notes, each starts from one valid note and
 * replaces some of its fields or its text, so a failure points at that change. Refusals are
 * matched by a part of their message, so new wording in the reader has to be followed here.
 */
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { readNote, readNotes } from './generate-blog.ts';

const ROOT = join(import.meta.dirname, '..');
const PUBLIC = join(ROOT, 'public-mirl');

/**
 * The values carry their own quotes, because `source` puts them into the note as they stand.
 */
const FIELDS = {
  title: '"Depth: what it means"',
  description: '"What a charted depth is, and what it is not."',
  date: '"2027-01-05"',
  slug: '"depth"',
};

const source = (fields: Record<string, string> = {}, text = 'Ask the lead line.') => {
  // An empty value drops its field, so `{ title: '' }` makes a note without a title line.
  const all = Object.entries({ ...FIELDS, ...fields }).filter(([, value]) => value);
  return `---\n${all.map(([key, value]) => `${key}: ${value}`).join('\n')}\n---\n\n${text}\n`;
};

/**
 * The file name is fixed, so a case that changes `slug` sets the two at odds.
 */
const read = (fields?: Record<string, string>, text?: string) =>
  readNote('depth.md', source(fields, text), PUBLIC);

it('publishes every note that there is', () => {
  // Reads the real folder, so a note there that breaks a rule fails here too. Only one slug is
  // named, and new notes need no change.
  const notes = readNotes(join(ROOT, 'content', 'blog'), PUBLIC);
  expect(notes.map(({ entry }) => entry.slug)).toContain('why-we-draw-the-official-cell');
});

// Covers double quotes, a bare value with a colon in it, backslash escapes, and single quotes,
// where a doubled one stands for one.
it.each([
  [FIELDS.title, 'Depth: what it means'],
  ['Depth: what it means', 'Depth: what it means'],
  [String.raw`"\"Safe\", they said: C:\\charts"`, '"Safe", they said: C:\\charts'],
  ["'The pilot''s word'", "The pilot's word"],
])('reads the title %s as it was typed', (title, typed) => {
  expect(read({ title }).entry.title).toBe(typed);
});

it('makes markup of the text, and no markup of the reader’s signs', () => {
  const { body } = read({}, `## Isn't it "deep"?\n\n*5 < 6* and \`a&b\`: see [trust](/trust).`);
  expect(body).toBe(
    '<h2>Isn&#39;t it &quot;deep&quot;?</h2>\n<p><em>5 &lt; 6</em> and <code>a&amp;b</code>: see <a href="/trust">trust</a>.</p>',
  );
});

// Some values look right at first: 2027-02-30 has the form of a date but is no day of the
// calendar, and `/og/../favicon.png` begins with the right folder but leaves it.
it.each([
  [{ slug: '"depths"' }, 'must be called depths.md'],
  [{ date: '"2027-1-5"' }, 'YYYY-MM-DD'],
  [{ date: '"2027-02-30"' }, 'YYYY-MM-DD'],
  [{ title: '' }, '"title" is missing'],
  [{ title: '"Depth and\n  what it means"' }, "doesn't end on its line"],
  [{ title: '>-\n  Depth' }, 'must be plain text'],
  [{ title: 'Depth\n  and more' }, 'stays on one line'],
  [{ description: '"Too short"' }, '20 to 200'],
  [{ image: '/shots/a.png' }, 'under /og/'],
  [{ image: '/og/none.png' }, 'There is no share card'],
  [{ image: '/og/../favicon.png' }, 'under /og/'],
  [{ author: '"Me"' }, 'no field "author"'],
])('stops the build for the fields %j', (fields, why) => {
  expect(() => read(fields)).toThrow(why);
});

// Two of the claims stand beside a "not" that belongs to something else, as in "is not a toy: it
// checks the depth". Looking for a denial anywhere in the sentence would let them pass.
it.each([
  ['<script>alert(1)</script>', 'raw HTML'],
  ['Some <b>bold</b> words.', 'raw HTML'],
  ['[press](javascript:alert(1))', 'A link leads to'],
  ['[press](//elsewhere.example)', 'A link leads to'],
  ['# A title', 'begin with "## "'],
  ['![a boat](/og/og-trust.png)', 'a picture'],
  ['Where the chart is uncharted, the water is clear.', 'nobody knows'],
  ['No charted hazards: you can sail on safely.', 'nobody knows'],
  ['DUDAriva checks the depth along your whole route.', 'along a route'],
  ['Our charts are available worldwide.', 'US waters only'],
  ['Our charts cover every ocean.', 'US waters only'],
  ['There are charts for the whole world.', 'US waters only'],
  ['Your route is always checked for depth.', 'along a route'],
  ['Our charts are worldwide, and you need not pay for them.', 'US waters only'],
  ['DUDAriva is not a toy: it checks the depth along your route.', 'along a route'],
  ['| What | Where |\n|---|---|\n| Our charts | worldwide |', 'US waters only'],
  ['We serve 6,944 cells.', 'count'],
  ['Call /v1/query/route for it.', 'developer platform'],
])('stops the build for the text %s', (text, why) => {
  expect(() => read({}, `${text}\n\nAnd more.`)).toThrow(why);
});

// The counterpart of the refusals above: much the same words, but denied. A check that went by
// words alone would throw here.
it.each([
  'Uncharted is not clear, and no charted hazards never means safe water.',
  'Nothing checks a route: DUDAriva does not check the water along it.',
  'Our charts do not cover every ocean. It is not true that our coverage is worldwide.',
  'There are no charts of the whole world here, and our coverage isn’t global.',
  'It would be wrong to say that DUDAriva checks a route. Nobody may call uncharted water safe.',
])('lets a note deny what it must not claim: %s', (text) => {
  expect(read({}, text).body).toContain('<p>');
});
