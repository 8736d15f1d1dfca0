import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { cellCounts } from './site-build/cell-counts.ts';
import { noteInputs, writeInputs } from './site-build/client-inputs.ts';
import { notes } from './site-build/generate-blog.ts';
import { licences } from './site-build/licences.ts';
import { siteDocument } from './site-build/site-document.ts';
import { siteFiles } from './site-build/site-files.ts';
import { tileWorker } from './site-build/tile-worker.ts';

export default defineConfig({
  plugins: [
    react(),
    notes(),
    cellCounts(),
    siteDocument(),
    tileWorker(),
    siteFiles(),
    licences(),
    writeInputs(),
  ],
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
  worker: {
    format: 'es',
    plugins: () => [noteInputs()],
    // Else notes for the compiler stay in the scripts; licences have a file of their own.
    rolldownOptions: { output: { comments: false } },
  },
});

/** The client's style sheet is named after its page, not after its script. */
const assetName = (name = '') =>
  name === 'index.mirl.css' ? 'assets/index-[hash][extname]' : 'assets/[name]-[hash][extname]';
