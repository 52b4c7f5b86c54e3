import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { namesIn } from '../../platform/foundation/file-probe.ts';
import { BUNDLED_PLUGINS_DIR } from '../../platform/foundation/install-tree.ts';
import type { Paths } from '../../platform/foundation/paths.ts';

/** Each plugin's module file by its name, without loading any. A user's plugin takes the place of a shipped one. */
export function discoverPlugins(paths: Pick<Paths, 'plugins'>, bundledDir = BUNDLED_PLUGINS_DIR): Map<string, string> {
  const candidates = [bundledDir, paths.plugins].flatMap((root) =>
    namesIn(root).map((name) => [name, join(root, name, 'plugin.js')] as const),
  );
  return new Map(candidates.filter(([, file]) => existsSync(file)));
}
