import { join } from 'node:path';
import { namesIn, probe } from '../../../platform/foundation/file-probe.ts';

const PKG_HTTP_FILES = ['SKILL.md', 'app.js', 'logo.svg'];
const PKG_HTTP_DIRS = ['app', 'shared', 'assets'];
const PKG_SERVICE_DIRS = ['service'];
const MAX_DEPTH = 8;

interface Stamp {
  /** Of the newest file, in whole milliseconds. */
  mtime: number;
  bytes: number;
}

const NOTHING: Stamp = { mtime: 0, bytes: 0 };

/** Whether the browser may fetch this path of an app. The manifest and the service stay on the server. */
export function isPkgRelAllowed(rel: string): boolean {
  const [first = '', ...rest] = rel.split('/');
  if (rel.includes('\\') || rel.includes('\0') || rest.some((name) => !name || name.startsWith('.'))) return false;
  return rest.length === 0 ? first === 'app.js' || first === 'logo.svg' : PKG_HTTP_DIRS.includes(first);
}

/** When an app's front end and its service last changed. Files are only looked at, never read. */
export function appPkgStamp(dir: string): Stamp & { serviceMtime: number } {
  const stampOf = (files: string[], folders: string[]) =>
    combined([
      ...files.map((name) => fileStamp(join(dir, name))),
      ...folders.map((name) => treeStamp(join(dir, name))),
    ]);
  const front = stampOf(PKG_HTTP_FILES, PKG_HTTP_DIRS);
  const service = stampOf(['service.js'], PKG_SERVICE_DIRS);
  return { mtime: front.mtime, serviceMtime: service.mtime, bytes: front.bytes + service.bytes };
}

/** Hidden entries and links don't count. */
function treeStamp(dir: string, depth = 0): Stamp {
  if (depth > MAX_DEPTH) return NOTHING;
  const paths = namesIn(dir)
    .filter((name) => !name.startsWith('.'))
    .map((name) => join(dir, name));
  return combined(
    paths.map((path) => {
      const stat = probe(path, { followLinks: false });
      return stat?.isDirectory() ? treeStamp(path, depth + 1) : fileStamp(path, stat);
    }),
  );
}

function fileStamp(path: string, stat = probe(path)): Stamp {
  return stat?.isFile() ? { mtime: Math.round(stat.mtimeMs), bytes: stat.size } : NOTHING;
}

function combined(stamps: Stamp[]): Stamp {
  return stamps.reduce((a, b) => ({ mtime: Math.max(a.mtime, b.mtime), bytes: a.bytes + b.bytes }), NOTHING);
}
