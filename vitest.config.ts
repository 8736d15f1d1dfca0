import { availableParallelism } from 'node:os';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  plugins: [react()],
  test: {
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          environment: 'node',
          include: ['{src,desktop,services,scripts,basemap,tiling}/**/*.test.{ts,tsx}'],
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/support/services.ts'],
          testTimeout: 180_000,
          expect: { poll: { timeout: 15_000 } },
          hookTimeout: 240_000,
          // A browser that draws a chart without a graphics card keeps two cores busy.
          maxWorkers: Math.max(2, Math.ceil(availableParallelism() / 2)),
          maxConcurrency: 3,
        },
      },
    ],
  },
});
