// Writes the entries of an import source into a store. To be called in one transaction.
import { posix } from 'node:path';
import { asList, asRecord, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import { decodeUnlabelled } from '../../../common/text-encoding.ts';
import { normalizeEntry } from '../../../common/knowledge/entry.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { INDEX_RE, stemOf } from '../extractors/file-types.ts';
import type { SqliteStore } from '../store/sqlite-store.ts';
import { type Frontmatter, parseFrontmatter, takeMarkdownTitle } from '../text/frontmatter.ts';
import type { ImportSource } from './import-source.ts';
import { assetsFolderOf } from './package-format.ts';

function readFile({ files }: ImportSource, path: string): Buffer {
  const read = files.get(path);
  if (!read) throw new Error(`missing file in export: ${path}`);
  return read();
}

/** A line that is neither a field of front matter nor belongs to one. */
const PROSE = /^[^\s#"'[\]{}-][^:：\r\n]*$/m;

/** The decoder drops a byte order mark, which would hide the front matter. What has no field or has prose is text. */
function readNote(source: ImportSource, file: string): Pick<Frontmatter, 'meta' | 'body'> {
  const text = decodeUnlabelled(readFile(source, file));
  const note = parseFrontmatter(text);
  const isText = Object.keys(note.meta).length === 0 || PROSE.test(text.slice(0, text.length - note.body.length));
  return isText ? { meta: {}, body: text } : note;
}

/** Without `title`, a leading heading gives it. What `record` holds is never taken from the front matter. */
function buildEntry(file: string, { meta, body }: ReturnType<typeof readNote>, title = '', record: JsonObject = {}) {
  const { id, icon, color, embedded, format, sourceBlob, extractor } = record;
  const taken = takeMarkdownTitle(body, {
    title,
    fallback: asText(meta.title) || asText(record.title) || stemOf(file),
  });
  // A file ends in a line break that its entry may have lacked. The hash tells, unless the file was edited since.
  const exact = title && [body, body.slice(0, -1)].find((text) => sha256Hex(text) === meta.contentHash);
  const fields = { ...meta, id: id || meta.id, icon, color, embedded, format, sourceBlob, extractor };
  const { path, attachments, parentId, ...entry } = normalizeEntry({
    ...fields,
    title: taken.title,
    body: exact || taken.body,
  });
  return entry;
}

export function writePackage(store: SqliteStore, source: ImportSource): void {
  function putFolder({ id, title, icon, color, embedded }: JsonObject, parentId: string) {
    const folder = { id, title: asText(title) || 'folder', modality: 'folder', body: '', icon, color, embedded };
    return store.putEntry(folder, { parentId }).entry;
  }

  function putDocument(record: JsonObject, parentId: string) {
    const file = asText(record.file);
    const note = readNote(source, file);
    const fields = buildEntry(file, note, asText(note.meta.title), record);
    const { entry } = store.putEntry(fields, { parentId, keepTimestamps: true });
    for (const name of asTexts(record.assets))
      store.putAsset(entry.id, name, readFile(source, `${assetsFolderOf(file)}/${name}`));
    return entry;
  }

  const written = asList(source.manifest.entries)
    .map(asRecord)
    .map((record) => {
      const { id, parentId, embedded } = (record.modality === 'folder' ? putFolder : putDocument)(
        record,
        asText(record.parent),
      );
      return { id, parentId, embedded };
    });
  for (const { name, icon = '', color = '', description = '', aliases = [] } of asList(source.manifest.tags).map(
    asRecord,
  )) {
    if (name) store.upsertTag({ name: asText(name), icon, color, description, aliases });
  }
  const inTree = written.filter(({ embedded }) => !embedded);
  for (const [parentId, siblings] of Map.groupBy(inTree, (entry) => entry.parentId)) {
    store.setOrder(
      parentId,
      siblings.map(({ id }) => id),
    );
  }
}

/** Each folder becomes a document, whose text is that of its first index file. */
export function writeBareTree(store: SqliteStore, source: ImportSource): void {
  const documents = new Map([['.', '']]);
  const indexed = new Set(['.']);

  function documentOf(dir: string): string {
    const known = documents.get(dir);
    if (known !== undefined) return known;
    const { id } = store.putEntry(
      { title: posix.basename(dir), body: '' },
      { parentId: documentOf(posix.dirname(dir)) },
    ).entry;
    documents.set(dir, id);
    return id;
  }

  for (const file of source.files.keys()) {
    const dir = posix.dirname(file);
    const note = readNote(source, file);
    const parentId = documentOf(dir);
    if (INDEX_RE.test(posix.basename(file)) && !indexed.has(dir)) {
      indexed.add(dir);
      store.putEntry({ ...buildEntry(file, note, posix.basename(dir)), id: parentId }, { keepTimestamps: true });
    } else {
      const entry = buildEntry(file, note);
      // A copied file brings the id of its original, and must not overwrite it.
      store.putEntry(
        { ...entry, id: store.hasEntry(entry.id.trim()) ? '' : entry.id },
        { parentId, keepTimestamps: true },
      );
    }
  }
}
