// Whether an entry's text still is that of its file. The entry's `sourceBlob` is the only memory of what was extracted.
import { isOneOf } from '../../../common/json.ts';
import type { Entry, EntryMeta } from '../../../common/knowledge/entry.ts';
import { isOcrEligibleBody, QUEUED_BODY_TEXTS } from '../../../common/knowledge/queued-text.ts';
import type { AssetFile } from '../../../common/knowledge/records.ts';
import { isWebUrl } from '../../../common/urls.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { extOf, stemOf } from '../extractors/file-types.ts';
import type { ExtractJob, ExtractSpec, KbRuntime } from '../kernel-api.ts';
import { assetNamed, statOf } from '../kernel/asset-folder.ts';
import { sha256File } from '../store/blob-files.ts';
import { isIndexable } from './indexing.ts';

/** The formats whose empty text is always worth another try. */
const SHEET_RETRY_EXTS = ['xlsx', 'xlsm', 'pptx', 'pptm'];
const OFFICE_EXTS = ['docx', ...SHEET_RETRY_EXTS];

const EMPTY_BODY_HASH = sha256Hex('');
const QUEUED_HASHES = QUEUED_BODY_TEXTS.map((text) => sha256Hex(text));

function isSheet({ format = '', attachments }: EntryMeta): boolean {
  return [format, ...attachments.map(extOf)].some((ext) => SHEET_RETRY_EXTS.includes(ext));
}

/** A sheet that our own reader found empty is empty. */
function isBlankSheetMeta(meta: EntryMeta & { bodyEmpty?: boolean }): boolean {
  return isSheet(meta) && meta.extractor !== 'ooxml' && (meta.bodyEmpty ?? meta.contentHash === EMPTY_BODY_HASH);
}

/** The attachment that the entry's text comes from. */
function pickPrimaryAsset({ format, sourceBlob }: EntryMeta, assets: AssetFile[]): AssetFile | undefined {
  return (
    assets.find(({ name }) => extOf(name) === format) ??
    assets.find(({ blob }) => blob === sourceBlob) ??
    assets.find(({ name }) => OFFICE_EXTS.includes(extOf(name)))
  );
}

/** An Office file that is saved to an entry gives it its text, unless it is only attached to a note or a board. */
export function takesTextFrom({ modality, format, body }: Entry, name: string): boolean {
  const isWritten = isOneOf(['text', 'gongwen', 'canvas'], modality) && !isOcrEligibleBody(body);
  return OFFICE_EXTS.includes(extOf(name)) && (extOf(name) === format || !isWritten);
}

const looksExtracted = (meta: EntryMeta, asset: AssetFile, size: number) =>
  asset.blob === meta.sourceBlob && size === asset.size;
const isNewBlankFile = (meta: EntryMeta, size: number) => !meta.sourceBlob && size === 0;

function maybeStale(meta: EntryMeta, asset: AssetFile): boolean {
  const size = statOf(asset.path)?.size;
  return size !== undefined && !isNewBlankFile(meta, size) && !looksExtracted(meta, asset, size);
}

export const isQueuedMeta = ({ contentHash }: EntryMeta) => QUEUED_HASHES.includes(contentHash);

/** The cheap test of a scan: it reads no body and hashes no file. */
export function mayNeedExtraction({ store }: KbRuntime, meta: EntryMeta & { bodyEmpty?: boolean }): boolean {
  const queued = isQueuedMeta(meta);
  if (!isIndexable(meta) || !(queued || meta.sourceBlob || OFFICE_EXTS.includes(meta.format ?? ''))) return false;
  if (queued && meta.attachments.length === 0) return isWebUrl(meta.source);
  const asset = pickPrimaryAsset(meta, store.listAssets(meta.id));
  return !!asset && (queued || isBlankSheetMeta(meta) || maybeStale(meta, asset));
}

export interface ExtractOptions {
  /** An attachment other than the primary one. */
  name?: string;
  /** For repairs: extracts a file although it has not changed. */
  force?: boolean;
  ocr?: boolean;
}

function hashOf(path: string): string | undefined {
  try {
    return sha256File(path).sha;
  } catch {
    // A file that cannot be read cannot be extracted either.
    return undefined;
  }
}

type Source = Omit<ExtractSpec, 'tags' | 'source' | 'title' | 'placeholder'>;

function sourceToExtract(
  entry: Entry,
  asset: AssetFile | undefined,
  { force, ocr }: ExtractOptions,
): Source | undefined {
  const text = entry.body.trim();
  const queued = QUEUED_BODY_TEXTS.includes(text);
  if (!asset) return queued && isWebUrl(entry.source) ? { kind: 'url', url: entry.source, path: '' } : undefined;

  const { path, name } = asset;
  const file = statOf(path);
  if (!file?.isFile() || (!queued && isNewBlankFile(entry, file.size))) return undefined;
  const sourceSha = looksExtracted(entry, asset, file.size) ? entry.sourceBlob : hashOf(path);
  const wanted = force || queued || isBlankSheetMeta({ ...entry, bodyEmpty: !text }) || sourceSha !== entry.sourceBlob;
  if (!sourceSha || !wanted) return undefined;
  // What has taken the placeholder's place by then was written by the user, or read by another process.
  const replaceBody = !queued && !ocr && extOf(name) !== 'pdf';
  return { kind: 'file', path, name, replaceBody, ...(ocr && { ocr }), sourceSha };
}

/** Whether the title only stands in for the one that the text will give, as an import has left it. */
function isProvisional({ title, source, body }: Entry, asset?: AssetFile): boolean {
  return QUEUED_BODY_TEXTS.includes(body.trim()) && title === (asset ? stemOf(asset.name) : source);
}

/** Null when there is nothing to do. */
export function prepareExtract(
  { meta, store }: KbRuntime,
  id: string,
  options: ExtractOptions = {},
): ExtractJob | null {
  const entry = meta.visibility === 'readonly' ? null : store.getEntry(id);
  if (!isIndexable(entry) || (options.ocr && !isOcrEligibleBody(entry.body))) return null;
  const assets = store.listAssets(id);
  const asset = options.name ? assetNamed(assets, options.name) : pickPrimaryAsset(entry, assets);
  const from = sourceToExtract(entry, asset, options);
  if (!from) return null;
  const { title, tags, source, body: placeholder } = entry;
  const given = isProvisional(entry, asset) ? '' : title;
  return { kb: meta.id, id, title, extract: { ...from, tags, source, title: given, placeholder } };
}
