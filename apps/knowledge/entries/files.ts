import { isWebUrl } from '../../../src/common/urls.ts';
import type { AnyEntry } from './any-entry.ts';
import { firstAssetName } from './origin.ts';

/** The address of a file that is stored with an entry, as the file services read it. */
export function runtimeAsset(kb: string, entryId: string, name: string): string {
  return `~/.ostrel/knowledge/${kb}/assets/${entryId}/${name}`;
}

/** The file that the system's own program opens; empty when the entry has none. */
export function entrySystemPath(entry: AnyEntry | null | undefined, kb: string): string {
  if (!entry || !kb) return '';
  const asset = firstAssetName(entry);
  if (asset) return runtimeAsset(kb, entry.id ?? '', asset);
  const source = entry.source ?? '';
  return isWebUrl(source) ? '' : source;
}
