import { isWebUrl } from '../../../src/common/urls.ts';
import type { Glyph } from '../../../web/widgets/icons/app-glyphs.ts';
import { previewKind, type PreviewKind } from '../../../web/widgets/preview/preview-kinds.ts';
import type { AnyEntry } from '../entries/any-entry.ts';
import { runtimeAsset } from '../entries/files.ts';
import { fileGlyph } from '../entries/glyphs.ts';
import { isBoard, isFolder, isNativeNote } from '../entries/kinds.ts';
import { fmtSize } from '../entries/names.ts';
import { baseName } from '../entries/origin.ts';

/** A file in place of the document's text. */
export interface ShownFile {
  path: string;
  name: string;
  /** Text to find in a PDF, and the page to open first. */
  search?: string;
  page?: number;
}

/** A file that belongs to an entry, or the page that it was taken from. */
export interface FileItem extends Glyph {
  key: string;
  name: string;
  /** Empty for a page. */
  path: string;
  url: string;
  meta: string;
}

const OFFICE_KINDS: readonly PreviewKind[] = ['docx', 'xlsx', 'pptx'];
const UNSHOWN_KINDS: readonly PreviewKind[] = ['text', 'legacyDoc', 'legacyPpt', 'legacyXls', 'officeText'];
/** Types whose text can be found by a search. */
const INDEXABLE = /\.(?:pdf|docx|xlsx|xlsm|pptx|pptm)$/i;

export const isOfficeFile = ({ name }: Pick<ShownFile, 'name'>) => OFFICE_KINDS.includes(previewKind(name));
const isPreviewed = (name: string) => !UNSHOWN_KINDS.includes(previewKind(name));

export function fileItems(entry: AnyEntry, kb: string): FileItem[] {
  const { id = '', assets = [], source = '' } = entry;
  const items = assets.map((asset): FileItem => {
    const { name, size } = typeof asset === 'string' ? { name: asset, size: undefined } : asset;
    const meta = size === undefined ? '' : fmtSize(size);
    return { key: `a:${name}`, name, path: runtimeAsset(kb, id, name), url: '', meta, ...fileGlyph(name) };
  });
  if (!isWebUrl(source)) return items;
  const glyph = fileGlyph('', { link: true });
  return [{ key: 'source', name: source, path: '', url: source, meta: '', ...glyph }, ...items];
}

/** The file that the entry was made from, when it can be shown. A note is shown as what it is. */
export function originalFile(entry: AnyEntry, kb: string): ShownFile | null {
  if (isNativeNote(entry) || isFolder(entry) || isBoard(entry)) return null;
  const files = fileItems(entry, kb).filter(({ path, name }) => path && isPreviewed(name));
  const source = entry.source ?? '';
  const own = files.find(({ name }) => name === baseName(source)) ?? files.find(isOfficeFile) ?? files[0];
  if (own) return { path: own.path, name: own.name };
  const isStored = (entry.assets ?? []).length > 0;
  return !isStored && source && !isWebUrl(source) && isPreviewed(source)
    ? { path: source, name: baseName(source) }
    : null;
}

const MEDIA_KINDS: readonly PreviewKind[] = ['image', 'video', 'audio'];

/** The picture or the recording that an entry's text was taken from. */
export function ownMedia(entry: AnyEntry, kb: string): (ShownFile & { kind: PreviewKind }) | null {
  const file = originalFile(entry, kb);
  const kind = previewKind(file?.name ?? '');
  return file && MEDIA_KINDS.includes(kind) ? { ...file, kind } : null;
}

const fileNames = ({ assets = [], attachments = [] }: AnyEntry) => [
  ...assets.map((asset) => (typeof asset === 'string' ? asset : asset.name)),
  ...attachments,
];

export const hasIndexableFile = (entry: AnyEntry) =>
  [...fileNames(entry), entry.source ?? ''].some((name) => INDEXABLE.test(name));

export const hasPdf = (entry: AnyEntry) => fileNames(entry).some((name) => /\.pdf$/i.test(name));
