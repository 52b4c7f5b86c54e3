import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { whenDone } from './lifetime.ts';

/** An empty folder, by its real path, that is removed when the test ends. */
export function tempDir(): string {
  const dir = realpathSync(mkdtempSync(join(tmpdir(), 'ostrel-test-')));
  whenDone(() => rmSync(dir, { recursive: true, force: true, maxRetries: 5 }));
  return dir;
}

/** Writes files, named by their paths under `dir`, creating folders on the way. */
export function writeTree(dir: string, files: Record<string, string | Uint8Array>): string {
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(dir, path)), { recursive: true });
    writeFileSync(join(dir, path), content);
  }
  return dir;
}

export interface TempHome {
  dir: string;
  configFile: string;
  dataRoot: string;
  /** The environment for a child process that lives in this home. */
  env: NodeJS.ProcessEnv;
}

/** A fresh home, which is also this process's home until the test ends. `config` becomes its `config.json`. */
export function tempHome(config?: object): TempHome {
  const dir = tempDir();
  if (config) writeTree(dir, { '.ostrel/config.json': JSON.stringify(config, null, 2) });

  const { HOME = '', USERPROFILE = '' } = process.env;
  Object.assign(process.env, { HOME: dir, USERPROFILE: dir });
  whenDone(() => Object.assign(process.env, { HOME, USERPROFILE }));

  return {
    dir,
    configFile: join(dir, '.ostrel', 'config.json'),
    dataRoot: join(dir, '.ostrel', 'data'),
    env: { ...process.env, OSTREL_DRY_OPEN: '1' },
  };
}
