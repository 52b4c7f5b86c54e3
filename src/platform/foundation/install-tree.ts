import { join, resolve } from 'node:path';

/** The modules that run as a process or thread of their own, or load apart, with their sources under `src/`. */
const ENTRIES = {
  'restart-watcher': 'platform/foundation/restart/restart-watcher.entry.ts',
  cli: 'hosts/cli/cli.entry.ts',
  'windows-mxc-runner': 'platform/security/sandbox/windows/windows-mxc-runner.entry.ts',
  'edit-file-worker': 'features/workspace/edit/edit-file-worker.entry.ts',
  'exec-runner': 'features/exec/run/exec-runner.entry.ts',
  'grep-worker': 'features/workspace/grep/grep-worker.entry.ts',
  'files-search-worker': 'hosts/server/files/files-search-worker.entry.ts',
  'read-file-worker': 'features/workspace/read/read-file-worker.entry.ts',
  'knowledge-db-worker': 'features/knowledge/index/knowledge-db-worker.entry.ts',
  'knowledge-tokenizer': 'features/knowledge/index/fts/knowledge-tokenizer.entry.ts',
  'ooxml-worker': 'features/knowledge/extractors/ooxml/ooxml-worker.entry.ts',
  'opx-worker': 'features/app-package/opx-worker.entry.ts',
  'service-runner': 'features/app-services/runner/service-runner.entry.ts',
  'knowledge-service': 'features/knowledge/service/knowledge-service.entry.ts',
  'zh-CN': 'platform/foundation/i18n/zh-CN.entry.ts',
};

const fromSource = import.meta.filename.endsWith('.ts');

// From source, every thread runs Node's type stripper, which is WebAssembly. The V8 of Node 24 can free an import wrapper
// that another thread has just taken up, and the process dies; so nothing of that kind is freed.
if (fromSource) process.getBuiltinModule('node:v8').setFlagsFromString('--no-wasm-code-gc');

/** The folder that holds `package.json`. Built code lies flat in `dist/node/`. */
export const PACKAGE_ROOT = resolve(import.meta.dirname, fromSource ? '../../..' : '../..');

export function ostrelPackageRoot(): string {
  return PACKAGE_ROOT;
}

export const LAUNCHER_FILE = join(PACKAGE_ROOT, 'bin', 'ostrel.js');

/** The built shell, as the web server serves it. */
export const STATIC_ROOT = join(PACKAGE_ROOT, 'dist', 'web');

/** The apps and skills that ship with the program, as built packages. */
export const BUNDLED_SKILLS_DIR = join(PACKAGE_ROOT, 'dist', 'apps');

/** The channel plugins that ship with the program, each built to a folder with a `plugin.js`. */
export const BUNDLED_PLUGINS_DIR = join(PACKAGE_ROOT, 'dist', 'plugins');

/** The file to hand to `new Worker`, `spawn` or `require` for an entry. */
export function entryFile(name: keyof typeof ENTRIES): string {
  return fromSource ? join(PACKAGE_ROOT, 'src', ENTRIES[name]) : join(import.meta.dirname, `${name}.js`);
}

/** A file in one of the `assets/` folders, named by its path under `src/`. */
export function assetFile(path: string): string {
  return join(fromSource ? join(PACKAGE_ROOT, 'src') : import.meta.dirname, path);
}
