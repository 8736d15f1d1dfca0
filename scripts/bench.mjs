import { ensureChromium } from './chromium.mjs';
import { ensurePackages } from './install.mjs';

ensurePackages();
ensureChromium();
const { register } = await import('tsx/esm/api');
register();
await import('../bench/run.ts');
