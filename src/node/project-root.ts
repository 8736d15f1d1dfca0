/*
 * Finds the folder two levels above this module's own, whatever the working directory.
 */
import { join } from 'node:path';

export const PROJECT_ROOT = join(import.meta.dirname, '../..');
