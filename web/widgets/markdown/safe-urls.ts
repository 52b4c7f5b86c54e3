import { isWebUrl } from '../../../src/common/urls.ts';

/** Turns an image address that is not on the web into a URL, or into nothing to refuse it. */
export type ImageResolver = (address: string) => string;

const runsScript = (url: string) => /^(javascript|vbscript):/i.test(url);

/** The trimmed address when it leads to the web or to mail, else nothing. */
export function safeHref(url: string): string {
  const address = url.trim();
  return isWebUrl(address) || /^mailto:/i.test(address) ? address : '';
}

/** A web address, or what the resolver makes of any other; nothing when it is refused. */
export function safeImgSrc(url: string, resolveImageUrl?: ImageResolver): string {
  const address = url.trim();
  if (!address || runsScript(address)) return '';
  if (isWebUrl(address)) return address;
  const resolved = resolveImageUrl?.(address).trim() ?? '';
  return runsScript(resolved) ? '' : resolved;
}
