import { build, type Plugin, type ResolvedConfig } from 'vite';
import { noteInputs } from './client-inputs.ts';

/** Builds the tile service worker, with the settings of this build, into one script at the site's root. */
export function tileWorker(): Plugin {
  let config: ResolvedConfig;
  return {
    name: 'tile-worker',
    apply: 'build',
    configResolved(resolved) {
      config = resolved;
    },
    async generateBundle() {
      const built = await build({
        configFile: false,
        root: config.root,
        mode: config.mode,
        envPrefix: config.envPrefix,
        logLevel: 'warn',
        publicDir: false,
        plugins: [noteInputs()],
        build: {
          write: false,
          target: config.build.target,
          modulePreload: false,
          rolldownOptions: {
            input: 'src/site/tiles/worker/zavo-tile-sw.ts',
            output: { format: 'iife' },
          },
        },
      });
      const [output] = [built].flat();
      const script = output && 'output' in output ? output.output[0] : null;
      if (!script) throw new Error('The tile service worker could not be built.');
      this.emitFile({ type: 'asset', fileName: 'zavo-tile-sw.js', source: script.code });
    },
  };
}
