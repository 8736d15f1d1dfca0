import { ensurePackages } from './install.mjs';
import { loadSettings } from './settings.mjs';

await ensurePackages();
loadSettings();
const { register } = await import('tsx/esm/api');
register();
await import('./charts.ts');
