import { chmodSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { vi } from 'vitest';
import { PACKAGE_ROOT } from '../../src/platform/foundation/install-tree.ts';
import { tempDir, writeTree } from './home.ts';

const COPY_LIBRARY = `mkdir node_modules && cp -R '${join(PACKAGE_ROOT, 'node_modules/@lydell')}' node_modules; echo added`;

/** Puts an `npm` first on the path that runs `script`: by default, it installs our own copy of the terminal library. */
export function offlineNpm(script = COPY_LIBRARY): void {
  const dir = writeTree(tempDir(), { npm: `#!/bin/sh\n${script}\n` });
  chmodSync(join(dir, 'npm'), 0o755);
  vi.stubEnv('PATH', dir + delimiter + process.env.PATH);
}
