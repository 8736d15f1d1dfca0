import { fail } from './install.mjs';

/** Takes the settings in the file that SETTINGS names; what is set already stays. */
export function loadSettings() {
  const file = process.env.SETTINGS;
  if (!file) return;
  try {
    process.loadEnvFile(file);
  } catch (error) {
    fail(`The settings in ${file} can't be read: ${error.message}`);
  }
}
