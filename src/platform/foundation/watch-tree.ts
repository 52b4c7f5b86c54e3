import { type FSWatcher, readdirSync, watch, type WatchEventType } from 'node:fs';
import { join, relative, resolve, sep } from 'node:path';
import { probe } from './file-probe.ts';

/** `path` is relative to the root; empty for the root itself. */
export type TreeListener = (kind: WatchEventType, path: string) => void;

export interface TreeWatcher {
  close(): void;
  unref(): void;
}

export interface WatchOptions {
  /** Excludes a relative path. Native watching knows neither this nor the skipped names: filter in the listener too. */
  ignore?: (path: string) => boolean;
  /** Use the system's recursive watching, which is the default on macOS and Windows. */
  native?: boolean;
  /** The most directories to watch, so that the system does not run out of descriptors. */
  max?: number;
}

function watchNatively(root: string, onChange: TreeListener): TreeWatcher {
  const watcher = watch(root, { recursive: true, persistent: false }, (kind, path) => onChange(kind, path ?? ''));
  // Watching is a convenience, and never worth the process.
  return watcher.on('error', () => {});
}

function watchByWalking(
  root: string,
  onChange: TreeListener,
  ignore: WatchOptions['ignore'],
  max: number,
): TreeWatcher {
  const watchers = new Map<string, FSWatcher>();

  function isSkipped(dir: string, name: string): boolean {
    return name.startsWith('.') || name === 'node_modules' || Boolean(ignore?.(relative(root, join(dir, name))));
  }

  function add(dir: string): void {
    if (watchers.has(dir) || watchers.size >= max) return;
    try {
      const watcher = watch(dir, { persistent: false }, (kind, name) => report(dir, kind, name));
      watchers.set(
        dir,
        watcher.on('error', () => drop(dir)),
      );
      for (const entry of readdirSync(dir, { withFileTypes: true })) {
        if (entry.isDirectory() && !isSkipped(dir, entry.name)) add(join(dir, entry.name));
      }
    } catch {
      // The directory has vanished or cannot be watched; the rest of the tree still is.
    }
  }

  function drop(top: string): void {
    for (const [dir, watcher] of watchers) {
      if (dir !== top && !dir.startsWith(top + sep)) continue;
      watcher.close();
      watchers.delete(dir);
    }
  }

  function report(dir: string, kind: WatchEventType, name: string | null): void {
    if (!name) return onChange(kind, relative(root, dir));
    if (isSkipped(dir, name)) return;
    const path = join(dir, name);
    const present = probe(path, { followLinks: false })?.isDirectory();
    // After a rename, the name may stand for a new directory while its watcher still follows the old one.
    if (watchers.has(path) && (!present || kind === 'rename')) drop(path);
    if (present) add(path);
    onChange(kind, relative(root, path));
  }

  add(root);
  return {
    close() {
      for (const watcher of watchers.values()) watcher.close();
      watchers.clear();
    },
    unref() {},
  };
}

/** Watches a directory tree without keeping the process alive. Only the start of native watching can throw. */
export function watchTree(
  root: string,
  onChange: TreeListener,
  { ignore, native = process.platform === 'darwin' || process.platform === 'win32', max = 2000 }: WatchOptions = {},
): TreeWatcher {
  return native ? watchNatively(root, onChange) : watchByWalking(resolve(root), onChange, ignore, max);
}
