import { cpSync, globSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'rolldown';
import manifest from '../../package.json' with { type: 'json' };
import { layersOf } from './layers.ts';
import { DIST, ROOT } from './tree.ts';

const SRC = join(ROOT, 'src');
const OUT = join(DIST, 'node');
const CHANNEL_PLUGIN = /\/channels\/plugins\/([^/]+)\/[^/]+\.entry\.ts$/;

/**
 * The back end: a file for each `*.entry.ts`, their shared chunks beside them, and the `assets/` folders. A channel's
 * entry lies where the host of the plugins looks for it, and shares the chunks.
 */
export async function buildNode(): Promise<void> {
  const entries = globSync('**/*.entry.ts', { cwd: SRC });
  const input = Object.fromEntries(entries.map((path) => [basename(path, '.entry.ts'), join(SRC, path)]));
  if (Object.keys(input).length < entries.length) throw new Error('Two entries have the same name.');

  const layerOf = layersOf(SRC, Object.values(input));
  await build({
    input,
    preserveEntrySignatures: 'allow-extension',
    platform: 'node',
    external: Object.keys(manifest.dependencies),
    output: {
      dir: DIST,
      format: 'esm',
      entryFileNames({ facadeModuleId }) {
        const channel = CHANNEL_PLUGIN.exec(facadeModuleId?.replaceAll('\\', '/') ?? '')?.[1];
        return channel ? `plugins/${channel}/plugin.js` : 'node/[name].js';
      },
      chunkFileNames: 'node/[name]-[hash].js',
      comments: false,
      codeSplitting: { includeDependenciesRecursively: false, groups: [{ debugName: 'layers', name: layerOf }] },
    },
  });
  for (const assets of globSync('**/assets', { cwd: SRC })) {
    cpSync(join(SRC, assets), join(OUT, assets), { recursive: true });
  }
}
