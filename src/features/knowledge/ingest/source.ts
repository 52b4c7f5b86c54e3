import { statSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { EntryInput, Modality } from '../../../common/knowledge/entry.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import { isPlaceholder } from '../../workspace/supplied-path.ts';
import { extOf, ingestDenied, modalityOf, stemOf } from '../extractors/file-types.ts';
import { tooLarge } from '../extractors/source-file.ts';
import type { ProviderContext } from '../kernel-api.ts';
import { sha256File } from '../store/blob-files.ts';
import { takeMarkdownTitle } from '../text/frontmatter.ts';
import { readablePath } from './path-check.ts';

/** One thing to stage. */
export interface IngestSource {
  kind: 'file' | 'url' | 'content';
  path?: string;
  url?: string;
  content?: string;
  /** Without it the title is derived. */
  title?: string;
  tags?: string[];
  parentId?: string;
  /** The folder of the item within its source, which is rebuilt as documents. */
  dirPath?: string;
  /** An attachment of the board that is its parent. */
  embedded?: boolean;
  /** Who owns the item, and its id there. By default a direct import, known by its content. */
  connector?: string;
  externalId?: string;
  hash?: string;
  mtime?: number;
  /** For the entry's field; by default the path or the address. */
  source?: string;
}

/** A source that has been checked. */
export interface Inspected {
  /** Absolute; empty for anything but a file. */
  path: string;
  /** SHA-256 of the file's bytes, the address or the text. */
  digest: string;
  modality: Modality;
}

export function inspectSource(
  { kind, path = '', url = '', content = '' }: IngestSource,
  pctx: ProviderContext,
): Inspected {
  if (kind === 'url') return { path: '', digest: sha256Hex(url), modality: 'url' };
  if (kind === 'content') return { path: '', digest: sha256Hex(content), modality: 'text' };

  const { security, config, t } = pctx;
  const file = readablePath(security, path);
  const stats = statSync(file);
  if (!stats.isFile()) throw new Error(t('knowledge.notAFile', { path }));
  if (ingestDenied(file)) throw new Error(t('knowledge.fileTypeDenied', { path: basename(file) }));
  if (isInside(file, join(security?.workspaceRoot ?? '', 'mounts')) && isPlaceholder(file))
    throw new Error(t('knowledge.notFetched', { path: basename(file) }));
  const { maxFileBytes } = config.knowledge.ingest;
  if (stats.size > maxFileBytes) throw tooLarge(t, basename(file), maxFileBytes);
  return { path: file, digest: sha256File(file).sha, modality: modalityOf(file) || 'document' };
}

/** The entry as it stands until its text has been extracted. */
export function stagedFields(source: IngestSource, { path, digest, modality }: Inspected, { t }: ProviderContext) {
  const { kind, url = '', content, tags = [] } = source;
  const fallback = stemOf(path) || url || t('knowledge.untitled');
  const { title, body } =
    kind === 'content'
      ? takeMarkdownTitle(content, { title: source.title, fallback })
      : { title: source.title || fallback, body: t('knowledge.ingestQueued') };
  return {
    title,
    body,
    modality,
    source: source.source || path || url,
    // A source without tags leaves those alone that the user has given its entry.
    ...(tags.length > 0 && { tags }),
    ...(kind === 'file' && { format: extOf(path), sourceBlob: digest }),
    ...(kind === 'url' && { format: 'html' }),
  } satisfies EntryInput;
}
