import { lexer, parser, type Token, type Tokens, walkTokens } from 'marked';

/** What a note's text may be made of, by the parser's names. */
const ALLOWED = new Set([
  ...['space', 'paragraph', 'heading', 'list', 'list_item', 'table', 'blockquote'],
  ...['text', 'escape', 'strong', 'em', 'codespan', 'link'],
]);

const NAMES: Readonly<Record<string, string>> = {
  html: 'raw HTML',
  code: 'a block of code',
  hr: 'a rule across the page',
  br: 'a forced line break',
  del: 'text that is struck out',
  image: 'a picture',
  checkbox: 'a box to tick',
};

/** A note's text as markup, and its sentences as a reader meets them. */
export function renderNote(markdown: string): { body: string; sentences: string[] } {
  const tokens = lexer(markdown);
  const blocks: string[] = [];
  void walkTokens(tokens, (token) => {
    refuseOthers(token);
    const isText = token.type === 'paragraph' || token.type === 'heading' || token.type === 'text';
    if (isText && 'tokens' in token && token.tokens) blocks.push(plainText(token.tokens));
    // A row says in its cells what a sentence says in one.
    if (token.type === 'table') blocks.push(...[token.header, ...token.rows].map(rowText));
  });
  const sentences = blocks.flatMap((text) => text.split(/(?<=[.!?])\s+/)).filter(Boolean);
  if (sentences.length === 0) throw new Error('It has no text.');
  return { body: parser(tokens).trim(), sentences };
}

function refuseOthers(token: Token): void {
  if (!ALLOWED.has(token.type)) {
    const what = NAMES[token.type] ?? `"${token.type}"`;
    throw new Error(`A note can't hold ${what}: ${token.raw.trim().slice(0, 60)}`);
  }
  if (token.type === 'heading' && token.depth !== 2) {
    throw new Error(`Headings in a note begin with "## ": ${token.raw.trim()}`);
  }
  if (token.type === 'link' && !/^(\/(?!\/)|https?:\/\/|mailto:|#)/i.test(token.href)) {
    throw new Error(
      `A link leads to a path of this site ("/trust") or a whole address: ${token.href}`,
    );
  }
}

const rowText = (cells: readonly Tokens.TableCell[]): string =>
  cells.map(({ tokens }) => plainText(tokens)).join(' ');

const plainText = (tokens: readonly Token[]): string =>
  tokens
    .map((token) => {
      if ('tokens' in token && token.tokens) return plainText(token.tokens);
      return 'text' in token ? token.text : '';
    })
    .join('')
    .replace(/\s+/g, ' ');
