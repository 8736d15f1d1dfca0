import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { noteInputs, writeInputs } from './scripts/client-inputs.ts';
import { notes } from './scripts/generate-blog.ts';
import { licences } from './scripts/licences.ts';
import { siteDocument } from './scripts/site-document.ts';
import { siteFiles } from './scripts/site-files.ts';
import { tileWorker } from './scripts/tile-worker.ts';

export default defineConfig({
  plugins: [react(), notes(), siteDocument(), tileWorker(), siteFiles(), licences(), writeInputs()],
  publicDir: 'public-mirl',
  // Settings of the build that the client may read; their meaning stands in src/site/build-settings.ts.
  envPrefix: [
    'MIRL_',
    'SITE_',
    'TILE_WORKER_',
    'OFFLINE_',
    'NWS_BASE_URL',
    'APP_STORE_',
    'PLAY_STORE_URL',
    'UPDATE_FEED',
  ],
  build: {
    outDir: 'dist-mirl',
    target: 'es2022',
    sourcemap: false,
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: { 'index.mirl': 'index.html', join: 'join/index.html' },
      output: { assetFileNames: ({ names }) => assetName(names[0]) },
    },
  },
  worker: { format: 'es', plugins: () => [noteInputs()] },
});

/** The client's style sheet is named after its page, not after its script. */
const assetName = (name = '') =>
  name === 'index.mirl.css' ? 'assets/index-[hash][extname]' : 'assets/[name]-[hash][extname]';
