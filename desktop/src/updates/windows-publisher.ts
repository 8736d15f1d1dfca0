/*
 * Finds out through PowerShell who signed a Windows program and which version it carries, and
 * decides whether that signer is a pinned publisher. A report passes from the command's output
 * through a strict parser to the judgement, where names are split into attributes and compared one
 * by one. The same judgement serves a downloaded installer and the running build, which can vouch
 * for a successor only if it would pass its own pins. What can't be read becomes null and never
 * counts as a match.
 */
import * as v from 'valibot';
import { parse } from 'yaml';
import { readerOf, record, writtenText } from '../../../src/lib/schema.ts';
import { parseJson } from '../../../src/lib/unknown-values.ts';
import type { Runner } from '../launchers/run-helper.ts';

/** Whether the running build can vouch for a successor; null counts as no. */
export interface TrustVerdict {
  signed: boolean | null;
  /**
   * Also null when the signature status alone settled the matter, so a missing reason does not
   * mean signed.
   */
  why: string | null;
}

const READ_MS = 20_000;
const TARGET_ENV = 'ZAVO_SIGNED_TARGET';

/**
 * The subject travels as base64 of its UTF-8 bytes, so the console's code page can't garble
 * letters outside ASCII. A file without a certificate gives an empty subject, and a literal path
 * keeps brackets in a file name from acting as wildcards.
 */
const AUTHENTICODE_COMMAND = [
  "$ErrorActionPreference = 'Stop'",
  `$s = Get-AuthenticodeSignature -LiteralPath $env:${TARGET_ENV}`,
  "$subject = ''",
  'if ($null -ne $s.SignerCertificate) { $subject = [string]$s.SignerCertificate.Subject }',
  '[pscustomobject]@{ Status = [string]$s.Status; SubjectBase64 = [Convert]::ToBase64String([Text.Encoding]::UTF8.GetBytes($subject)) } | ConvertTo-Json -Compress',
].join('; ');

/** Reads a file's signature; the path goes through the environment, never through the command line. */
export async function authenticode(path: string, run: Runner): Promise<AuthenticodeReport | null> {
  const { ok, output, errors } = await run(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-Command', AUTHENTICODE_COMMAND],
    { timeoutMs: READ_MS, env: authenticodeEnvironment(process.env, path) },
  );
  // A failed run and an unreadable report both end as null, which callers must take as a refusal;
  // the log keeps the details.
  const report = ok ? parseAuthenticodeReport(output) : null;
  if (!report)
    console.error(
      `[updater] Get-AuthenticodeSignature gave no report for ${path}: ${errors.trim()} ${output.trim()}`,
    );
  return report;
}

const VERSION_COMMAND = `(Get-Item -LiteralPath $env:${TARGET_ENV}).VersionInfo.ProductVersion`;

/** The version that stands in a program file, which its signature covers; null when there is none. */
export async function fileVersion(path: string, run: Runner): Promise<string | null> {
  const { ok, output } = await run(
    'powershell.exe',
    ['-NoProfile', '-NonInteractive', '-Command', VERSION_COMMAND],
    { timeoutMs: READ_MS, env: authenticodeEnvironment(process.env, path) },
  );
  // Output such as "2.0.0" with a line break is trimmed, and a blank answer becomes null like a
  // failed run.
  return ok ? output.trim() || null : null;
}

/**
 * An inherited PSModulePath can lead Windows PowerShell to the modules of another edition, so it
 * is left out. Names are compared without case, as Windows does, so that no differently written
 * copy of the target variable competes with the one set here.
 */
export const authenticodeEnvironment = (
  base: NodeJS.ProcessEnv,
  path: string,
): NodeJS.ProcessEnv => ({
  ...Object.fromEntries(
    Object.entries(base).filter(
      ([name, value]) => value !== undefined && !/^(PSModulePath|ZAVO_SIGNED_TARGET)$/i.test(name),
    ),
  ),
  [TARGET_ENV]: path,
});

