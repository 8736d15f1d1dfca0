import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

export default defineConfig({
  plugins: [react()],
  publicDir: 'public-mirl',
  // Settings of the build that the client may read; their meaning stands in src/site/build-settings.ts.
  envPrefix: [
    'MIRL_',
    'SITE_',
    'TILE_WORKER_',
    'OFFLINE_',
    'APP_STORE_URL',
    'APP_STORE_DEVELOPER_URL',
    'PLAY_STORE_URL',
    'UPDATE_FEED',
  ],
  build: {
    outDir: 'dist-mirl',
    target: 'es2022',
    sourcemap: false,
    chunkSizeWarningLimit: 1500,
  },
  worker: { format: 'es' },
});
