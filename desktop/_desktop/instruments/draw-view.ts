import type { NmeaInventory } from '../../../src/instruments/feeds/feed-records.ts';
import { foundSentence } from '../../../src/instruments/feeds/found-words.ts';
import { INSTRUMENTS_N2K } from '../../../src/instruments/window/bus-words.ts';
import { foundRole } from '../../../src/instruments/window/found-role.ts';
import { INSTRUMENTS } from '../../../src/instruments/window/instruments-words.ts';
import type {
  InstrumentsView,
  LogRowView,
  TalkerRow,
  UsingRow,
  ViewBanner,
  ViewLine,
  ViewTone,
} from '../../../src/instruments/window/view-records.ts';
import { element, fill, made, write, writeOrHide } from '../page-elements.ts';

/** Copies what the window has to say into its markup. */

const HEADINGS = {
  sentences: {
    lede: INSTRUMENTS.lede,
    'connection-heading': INSTRUMENTS.connectionHeading,
    'talkers-heading': INSTRUMENTS.talkersHeading,
    'log-heading': INSTRUMENTS.logHeading,
  },
  bus: {
    lede: INSTRUMENTS_N2K.lede,
    'connection-heading': INSTRUMENTS_N2K.connectionHeading,
    'talkers-heading': INSTRUMENTS_N2K.sourcesHeading,
    'log-heading': INSTRUMENTS_N2K.logHeading,
  },
};

export function drawHeadings(isBus: boolean): void {
  const headings = isBus ? HEADINGS.bus : HEADINGS.sentences;
  for (const [id, text] of Object.entries(headings)) write(id, text);
  write('using-heading', INSTRUMENTS.usingHeading);
}

export function drawView(view: InstrumentsView, isBus: boolean, isPaused: boolean): void {
  if (document.title !== view.title) document.title = view.title;
  write('unauthenticated', view.unauthenticated);
  drawBanner(view.banner);
  fill(element('connection-lines'), view.connection, pair, showLine);
  writeToned(element('chart-line'), view.chart.text, view.chart.tone);
  write('using-note', view.usingNote);
  fill(element('using-rows'), view.using, pair, showUsing);
  writeOrHide('warning', view.warning);
  write('talkers-note', talkersNote(view.talkers.length === 0, isBus));
  fill(element('talker-rows'), view.talkers, talkerCells, showTalker);
  element('log-card').classList.toggle('history', view.logNote !== null);
  writeOrHide('log-note', isPaused ? INSTRUMENTS.pausedNote : view.logNote);
}

export function drawBanner({ headline, body, advice, tone }: ViewBanner): void {
  write('banner-headline', headline);
  write('banner-body', body);
  writeOrHide('banner-advice', advice);
  element('banner').dataset.tone = tone;
}

function talkersNote(isEmpty: boolean, isBus: boolean): string {
  if (isBus) return isEmpty ? INSTRUMENTS_N2K.sourcesEmpty : INSTRUMENTS_N2K.sourcesNote;
  return isEmpty ? INSTRUMENTS.talkersEmpty : INSTRUMENTS.talkersNote;
}

/** What was found on the boat; nothing is shown where nothing was. */
export function drawFound(inventory: NmeaInventory | null): void {
  const sources = inventory?.sources ?? [];
  element('found-card').hidden = sources.length === 0;
  write('found-note', INSTRUMENTS.foundNote);
  const row = () => made('li', '', made('span', ''), made('strong', ''));
  fill(element('found-rows'), sources, row, (child, source) => {
    const [sentence, role] = partsOf(child);
    write(sentence!, foundSentence(source, inventory!));
    const { text, tone } = foundRole(source, inventory!, Date.now());
    writeToned(role!, text, tone);
  });
}

const pair = () => made('div', '', made('dt', ''), made('dd', ''));

function showLine(child: HTMLElement, { label, text, tone }: ViewLine): void {
  const [term, value] = partsOf(child);
  write(term!, label);
  writeToned(value!, text, tone);
}

function showUsing(child: HTMLElement, { label, value, source, tone }: UsingRow): void {
  const [term, description] = partsOf(child);
  write(term!, label);
  if (!description!.firstElementChild) description!.append(made('strong', ''), made('small', ''));
  const [figure, from] = partsOf(description!);
  writeToned(figure!, value, tone);
  write(from!, source);
}

const talkerCells = () =>
  made(
    'tr',
    '',
    made('th', '', made('span', ''), made('small', '')),
    made('td', 'chips'),
    made('td', 'heard'),
  );

function showTalker(child: HTMLElement, row: TalkerRow): void {
  const [name, chips, heard] = partsOf(child);
  const [talker, about] = partsOf(name!);
  write(talker!, row.talker);
  const notes = [row.note, row.sendsPositions ? INSTRUMENTS.sendsPositions : ''];
  write(about!, notes.filter(Boolean).join(' · '));
  fill(
    chips!,
    row.formatters,
    () => made('span', 'chip'),
    (chip, { text, verdict }) => {
      write(chip, text);
      chip.dataset.verdict = verdict;
    },
  );
  writeToned(heard!, row.lastHeard, row.tone);
}

/** Puts new lines at the top of the log, and drops the oldest beyond `kept`. */
export function drawLog(fresh: readonly LogRowView[], kept: number): void {
  const list = element('log-rows');
  list.prepend(...fresh.map(logCells).reverse());
  while (list.childElementCount > kept) list.lastElementChild?.remove();
}

export const emptyLog = (): void => element('log-rows').replaceChildren();

function logCells(row: LogRowView): HTMLElement {
  const { time, talker, formatter, verdict, verdictText, detail, raw } = row;
  const cells = made(
    'tr',
    '',
    made('td', 'time', time),
    made('td', 'sender', made('strong', '', talker), ` ${formatter}`),
    made('td', 'verdict', verdictText),
    made('td', 'detail', made('span', '', detail), made('code', '', raw)),
  );
  cells.dataset.verdict = verdict;
  return cells;
}

function writeToned(target: HTMLElement, text: string, tone: ViewTone): void {
  write(target, text);
  target.dataset.tone = tone;
}

const partsOf = (parent: HTMLElement): HTMLElement[] =>
  [...parent.children].filter((child) => child instanceof HTMLElement);