/** Neither other base64 nor anything but UTF-8 comes back the same. */
const base64Text = v.pipe(
  v.string(),
  v.check((encoded) => Buffer.from(decoded(encoded)).toString('base64') === encoded),
  v.transform(decoded),
);

/**
 * Buffer does not throw on bad input: it skips foreign characters and replaces invalid UTF-8. The
 * check above therefore encodes the result again; the byte FF arrives as /w== and would go back as
 * 77+9, so it is rejected.
 */
function decoded(encoded: string): string {
  return Buffer.from(encoded, 'base64').toString('utf8');
}

/** What the system says of a program's signature. `subject`: of the signer's certificate, empty without one. */
const report = v.pipe(
  record({ Status: v.string(), SubjectBase64: base64Text }),
  v.transform(({ Status: status, SubjectBase64: subject }) => ({ status, subject })),
);
export type AuthenticodeReport = v.InferOutput<typeof report>;

const readReport = readerOf(report);

/**
 * The whole trimmed output must be one JSON value, so a warning printed before it makes the report
 * null.
 */
export const parseAuthenticodeReport = (output: string): AuthenticodeReport | null =>
  readReport(parseJson(output.trim()));

/** Null for words that leave it open. */
export function interpretAuthenticodeStatus(status: string): boolean | null {
  // Only two words prove a bad or missing signature; others, such as NotTrusted, leave the
  // question open.
  const word = status.trim();
  if (word === 'Valid') return true;
  return word === 'NotSigned' || word === 'HashMismatch' ? false : null;
}

/** One name or several, in the update client's configuration. */
const readPublishers = readerOf(
  record({
    publisherName: v.union([
      v.pipe(
        writtenText,
        v.transform((name) => [name]),
      ),
      v.pipe(v.array(writtenText), v.minLength(1)),
    ]),
  }),
);

/** The publishers that the update client's configuration pins, or null. */
export function publisherNamesFromAppUpdateYml(text: string): string[] | null {
  try {
    return readPublishers(parse(text))?.publisherName ?? null;
  } catch {
    return null;
  }
}

/**
 * Values are lists because an attribute may occur more than once in a name.
 */
type DistinguishedName = Map<string, string[]>;

const TYPE_ALIASES: Readonly<Record<string, string>> = { ST: 'S', EMAILADDRESS: 'E' };
const IDENTITY = ['CN', 'O', 'C'];

