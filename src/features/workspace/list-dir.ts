/*
 * Lists a directory as indented text for the model and, in parallel, as structured entries for the
 * result data. `listDir` checks the supplied path first, while `formatDirListing` takes an
 * absolute path as it is and returns just the text. Both rely on `collectDirListing`, whose
 * recursive walk appends to one shared pair of arrays, so the entry limit holds for the whole tree
 * and not per directory.
 */
import type { Dirent } from 'node:fs';
import { join } from 'node:path';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, withData, type ToolResult } from '../../agent/tools/result.ts';
import { clamp } from '../../common/clamp.ts';
import { errorMessage } from '../../common/errors.ts';
import { humanSize } from '../../common/human-size.ts';
import { probe } from '../../platform/foundation/file-probe.ts';
import { SKIP_DIRS } from './skip-dirs.ts';
import { sortedEntries } from './sorted-entries.ts';
import { checkPathSupplied } from './supplied-path.ts';

const LIST_MAX_ENTRIES = 500;
const LIST_MAX_DEPTH = 5;

interface DirEntry {
  /** Relative to the listed directory. */
  path: string;
  name: string;
  /** A link counts as a file, and is never entered. */
  type: 'dir' | 'file';
  size?: number;
}

interface DirListing {
  text: string;
  entries: DirEntry[];
  truncated: boolean;
}

type Lister = Pick<ToolContext, 'security' | 't'>;

export async function listDir(
  { path, depth }: { path: string; depth?: number },
  ctx: ToolContext,
): Promise<ToolResult> {
  const check = await checkPathSupplied(path, ctx, { mustExist: true, dir: true });
  if (!check.ok) return fail(check.reason);
  const { text, entries, truncated } = collectDirListing(check.abs, ctx, { depth });
  return withData(ok(text), ctx, { path, entries, truncated });
}

export function formatDirListing(dirAbs: string, ctx: Lister, options?: { depth?: number }): string {
  return collectDirListing(dirAbs, ctx, options).text;
}

export function collectDirListing(dirAbs: string, { security, t }: Lister, { depth = 1 } = {}): DirListing {
  // A depth of 1 lists the directory alone; 0 is raised to 1 and 9 is lowered to 5.
  const levels = clamp(depth, 1, LIST_MAX_DEPTH);
  const entries: DirEntry[] = [];
  const lines: string[] = [];
  let truncated = false;

  function walk(dir: string, prefix: string, level: number): void {
    for (const dirent of entriesOf(dir, level)) {
      // The flag is set when a further entry turns up, so exactly 500 entries do not count as
      // truncated. The array stops growing here, so the outer walks end at this same test.
      if (entries.length === LIST_MAX_ENTRIES) {
        truncated = true;
        return;
      }
      const { name } = dirent;
      const abs = join(dir, name);
      if (security.isReadDenied(abs)) continue;
      const path = prefix + name;
      const label = '  '.repeat(level) + name;
      if (dirent.isDirectory()) {
        const skipped = SKIP_DIRS.has(name);
        entries.push({ path, name, type: 'dir' });
        // With one level no directory is entered, so the note about skipping would tell the reader
        // nothing.
        lines.push(skipped && levels > 1 ? `${label}/ ${t('builtin.listSkipped')}` : `${label}/`);
        // Levels count from 0: with a depth of 2, the children of the root are walked at level 1,
        // and 1 + 1 < 2 fails for theirs.
        if (!skipped && level + 1 < levels) walk(abs, `${path}/`, level + 1);
      } else {
        const size = probe(abs)?.size;
        // If the probe finds nothing, the `size` key is left out altogether and the line shows the
        // bare name.
        entries.push({ path, name, type: 'file', ...(size !== undefined && { size }) });
        lines.push(size === undefined ? label : `${label} (${humanSize(size)})`);
      }
    }
  }

  function entriesOf(dir: string, level: number): Dirent[] {
    try {
      return sortedEntries(dir);
    } catch (error) {
      // One closed subdirectory should not cost the rest of the tree.
      if (level === 0) lines.push(t('builtin.readFailed', { message: errorMessage(error) }));
      return [];
    }
  }

  walk(dirAbs, '', 0);
  if (truncated) lines.push(t('builtin.listTruncated', { max: LIST_MAX_ENTRIES }));
  return { text: lines.join('\n') || t('builtin.emptyDir'), entries, truncated };
}
