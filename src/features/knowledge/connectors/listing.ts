// Checks what a program, a server or a service answers.
import { asRecord, asText, isRecord, type JsonObject } from '../../../common/json.ts';
import { trimBothOf } from '../../../common/trim.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { FetchedItem, ListedItem, ListingPage } from '../contracts.ts';

/** Milliseconds as they are; a date as its milliseconds. */
function readTime(value: unknown): number | undefined {
  const text = asText(value);
  return text ? [Number(text), Date.parse(text)].find(Number.isFinite) : undefined;
}

function readItem(raw: unknown): ListedItem {
  const { id, externalId, title, path, mtime, hash } = asRecord(raw);
  return {
    externalId: asText(id ?? externalId),
    title: asText(title),
    path: trimBothOf(asText(path), '/'),
    mtime: readTime(mtime),
    hash: asText(hash) || undefined,
  };
}

/** Fails when the answer holds no list, or one of which nothing is understood: that is not an empty source. */
export function readListing({ items: list, nextCursor }: JsonObject, t: Translate): ListingPage {
  if (!Array.isArray(list)) throw new Error(t('knowledge.listingNotUnderstood'));
  const items = list.map(readItem).filter((item) => item.externalId);
  if (items.length === 0 && list.length > 0) throw new Error(t('knowledge.listingNotUnderstood'));
  return { items, nextCursor: asText(nextCursor) || null };
}

/** Undefined when the answer names no `content`, `path` or `url`. */
export function readFetched({ content, path, url, meta }: JsonObject): FetchedItem | undefined {
  if (content == null && !path && !url) return undefined;
  return { content: asText(content), path: asText(path), url: asText(url), meta: isRecord(meta) ? meta : undefined };
}
