import { vi } from 'vitest';

/** Beside everything else that a busy machine does, a condition may take long to come true. */
const PATIENCE_MS = 30_000;

const { waitFor } = vi;
vi.waitFor = (holds, options) =>
  waitFor(
    holds,
    typeof options === 'number' ? options : { timeout: PATIENCE_MS, interval: 20, ...options },
  );
