import { ensurePackages, fail } from './install.mjs';
import { loadSettings } from './settings.mjs';

if (process.platform !== 'linux') fail('Packages are made for Linux only, and on Linux.');
await ensurePackages();
loadSettings();
const { register } = await import('tsx/esm/api');
register();
await import('./package-desktop.ts');
