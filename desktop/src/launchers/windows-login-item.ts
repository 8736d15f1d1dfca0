import type { LoginItemState } from '../menu/app-menu.ts';
import type { LoginItem } from './login-item.ts';
import type { Runner } from './run-helper.ts';

const WINDOWS_RUN_VALUE = 'DUDAriva';
const RUN = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`;
/** Where the system keeps which of them its user has turned off. */
const APPROVED = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\StartupApproved\Run`;

/** Programs that open at login stand in the user's registry, by name. */
export function windowsLoginItem(execPath: string, run: Runner): LoginItem {
  const valuesOf = async (key: string) => {
    const { ok, output } = await run('reg.exe', ['query', key]);
    return ok ? parseRegistryValues(output) : new Map<string, string>();
  };
  const isOwn = (command: string) =>
    command.replace(/^"|"$/g, '').toLowerCase() === execPath.toLowerCase();
  const ownNames = async () =>
    [...(await valuesOf(RUN))].flatMap(([name, command]) => (isOwn(command) ? [name] : []));
  const read = async (): Promise<LoginItemState> => {
    const [names, approved] = [await ownNames(), await valuesOf(APPROVED)];
    // The first byte of an approval is odd when the entry is turned off.
    const isOff = (name: string) => /^[\dA-F][13579BDF]/i.test(approved.get(name) ?? '');
    return { kind: names.some((name) => !isOff(name)) ? 'on' : 'off' };
  };
  return {
    read,
    async set(on) {
      const remove = (key: string, name: string) => ['delete', key, '/v', name, '/f'];
      const changes = on
        ? [
            ['add', RUN, '/v', WINDOWS_RUN_VALUE, '/t', 'REG_SZ', '/d', `"${execPath}"`, '/f'],
            remove(APPROVED, WINDOWS_RUN_VALUE),
          ]
        : (await ownNames()).map((name) => remove(RUN, name));
      let error: string | null = null;
      for (const words of changes) {
        const { ok, errors } = await run('reg.exe', words);
        // There may be nothing that it was turned off by.
        if (!ok && !words.includes(APPROVED)) error = errors.trim();
      }
      return { state: await read(), error };
    },
    repair: async () => {},
  };
}

/** "    Name    REG_SZ    value", a line for each; names may hold blanks. */
function parseRegistryValues(output: string): Map<string, string> {
  const found = output.matchAll(/^ {4}(.+?) {4}REG_(?:SZ|EXPAND_SZ|BINARY) {4}(.*?)\r?$/gm);
  return new Map(Array.from(found, ([, name = '', value = '']) => [name, value]));
}
