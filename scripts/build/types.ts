import { execFile } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { DIST, ROOT } from './tree.ts';

const OUT = join(DIST, 'types');
const RELATIVE_IMPORT = /(?:from |import\()["'](\.[^"']*)\.ts["']/g;

/** The first declaration file that `entry` needs, directly or not, and that is not there. */
function firstMissing(entry: string): string | undefined {
  const needed = new Set([entry]);
  for (const file of needed) {
    if (!existsSync(file)) return file;
    const code = readFileSync(file, 'utf8').replace(/^\s*\/\*\*.*?\*\//gms, '');
    for (const [, path] of code.matchAll(RELATIVE_IMPORT)) {
      needed.add(join(dirname(file), `${path}.d.ts`));
    }
  }
  return undefined;
}

/**
 * The declarations of what the package exports. The compiler skips a module whose inferred types it cannot name,
 * which matters only when a public type is built on that module.
 */
export async function buildTypes(): Promise<void> {
  rmSync(OUT, { recursive: true, force: true });
  const compiler = join(ROOT, 'node_modules', '@typescript', 'native', 'bin', 'tsc');
  const args = [compiler, '-p', join(import.meta.dirname, 'tsconfig.types.json')];
  const report = await new Promise<string>((done) =>
    execFile(process.execPath, args, (_, out, err) => done(out + err)),
  );
  const missing = firstMissing(join(OUT, 'runtime', 'embed.entry.d.ts'));
  if (missing) throw new Error(`${missing} could not be written:\n${report}`);
}
