/*
 * Checks how signer names, signature reports and pinned publishers are read, and how they combine
 * into a verdict on a downloaded installer or on the running build. Most cases are plain text in
 * and a result out. The last test puts the pieces together behind a mocked runner and lets one
 * obstacle after another fall away until the installer may start.
 */
import { expect, it, vi } from 'vitest';
import { interpretCodesign, interpretLinux } from './signed-detection.ts';
import { windowsInstaller } from './windows-installer.ts';
import {
  authenticodeEnvironment,
  interpretAuthenticodeStatus,
  judgeWindowsBuild,
  parseAuthenticodeReport,
  parseDistinguishedName,
  publisherNamesFromAppUpdateYml,
  signatureProblem,
  subjectMatchesPin,
} from './windows-publisher.ts';

/**
 * Names fewer attributes than the subject below, which still matches: the extra L and S do no
 * harm.
 */
const PIN = 'CN=Zavo, O="Charts, Inc.", C=US';
const SUBJECT = 'CN=Zavo, O="Charts, Inc.", L=Boston, S=Massachusetts, C=US';
const report = (status: string, subject = SUBJECT) => ({ status, subject });

// A doubled quote inside quotes stands for one. The escapes C3 and A9 are two bytes of a single
// letter, and an escaped 2C is a comma that separates nothing. ST and EMAILADDRESS come out as S
// and E, while dotted numbers stay as written.
it.each([
  ['CN=a, O="b, ""c"""', { CN: ['a'], O: ['b, "c"'] }],
  [String.raw`O=Caf\C3\A9\2C Bar ;ST=x+EMAILADDRESS=y`, { O: ['Café, Bar'], S: ['x'], E: ['y'] }],
  ['OID.1.2.3=x,2.5.4.3=y', { 'OID.1.2.3': ['x'], '2.5.4.3': ['y'] }],
  ['CN=a,', null],
  ['CN=', null],
  ['CN="a', null],
  ['CN=a"b', null],
  ['no name', null],
])('reads the name %s', (text, parts) => {
  const name = parseDistinguishedName(text);
  expect(name && Object.fromEntries(name)).toEqual(parts);
});

// ST in the pin meets S in the subject, but values are compared with their case.
it.each([
  [SUBJECT, PIN, true],
  ['CN=x, S=MA', 'CN=x, ST=MA', true],
  ['CN=x, O=zavo, C=US', 'CN=x, O=Zavo, C=US', false],
])('%s is %s: %s', (subject, pin, is) => {
  expect(subjectMatchesPin(subject, pin)).toBe(is);
});

it.each([
  [null, [PIN], 'the signature could not be read'],
  [report('Valid'), [], 'no update publisher is pinned'],
  [report('Valid'), ['CN=Zavo'], /does not name O, C — a common name alone/],
  [report('HashMismatch '), [PIN], 'Authenticode status is HashMismatch, not Valid'],
  [report('Valid', 'CN=Eve, O=Eve, C=US'), [PIN], /^signed by "CN=Eve/],
  [report('Valid'), [PIN], null],
])('judges an installer with %o', (given, pins, problem) => {
  const found = signatureProblem(given, pins);
  if (problem instanceof RegExp) expect(found).toMatch(problem);
  else expect(found).toBe(problem);
});

// Signed is false where the answer is known to be no, and null where it stays open, as with
// NotTrusted or a timeout.
it('vouches for a successor only where it is signed itself and knows the publisher', () => {
  expect(judgeWindowsBuild(report('Valid'), [PIN])).toEqual({ signed: true, why: null });
  expect(judgeWindowsBuild(report('Valid'), null)).toMatchObject({ signed: false });
  expect(judgeWindowsBuild(report('NotTrusted'), [PIN])).toEqual({ signed: null, why: null });
  expect(['NotSigned', 'Incompatible'].map(interpretAuthenticodeStatus)).toEqual([false, null]);
  const complaints = ['x: code object is not signed at all', 'timed out'];
  expect(complaints.map((words) => interpretCodesign(false, words))).toEqual([false, null]);
  expect(interpretLinux(null)).toMatchObject({ signed: null, why: /not running as an AppImage/ });
});

it('reads the one line that the system prints, and nothing else', () => {
  const line = (subject: Buffer) =>
    JSON.stringify({ Status: 'Valid', SubjectBase64: subject.toString('base64') });
  expect(parseAuthenticodeReport(`\r\n${line(Buffer.from('CN=Æ'))}\r\n`)).toEqual({
    status: 'Valid',
    subject: 'CN=Æ',
  });
  // This byte is not UTF-8, so its text does not encode back to the same base64.
  expect(parseAuthenticodeReport(line(Buffer.of(0xff)))).toBeNull();
  expect(parseAuthenticodeReport(`WARNING\n${line(Buffer.from('x'))}`)).toBeNull();
  expect(authenticodeEnvironment({ PSMODULEPATH: 'x', A: 'b' }, '/p')).toEqual({
    A: 'b',
    ZAVO_SIGNED_TARGET: '/p',
  });
  // One blank name spoils the whole list; broken YAML and a missing key give null as well.
  const pins = ['publisherName: a', 'publisherName: [a]', 'publisherName: [a, " "]', '{', 'a: b'];
  expect(pins.map(publisherNamesFromAppUpdateYml)).toEqual([['a'], ['a'], null, null, null]);
});

it('runs an installer only after its signature and its version were read', async () => {
  const start = vi.fn();
  const subject = Buffer.from(SUBJECT).toString('base64');
  const report = JSON.stringify({ Status: 'Valid', SubjectBase64: subject });
  // Changed between the judgements below, each of which reads it anew.
  const says = { signature: '', version: '1.0.0\r\n' };
  const run = vi.fn(async (_: string, words: readonly string[]) => {
    // The two PowerShell commands are told apart by their text, and empty output counts as a
    // failed run.
    const output = words.at(-1)?.includes('VersionInfo') ? says.version : says.signature;
    return { ok: output !== '', output, errors: '' };
  });
  vi.spyOn(console, 'error').mockReturnValue();
  const installer = windowsInstaller('1.2.3', [PIN], run, start);
  const judged = () => installer.judge('setup.exe', '2.0.0');
  await expect(judged()).rejects.toThrow(/could not be read/);
  says.signature = report;
  // The signature passes now, so the refusal comes from the version, which is older than the
  // running 1.2.3.
  await expect(judged()).rejects.toThrow(/was not installed: it is version 1.0.0/);
  says.version = '';
  await expect(judged()).rejects.toThrow(/does not say which version/);
  says.version = '2.0.0\r\n';
  await judged();
  expect(installer.install('setup.exe', '2.0.0', true)).toEqual({ program: null });
  expect(start).toHaveBeenCalledWith('setup.exe', ['--updated', '/S', '--force-run']);
});
