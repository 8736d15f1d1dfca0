import { availableParallelism } from 'node:os';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { notes } from './site-build/generate-blog.ts';

/** Files that draw charts take longest: one that began last would keep everybody waiting. */
class ChartsFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const sorted = await super.sort(files);
    const isLong = ({ moduleId }: TestSpecification) => /\/e2e\/chart[^/]*$/.test(moduleId);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  plugins: [react(), notes()],
  test: {
    sequence: { sequencer: ChartsFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          environment: 'node',
          pool: 'threads',
          setupFiles: ['src/node/patient-tests.fixture.ts'],
          include: [
            '{src,desktop,services,scripts,site-build,basemap,tiling,sample-harbour}/**/*.test.{ts,tsx}',
          ],
          // For machines that are slow, or have much else to do.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/support/services.ts'],
          testTimeout: 300_000,
          expect: { poll: { timeout: 45_000 } },
          hookTimeout: 240_000,
          // A browser that draws a chart without a graphics card keeps two cores busy.
          maxWorkers: Math.max(2, Math.ceil(availableParallelism() / 2)),
          maxConcurrency: 3,
        },
      },
    ],
  },
});
