/*
 * Serves the files of a local folder as items whose ids are their paths relative to the root.
 * Listing checks the folder, walks it, filters by glob and reads each file's size and time;
 * fetching only turns an id back into a path, and reads nothing. What could not be listed is
 * reported in `errors`, so that a partial listing is not mistaken for deletions.
 */
import { statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { errorMessage, hasErrorCode } from '../../../common/errors.ts';
import { escapeRegExp } from '../../../common/glob.ts';
import { asNumber, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import { inTurn } from '../../../platform/foundation/in-turn.ts';
import { expandHome } from '../../../platform/foundation/paths.ts';
import { watchTree } from '../../../platform/foundation/watch-tree.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { Connector, ListedItem, ListingPage } from '../contracts.ts';
import { stemOf } from '../extractors/file-types.ts';
import type { SourceContext } from '../extractors/source-context.ts';
import { walkFiles } from './walk-files.ts';

const DEFAULT_IGNORE = ['.git', 'node_modules', '.ostrel', '.obsidian', '.trash'];
const DEFAULT_MAX_ITEMS = 20_000;
const WILDCARDS: Record<string, string> = { '**/': '(?:.*/)?', '**': '.*', '*': '[^/]*', '?': '[^/]' };

/** Unlike the general pattern, a single `*` or `?` stays within one folder. */
export function globToRegExp(glob: string): RegExp {
  const pattern = (glob || '**/*').replaceAll('\\', '/');
  return new RegExp(`^${pattern.replace(/\*\*\/?|[^]/g, (token) => WILDCARDS[token] ?? escapeRegExp(token))}$`, 's');
}

export function createDirConnector(
  spec: JsonObject,
  { config, security, t }: SourceContext,
): Connector & { root: string } {
  const dir = asText(spec.dir);
  if (!dir) throw new Error('connector.dir: dir is required');
  // A relative folder is taken from the workspace root; an absolute one stays as it is.
  const root = resolve(security?.workspaceRoot || config.security.workspaceRoot, expandHome(dir));
  const pattern = globToRegExp(asText(spec.glob));
  const ignored = new Set(Array.isArray(spec.ignore) ? asTexts(spec.ignore) : DEFAULT_IGNORE);
  // Names with a leading dot are skipped whatever `ignore` says. A declared list replaces the
  // default one, so `ignore: []` lets `node_modules` in but not `.git`.
  const skip = (name: string) => name.startsWith('.') || ignored.has(name);
  const maxItems = Math.max(1, asNumber(spec.maxItems) || DEFAULT_MAX_ITEMS);

  function describe(externalId: string): ListedItem {
    const { mtimeMs: mtime, size } = statSync(join(root, externalId));
    // `a/b/c.md` gives `a/b`. For `c.md` the index is -1, and without the lower bound of 0 the
    // slice would give `c.m`.
    const path = externalId.slice(0, Math.max(0, externalId.lastIndexOf('/')));
    return { externalId, path, title: stemOf(externalId), mtime, size };
  }

  async function listFiles(): Promise<ListingPage> {
    const items: ListedItem[] = [];
    const errors: string[] = [];
    const unreadable = (error: unknown) => errors.push(errorMessage(error));
    for await (const file of inTurn(walkFiles(root, { skip, onError: unreadable }))) {
      if (!pattern.test(file)) continue;
      // Tested before adding, so a folder with exactly `maxItems` matching files is complete and
      // reports no cut.
      if (items.length >= maxItems) {
        errors.push(t('knowledge.listingCut', { max: maxItems }));
        break;
      }
      try {
        items.push(describe(file));
      } catch (error) {
        // A file deleted between the walk and this read is simply gone; any other failure makes
        // the listing incomplete.
        if (!hasErrorCode(error, 'ENOENT')) unreadable(error);
      }
    }
    return { items, nextCursor: null, errors };
  }

  return {
    kind: 'connector',
    type: 'dir',
    root,
    async list() {
      const check = security?.checkPath(root, { mustExist: true, dir: true });
      if (check?.ok === false) throw new Error(check.reason);
      return listFiles();
    },
    async fetch(externalId) {
      const path = join(root, ...externalId.split('/'));
      // `join` has resolved any `..` by now, so an id like `a/../../x` shows here as a path
      // outside the root.
      if (!isInside(path, root)) throw new Error('connector.dir: path escapes root');
      return { path };
    },
    watch(callback) {
      try {
        const watcher = watchTree(root, () => callback(), {});
        return () => watcher.close();
      } catch {
        // A folder that cannot be watched can still be synced on request.
        return () => {};
      }
    },
  };
}
