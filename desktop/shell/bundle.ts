import { build } from 'esbuild';

/** One script for a page from a module and all that it imports. */
export async function bundle(entry: string, globalName?: string): Promise<string> {
  const result = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'chrome120',
    charset: 'utf8',
    logLevel: 'silent',
    ...(globalName && { globalName }),
  });
  return result.outputFiles[0]?.text ?? '';
}
