import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Whether this machine lets its packages be installed without a question. */
export const canInstallPackages = (): boolean =>
  process.getuid?.() === 0 && existsSync('/etc/debian_version') && onPath('apt-get');

/** Answers the last lines of what went wrong, or null. */
export function installPackages(...packages: string[]): string | null {
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
  const apt = (...args: string[]) => spawnSync('apt-get', args, { env, encoding: 'utf8' });
  apt('update', '-q');
  const done = apt('install', '-y', '-q', '--no-install-recommends', ...packages);
  return done.status === 0 ? null : done.stderr.split('\n').slice(-8).join('\n');
}

export const onPath = (name: string): boolean =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));
