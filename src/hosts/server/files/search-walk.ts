import { relative } from 'node:path';
import type { FileSearchCounts, FileSearchMatch } from '../../../common/file-api.ts';
import type { DenySpec } from '../../../platform/security/deny-read.ts';
import { entryOf, walk } from './listing.ts';
import { joinBrowserRel } from './paths.ts';

const FILES_SEARCH_DEFAULT_LIMIT = 5000;

export interface SearchInput {
  rootAbs: string;
  /** The same folder as the browser names it. */
  rootRel: string;
  query: string;
  denyRoots: DenySpec;
  /** The most entries to examine; 0 for no limit. */
  maxNodes?: number;
  /** The most matches to deliver; 0 for no limit. */
  maxResults?: number;
  /** The matches that earlier batches delivered. */
  skip?: number;
}

export function resolveSearchLimit(value: string | number | null | undefined): number {
  const limit = value === '' ? Number.NaN : Number(value ?? Number.NaN);
  return Number.isFinite(limit) && limit >= 0 ? Math.floor(limit) : FILES_SEARCH_DEFAULT_LIMIT;
}

export function resolveSearchSkip(value: string | number | null | undefined): number {
  const skip = Number(value);
  return Number.isFinite(skip) && skip > 0 ? Math.floor(skip) : 0;
}

/** Finds names that contain the query. The order is the same each time, which is what lets `skip` continue a search. */
export function searchEntriesSync(input: SearchInput, onMatch: (entry: FileSearchMatch) => void): FileSearchCounts {
  const { rootAbs, rootRel, denyRoots, maxNodes = 0 } = input;
  const query = input.query.trim().toLowerCase();
  const limit = resolveSearchLimit(input.maxResults);
  const counts = { truncated: false, scanned: 0, matches: 0, skipped: resolveSearchSkip(input.skip) };
  let seen = 0;
  for (const child of walk(rootAbs, denyRoots)) {
    if (++counts.scanned > maxNodes && maxNodes > 0) return { ...counts, truncated: true };
    const entry = child.name.toLowerCase().includes(query) && entryOf(child);
    if (!entry || ++seen <= counts.skipped) continue;
    onMatch({ ...entry, path: joinBrowserRel(rootRel, relative(rootAbs, child.abs)) });
    if (++counts.matches === limit) return { ...counts, truncated: true };
  }
  return counts;
}
