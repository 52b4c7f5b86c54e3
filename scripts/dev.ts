// Builds everything, then rebuilds the parts that a changed file belongs to.
import { spawnSync } from 'node:child_process';
import { watch } from 'node:fs';
import { join } from 'node:path';
import { ROOT } from './build/tree.ts';

/**
 * The watches are recursive, so nested folders add up: a change in `web/office` marks `web` and
 * `apps` as well as `libs` and `office`.
 */
const PARTS_OF_FOLDER = {
  src: ['node'],
  'src/common': ['web', 'apps'],
  web: ['web', 'apps'],
  'web/office': ['libs', 'office'],
  apps: ['apps'],
};

const stale = new Set<string>();
let timer: NodeJS.Timeout | undefined;

function rebuild(): void {
  spawnSync(process.execPath, [join(ROOT, 'scripts/build.ts'), ...stale], { stdio: 'inherit' });
  stale.clear();
  console.log('Waiting for changes…');
}

for (const [folder, parts] of Object.entries(PARTS_OF_FOLDER)) {
  watch(join(ROOT, folder), { recursive: true }, (_change, file) => {
    if (file?.endsWith('.test.ts')) return;
    for (const part of parts) stale.add(part);
    clearTimeout(timer);
    // Each change restarts the wait, so a burst of saves leads to one build.
    timer = setTimeout(rebuild, 100);
  });
}
// `stale` is still empty here, so the first build names no parts and covers everything.
rebuild();