/** "CN=…, O=…" by attribute, or null for a text that is none. */
export function parseDistinguishedName(text: string): DistinguishedName | null {
  const found: DistinguishedName = new Map();
  let rest = text;
  // Each round takes one attribute and the separator after it. A trailing comma, as in "CN=a,",
  // starts another round that finds no type, so the whole name is refused.
  for (;;) {
    const [all, written = ''] = /^ *([^,;+"=]*)=/.exec(rest) ?? [];
    const type = written.trim().toUpperCase();
    if (all === undefined || !/^([A-Z][A-Z\d-]*|OID\.\d+(\.\d+)*|\d+(\.\d+)+)$/.test(type))
      return null;
    const read = readValue(rest.slice(all.length).replace(/^ +/, ''));
    if (!read || read.value === '') return null;
    const name = TYPE_ALIASES[type] ?? type;
    found.set(name, [...(found.get(name) ?? []), read.value]);
    if (read.rest === '') return found;
    if (!/^[,;+]/.test(read.rest)) return null;
    rest = read.rest.slice(1);
  }
}

/**
 * Reads one value and returns what follows it, separator included; the caller checks that a
 * separator really stands there.
 */
function readValue(text: string): { value: string; rest: string } | null {
  if (text.startsWith('"')) {
    const [all, inside = ''] = /^"((?:""|\\.|[^"\\])*)"/s.exec(text) ?? [];
    if (all === undefined) return null;
    // Two quotes become one and a backslash gives way to the character after it, whatever that is.
    const value = inside.replace(/""|\\(.)/gs, (_, escaped?: string) => escaped ?? '"');
    return { value, rest: text.slice(all.length).replace(/^ +/, '') };
  }
  const [plain = ''] = /^(?:\\.|[^,;+"\\])*/s.exec(text) ?? [];
  const rest = text.slice(plain.length);
  // Stops at a quote inside a plain value, as in a"b, or at a backslash with nothing after it.
  if (/^["\\]/.test(rest)) return null;
  // Hex escapes are gathered as bytes and decoded together, since one letter may span several: C3
  // and A9 only make é when joined.
  const bytes = Array.from(plain.matchAll(/\\([\da-f]{2})|\\?(.)/gisu), ([, octet, letter]) =>
    octet === undefined ? Buffer.from(letter ?? '') : Buffer.from(octet, 'hex'),
  );
  return { value: Buffer.concat(bytes).toString('utf8').replace(/ +$/, ''), rest };
}

/** A common name alone is no identity. */
export function publisherPinProblems(pins: readonly string[]): string[] {
  // No pins is a problem in itself; otherwise an empty list would let the caller go on with
  // nothing to compare.
  if (pins.length === 0) return ['no update publisher is pinned'];
  return pins.flatMap((pin) => {
    const name = parseDistinguishedName(pin);
    if (!name) return [`the pinned publisher "${pin}" is not a distinguished name`];
    const missing = IDENTITY.filter((type) => !name.has(type));
    return missing.length === 0
      ? []
      : [
          `the pinned publisher "${pin}" does not name ${missing.join(', ')} — a common name alone is not an identity`,
        ];
  });
}

/**
 * Works one way only: each value in the pin must be in the subject, which may hold more.
 * Comparison is exact, so O=zavo does not meet O=Zavo, and a name that can't be parsed matches
 * nothing.
 */
export function subjectMatchesPin(subject: string, pin: string): boolean {
  const [has, wants] = [parseDistinguishedName(subject), parseDistinguishedName(pin)];
  if (!has || !wants) return false;
  return [...wants].every(([type, values]) =>
    values.every((value) => has.get(type)?.includes(value) === true),
  );
}

/** Why a downloaded installer is refused, or null. */
export function signatureProblem(
  report: AuthenticodeReport | null,
  pins: readonly string[],
): string | null {
  if (!report) return 'the signature could not be read';
  // Pins come before the status, and one incomplete pin refuses the file even if another would
  // match.
  const problems = publisherPinProblems(pins);
  if (problems.length > 0) return problems.join('; ');
  const status = report.status.trim();
  if (status !== 'Valid') return `Authenticode status is ${status}, not Valid`;
  // One matching pin is enough, so several publishers can be listed side by side.
  return pins.some((pin) => subjectMatchesPin(report.subject, pin))
    ? null
    : `signed by "${report.subject}", which is not a publisher this build trusts for updates`;
}

export function judgeWindowsBuild(
  report: AuthenticodeReport | null,
  pins: readonly string[] | null,
): TrustVerdict {
  if (!report)
    return {
      signed: null,
      why: 'the Authenticode signature could not be read; an unknown signature is treated as absent',
    };
  const signed = interpretAuthenticodeStatus(report.status);
  // Passes false or null on as it is: NotSigned is a plain no, NotTrusted an open question.
  if (signed !== true) return { signed, why: null };
  if (!pins || pins.length === 0)
    return {
      signed: false,
      why: 'this build is signed but names no publisher to check an update against, so it cannot verify its successor',
    };
  // The status is known to be Valid here, so what can still fail is an incomplete pin or a signer
  // that the build's own pins don't name.
  const problem = signatureProblem(report, pins);
  return problem === null
    ? { signed: true, why: null }
    : { signed: false, why: `${problem}, so this build cannot verify its successor` };
}
