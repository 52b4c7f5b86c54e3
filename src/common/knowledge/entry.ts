import { asList, asRecord, asText, isOneOf } from '../json.ts';
import { entryPreviewStyle, type OfficialDoc, parseOfficialDoc, type PreviewStyle } from './official-doc.ts';

export const MODALITIES = [
  'text',
  'code',
  'image',
  'audio',
  'video',
  'document',
  'url',
  'canvas',
  'gongwen',
  'folder',
] as const;
export type Modality = (typeof MODALITIES)[number];

export const VISIBILITIES = ['normal', 'readonly', 'private'] as const;
export type Visibility = (typeof VISIBILITIES)[number];

/** The ids that the store makes (26 characters), and those it once made (10). */
export const ENTRY_ID_RE = /^k_(?:[0-9a-z]{10}|[0-9a-z]{26})$/;

/** The form of a base's id, and of any entry id that a store accepts. */
export function isValidId(id: unknown): boolean {
  return /^[\w-]{1,64}$/.test(asText(id));
}

export interface EntryLink {
  /** An entry id, `<kb>/<id>` for an entry of another base, or a title. */
  to: string;
  rel: string;
  note?: string;
}

/** An entry without its body. */
export interface EntryMeta {
  id: string;
  /** Empty at the root. */
  parentId: string;
  /** The slugs of the titles from the root down. For display: two entries may share one. */
  path: string;
  title: string;
  tags: string[];
  modality: Modality;
  /** A file path, a URL or a connector's location. */
  source: string;
  summary: string;
  /** SHA-256 of the body. */
  contentHash: string;
  links: EntryLink[];
  attachments: string[];
  createdAt: string;
  updatedAt: string;
  pinned: boolean;
  icon: string;
  color: string;
  /** Belongs to the board that is its parent, and stays out of the tree. */
  embedded: boolean;
  previewStyle?: PreviewStyle;
  /** The extension of the entry's own file form. */
  format?: string;
  /** SHA-256 of the file that the entry was made from. */
  sourceBlob?: string;
  extractor?: string;
  official: OfficialDoc;
}

export interface Entry extends EntryMeta {
  body: string;
}

/** What may be written: any of an entry's fields in any form, as `normalizeEntry` reads them. */
export type EntryInput = { [Field in keyof Entry]?: unknown };

const textIfSet = (value: unknown) => (value ? asText(value) : '');

function normalizeLinks(raw: unknown): EntryLink[] {
  return asList(raw).flatMap((item) => {
    const link = typeof item === 'string' ? { to: item } : asRecord(item);
    const to = textIfSet(link.to);
    const note = textIfSet(link.note);
    return to ? [{ to, rel: textIfSet(link.rel) || 'related', ...(note && { note }) }] : [];
  });
}

/** Builds an entry from any record: fills defaults, converts types and drops unknown fields. Never fails. */
export function normalizeEntry(raw?: unknown): Entry {
  const input = asRecord(raw);
  const tags = asList(input.tags).map((tag) => asText(tag).trim());
  const previewStyle = entryPreviewStyle(input.previewStyle);
  const format = textIfSet(input.format);
  const sourceBlob = textIfSet(input.sourceBlob);
  const extractor = textIfSet(input.extractor);
  return {
    id: asText(input.id),
    parentId: asText(input.parentId),
    path: asText(input.path),
    title: asText(input.title),
    tags: [...new Set(tags.filter(Boolean))],
    modality: isOneOf(MODALITIES, input.modality) ? input.modality : 'text',
    source: textIfSet(input.source),
    summary: textIfSet(input.summary),
    contentHash: textIfSet(input.contentHash),
    links: normalizeLinks(input.links),
    attachments: asList(input.attachments).map(asText),
    body: asText(input.body),
    createdAt: textIfSet(input.createdAt),
    updatedAt: textIfSet(input.updatedAt),
    pinned: input.pinned === true,
    icon: textIfSet(input.icon),
    color: textIfSet(input.color),
    embedded: input.embedded === true,
    ...(previewStyle && { previewStyle }),
    ...(format && { format }),
    ...(sourceBlob && { sourceBlob }),
    ...(extractor && { extractor }),
    official: parseOfficialDoc(input),
  };
}

export function publicMeta({ body, ...meta }: Entry): EntryMeta {
  return meta;
}
