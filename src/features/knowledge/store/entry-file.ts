import type { EntryMeta } from '../../../common/knowledge/entry.ts';
import { officialToFrontmatter } from '../../../common/knowledge/official-doc.ts';
import { serializeFrontmatter } from '../text/frontmatter.ts';

/** An entry as a Markdown file with front matter, as the history shows it and exports write it. */
export function entryFileText(meta: Omit<EntryMeta, 'path'>, body: string): string {
  const fields = {
    id: meta.id,
    title: meta.title,
    tags: meta.tags,
    modality: meta.modality,
    source: meta.source || undefined,
    summary: meta.summary || undefined,
    previewStyle: meta.previewStyle,
    contentHash: meta.contentHash,
    pinned: meta.pinned || undefined,
    links: meta.links,
    attachments: meta.attachments.length > 0 ? meta.attachments : undefined,
    createdAt: meta.createdAt,
    updatedAt: meta.updatedAt,
    ...officialToFrontmatter(meta.official),
  };
  return serializeFrontmatter(fields, body);
}
