import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Plugin, ResolvedConfig } from 'vite';
import type { BlogPostEntry } from '../src/site/pages/notes/posts.ts';
import { noteInput } from './client-inputs.ts';
import { refuseClaims } from './notes/content-rules.ts';
import { readFrontMatter } from './notes/front-matter.ts';
import { renderNote } from './notes/render-note.ts';

export interface Note {
  entry: BlogPostEntry;
  /** Its text as markup. */
  body: string;
}

const CARD_SIZE = [1200, 630] as const;

/** Reads a note, and throws a sentence for whoever wrote it when it can't be published. */
export function readNote(fileName: string, source: string, publicDir: string): Note {
  try {
    const { fields, text } = readFrontMatter(source);
    const entry = checkEntry(fields, fileName.replace(/\.md$/, ''), publicDir);
    const { body, sentences } = renderNote(text);
    refuseClaims([entry.title, entry.description, ...sentences]);
    return { entry, body };
  } catch (error) {
    throw new Error(`content/blog/${fileName}: ${(error as Error).message}`);
  }
}

/** Every note, newest first. */
export function readNotes(folder: string, publicDir: string): Note[] {
  return readdirSync(folder)
    .filter((name) => name.endsWith('.md'))
    .map((name) => readNote(name, readFileSync(join(folder, name), 'utf8'), publicDir))
    .sort((a, b) => compare(b.entry.date, a.entry.date) || compare(a.entry.slug, b.entry.slug));
}

const compare = (a: string, b: string) => (a < b ? -1 : Number(a > b));

/**
 * Lets the client import a note: `name.md?entry` is what lists show, `name.md?body` its text. Nothing
 * generated is kept, so nothing can fall behind its source.
 */
export function notes(): Plugin {
  let config: ResolvedConfig;
  return {
    name: 'notes',
    configResolved(resolved) {
      config = resolved;
    },
    buildStart() {
      // One that is added or taken away changes the folder alone.
      noteInput(join(config.root, 'content', 'blog'));
    },
    load(id) {
      const [, file, name, part] =
        /^(.*\/content\/blog\/([^/]+\.md))\?(entry|body)$/.exec(id) ?? [];
      if (!file || !name) return null;
      const note = readNote(name, readFileSync(file, 'utf8'), join(config.root, 'public-mirl'));
      return `export default ${JSON.stringify(part === 'entry' ? note.entry : note.body)}`;
    },
  };
}

function checkEntry(
  fields: ReadonlyMap<string, string>,
  fileSlug: string,
  publicDir: string,
): BlogPostEntry {
  const read = (key: string) => {
    const value = fields.get(key);
    if (!value) throw new Error(`"${key}" is missing.`);
    return value;
  };
  const [title, description, date, slug] = ['title', 'description', 'date', 'slug'].map(read) as [
    string,
    string,
    string,
    string,
  ];
  if (!/^[a-z0-9]+(?:-[a-z0-9]+)*$/.test(slug)) {
    throw new Error(
      `The slug "${slug}" may hold lowercase letters, digits and single hyphens only.`,
    );
  }
  if (slug !== fileSlug) {
    throw new Error(`The slug is "${slug}", so the file must be called ${slug}.md.`);
  }
  if (description.length < 20 || description.length > 200) {
    throw new Error(`The description has ${description.length} characters; 20 to 200 are allowed.`);
  }
  if (!isDate(date)) throw new Error(`The date "${date}" isn't a day written as YYYY-MM-DD.`);
  const image = fields.get('image');
  if (image) checkCard(image, publicDir);
  return { slug, title, description, date, ...(image && { image }) };
}

function isDate(text: string): boolean {
  const time = /^\d{4}-\d\d-\d\d$/.test(text) ? Date.parse(`${text}T00:00:00Z`) : Number.NaN;
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(text);
}

/** Pages declare the size of their share card, so it must be true. */
function checkCard(image: string, publicDir: string): void {
  if (!/^\/og\/[\w.-]+$/.test(image)) {
    throw new Error(`The share card "${image}" must lie under /og/.`);
  }
  let bytes: Buffer;
  try {
    bytes = readFileSync(join(publicDir, image));
  } catch {
    throw new Error(`There is no share card ${image}.`);
  }
  const isPng = bytes.length > 24 && bytes.toString('latin1', 1, 4) === 'PNG';
  if (!isPng) throw new Error(`The share card ${image} isn't a PNG picture.`);
  const size = [bytes.readUInt32BE(16), bytes.readUInt32BE(20)];
  if (size.join() !== CARD_SIZE.join()) {
    throw new Error(
      `The share card ${image} is ${size.join(' × ')}, not ${CARD_SIZE.join(' × ')}.`,
    );
  }
}
