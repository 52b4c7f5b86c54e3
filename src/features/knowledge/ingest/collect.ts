// Turns the arguments of an import into its sources.
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { asText, type JsonObject } from '../../../common/json.ts';
import { createDirConnector } from '../connectors/folder.ts';
import type { ProviderContext } from '../kernel-api.ts';
import { normTags } from '../text/names.ts';
import { readablePath } from './path-check.ts';
import type { IngestSource } from './source.ts';

export interface Collected {
  sources: IngestSource[];
  /** The folders that were not listed whole, and why. */
  gaps: { source: string; error: string }[];
}

/**
 * The kinds of source are not exclusive: content, address, folder and path are each added when
 * given, in that order. With none of them the result is empty.
 */
export async function collectSources(
  args: JsonObject,
  parentId: string,
  pctx: Pick<ProviderContext, 'config' | 'security' | 't'>,
): Promise<Collected> {
  const collected: Collected = { sources: [], gaps: [] };
  const tags = normTags(args.tags);
  // Only sources named one by one get the title and `embedded`; files found in a folder go
  // without. `embedded` needs a real `true`, not the string.
  const single = { title: asText(args.title), tags, parentId, embedded: args.embedded === true };

  async function collectDir(dir: string): Promise<void> {
    const folder = createDirConnector({ dir, glob: args.glob }, pctx);
    const { items, errors = [] } = await folder.list({ cursor: null });
    const connector = `dir:${folder.root}`;
    for (const { externalId, path: dirPath, mtime } of items) {
      // The external id is the path relative to the root: `a/b.md` under `/notes` gives
      // `/notes/a/b.md`.
      const path = join(folder.root, externalId);
      collected.sources.push({ kind: 'file', path, tags, parentId, dirPath, mtime, connector, externalId });
    }
    for (const error of errors) collected.gaps.push({ source: dir, error });
  }

  // An empty string still counts as content, whereas an empty `url`, `dir` or `path` is passed
  // over.
  if (args.content != null) collected.sources.push({ ...single, kind: 'content', content: asText(args.content) });
  if (args.url) collected.sources.push({ ...single, kind: 'url', url: asText(args.url) });
  if (args.dir) await collectDir(asText(args.dir));
  if (args.path) {
    const path = readablePath(pctx.security, asText(args.path));
    // A path that turns out to be a folder is listed as `dir` would be, `glob` included.
    // `statSync` throws when nothing is there, which ends the whole collection.
    if (statSync(path).isDirectory()) await collectDir(path);
    else collected.sources.push({ ...single, kind: 'file', path, dirPath: asText(args.dirPath) || undefined });
  }
  return collected;
}
