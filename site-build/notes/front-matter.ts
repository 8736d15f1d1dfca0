const KEYS = new Set(['title', 'description', 'date', 'slug', 'image']);

/**
 * The block of fields before a note's text. Narrower than YAML: one `key: value` a line, and quotes
 * around a value at most once. Anything else would be read as something that its writer didn't mean.
 */
export function readFrontMatter(source: string): { fields: Map<string, string>; text: string } {
  const lines = source.replace(/^\uFEFF/, '').split(/\r?\n/);
  const end = lines.indexOf('---', 1);
  if (lines[0] !== '---' || end < 0) {
    throw new Error('It must begin with its fields, between two lines of three hyphens.');
  }
  const fields = new Map<string, string>();
  for (const line of lines.slice(1, end)) {
    if (line.trim() === '') continue;
    const [, key, value] = /^([a-z]+):(?: (.*))?$/.exec(line) ?? [];
    if (!key) throw new Error(`This line is no "key: value"; a value stays on one line: ${line}`);
    if (!KEYS.has(key)) throw new Error(`Notes have no field "${key}".`);
    if (fields.has(key)) throw new Error(`"${key}" stands there twice.`);
    fields.set(key, readValue(key, value?.trim() ?? ''));
  }
  return { fields, text: lines.slice(end + 1).join('\n') };
}

function readValue(key: string, value: string): string {
  const quote = value[0];
  if (quote === '"' || quote === "'") {
    const inner = value.slice(1, -1);
    const isClosed =
      value.length > 1 && value.endsWith(quote) && !/(^|[^\\])(\\\\)*\\$/.test(inner);
    if (!isClosed) throw new Error(`The value of "${key}" doesn't end on its line.`);
    if (quote === "'") return inner.replaceAll("''", "'");
    return inner.replace(/\\(["\\])/g, '$1');
  }
  if (/^([|>&*![{]|- )/.test(value)) {
    throw new Error(`"${key}" must be plain text on one line; put quotes around it.`);
  }
  return value;
}
