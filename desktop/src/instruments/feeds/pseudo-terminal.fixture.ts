import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';

/** What is written to this program comes out of a terminal; its name is the first line it says. */
const SCRIPT = `
import os, pty, sys
master, slave = pty.openpty()
print(os.ttyname(slave), flush=True)
os.close(slave)
while (data := os.read(0, 4096)):
    os.write(master, data)
`;

/** A machine without Python has no pseudo-terminals for its checks. */
export const hasPseudoTerminals =
  process.platform !== 'win32' && spawnSync('python3', ['-c', 'import pty']).status === 0;

/** Stands in for an instrument on a serial adapter. */
export async function pseudoTerminal() {
  const program = spawn('python3', ['-c', SCRIPT], { stdio: ['pipe', 'pipe', 'inherit'] });
  const [name] = await once(program.stdout, 'data');
  return {
    path: String(name).trim(),
    write: (text: string) => program.stdin.write(text, 'latin1'),
    unplug: () => program.kill('SIGKILL'),
  };
}
