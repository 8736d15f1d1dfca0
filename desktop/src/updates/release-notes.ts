const MOST_LINES = 40;
const MOST_CHARACTERS = 1200;

// Control characters but tab and line feed, and the marks that turn the direction of a text.
const UNSEEN =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
  /[\u0000-\u0008\u000b-\u001f\u007f-\u009f\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** Release notes as a message box can show them, or null when nothing is left. */
export function tidyNotes(text: string): string | null {
  const clean = text
    .replace(/\r\n?/g, '\n')
    .replace(UNSEEN, '')
    .replace(/[^\S\n]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  if (clean === '') return null;
  const cut = clean.split('\n').slice(0, MOST_LINES).join('\n').slice(0, MOST_CHARACTERS);
  return cut === clean ? clean : `${cut.trimEnd()}\n…`;
}
