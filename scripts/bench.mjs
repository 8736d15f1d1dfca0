/*
 * Prepares packages and a browser, then runs the benchmarks; the imports are dynamic because
 * TypeScript files load only after register().
 */
import { ensurePackages } from './install.mjs';

await ensurePackages();
const { register } = await import('tsx/esm/api');
register();
const { ensureBrowser } = await import('./ensure-browser.ts');
ensureBrowser();
await import('../bench/run.ts');
