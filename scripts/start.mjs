import { ensurePackages } from './install.mjs';

await ensurePackages();
const { register } = await import('tsx/esm/api');
register();
await import('../services/start.ts');
