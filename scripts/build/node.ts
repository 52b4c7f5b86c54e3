import { cpSync, globSync } from 'node:fs';
import { basename, join } from 'node:path';
import { build } from 'rolldown';
import manifest from '../../package.json' with { type: 'json' };
import { DIST, ROOT } from './tree.ts';

const SRC = join(ROOT, 'src');
const OUT = join(DIST, 'node');

/** The back end: a file for each `*.entry.ts`, their shared chunks beside them, and the `assets/` folders. */
export async function buildNode(): Promise<void> {
  const entries = globSync('**/*.entry.ts', { cwd: SRC });
  const input = Object.fromEntries(entries.map((path) => [basename(path, '.entry.ts'), join(SRC, path)]));
  if (Object.keys(input).length < entries.length) throw new Error('Two entries have the same name.');

  await build({
    input,
    platform: 'node',
    external: Object.keys(manifest.dependencies),
    output: { dir: OUT, format: 'esm', chunkFileNames: '[name]-[hash].js', comments: false },
  });
  for (const assets of globSync('**/assets', { cwd: SRC })) {
    cpSync(join(SRC, assets), join(OUT, assets), { recursive: true });
  }
}
