import { isWebUrl, percentDecode } from '../../../src/common/urls.ts';
import type { AnyEntry } from './any-entry.ts';

/** The last segment of a path. A web address is no path. */
export function baseName(path: string): string {
  return isWebUrl(path) ? '' : (path.split('/').at(-1) ?? '');
}

/** In lower case and without its dot. */
export function extensionOf(name: string): string {
  const leaf = name.split('/').at(-1) ?? '';
  return leaf.includes('.') ? leaf.slice(leaf.lastIndexOf('.') + 1).toLowerCase() : '';
}

/** The name of the entry's first stored file. */
export function firstAssetName(entry: AnyEntry | null | undefined): string {
  const asset = entry?.assets?.[0];
  return (typeof asset === 'string' ? asset : asset?.name) ?? '';
}

function webName(address: string): string {
  const { pathname, hostname } = URL.parse(address) ?? {};
  const segment = pathname?.split('/').findLast(Boolean);
  const name = segment ? percentDecode(segment) : hostname;
  return name || address.split('/').at(-1) || address;
}

/** The name of the file or page that an entry was made from; empty for what was written in the app. */
export function originName(entry: AnyEntry | null | undefined): string {
  const source = entry?.source ?? '';
  if (isWebUrl(source)) return webName(source);
  return baseName(source) || firstAssetName(entry) || (entry?.attachments?.[0] ?? '');
}
