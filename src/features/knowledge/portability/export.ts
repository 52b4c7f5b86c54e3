/*
 * Turns a base into a package: a tree of readable files and a manifest that describes them.
 * `layOut` walks the store and plans all paths in memory, with attachments as references to their
 * blobs. `exportKb` adds the manifest and passes the list to `writeArchive` or `writeFolder`.
 * Names come from one allocator shared by the whole walk, so files and folders in the same
 * directory must both be requested through it.
 */
import { copyFileSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, posix } from 'node:path';
import { serializeCanvas, serializeDrawing } from '../../../common/board/body/board-files.ts';
import { unpackBody } from '../../../common/board/body/body.ts';
import type { JsonObject } from '../../../common/json.ts';
import type { KbMeta } from '../../../common/knowledge/base.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { nowIso } from '../../../common/time.ts';
import { isSafeZipPath } from '../../../platform/foundation/zip/read-zip.ts';
import { writeZip } from '../../../platform/foundation/zip/write-zip.ts';
import { childrenOf } from '../providers/children.ts';
import type { KbStore } from '../providers/complete-store.ts';
import { entryFileText } from '../store/entry-file.ts';
import { nameAllocator } from '../text/name-allocator.ts';
import {
  assetsFolderOf,
  EXPORT_MAX_BYTES,
  EXPORT_MAX_FILES,
  LAYOUT,
  MANIFEST,
  PACKAGE_FORMAT,
  PACKAGE_VERSION,
} from './package-format.ts';

/** Attachments stay in their blobs until they are written. */
type PackageFile = { path: string; text: string } | { path: string; blob: string };

/**
 * Drops whatever is falsy, such as false, null or an empty string, to keep the manifest short. An
 * empty array is truthy and would stay.
 */
const withoutEmpty = (fields: JsonObject) => Object.fromEntries(Object.entries(fields).filter(([, value]) => value));

/** Walks the tree, parents first, and names a file for everything in it. */
function layOut(store: KbStore) {
  const files: PackageFile[] = [];
  const entries: JsonObject[] = [];
  const allocateName = nameAllocator();
  // Paths use forward slashes on every platform. Joining with `.` leaves no trace: `.` and `a.md`
  // give `a.md`.
  const allocate = (dir: string, name: string, ext?: string) => posix.join(dir, allocateName(dir, name, ext));
  // Ordinary children come before embedded ones, and so claim their names first.
  const childIds = (id: string) =>
    [false, true].flatMap((embedded) => childrenOf(store, id, { embedded })).map((child) => child.id);

  function addDocument(entry: Entry, file: string): void {
    const { id, parentId: parent, embedded, icon, color, format, sourceBlob, extractor } = entry;
    const assets = store.listAssets(id);
    // For no assets, `assets[0]` is undefined and the member is dropped; mapping the empty list
    // would leave an empty array in the manifest.
    const optional = {
      embedded,
      icon,
      color,
      format,
      sourceBlob,
      extractor,
      assets: assets[0] && assets.map(({ name }) => name),
    };
    entries.push({ id, file, parent, ...withoutEmpty(optional) });
    files.push({ path: file, text: entryFileText(entry, entry.body) });
    const folder = assetsFolderOf(file);
    if (assets.length > 0) allocate(posix.dirname(folder), posix.basename(folder));
    for (const { name, path } of assets) files.push({ path: `${folder}/${name}`, blob: path });
  }

  /** For other programs; an import reads the board from its entry's file. */
  function addBoardFiles({ body }: Entry, dir: string): void {
    const board = unpackBody(body);
    // A body that does not unpack to a board gets no extra files; its entry file is already
    // listed.
    if (!board) return;
    files.push({ path: allocate(dir, 'board', '.canvas'), text: serializeCanvas(board.canvas) });
    if (board.drawing.elements.length === 0) return;
    files.push({ path: allocate(dir, 'drawing', '.excalidraw'), text: serializeDrawing(board.drawing) });
  }

  function visit(id: string, parentDir: string): void {
    const entry = store.getEntry(id);
    if (!entry) return;
    const { modality, title, parentId: parent, embedded, icon, color } = entry;
    const name = posix.basename(entry.path) || 'untitled';
    const children = childIds(id);
    // An entry with no children becomes one file, say `Plan.md`. With children it becomes the
    // folder `Plan`, holding its own text as `index.md` beside them. A canvas gets a folder even
    // without children, to hold its board files.
    if (children.length === 0 && modality !== 'folder' && modality !== 'canvas') {
      return addDocument(entry, allocate(parentDir, name, '.md'));
    }
    const dir = allocate(parentDir, name);
    // A folder has no file of its own, so the manifest alone carries its title, and an empty one
    // exists nowhere else in the package.
    if (modality === 'folder')
      entries.push({ id, modality, title, parent, ...withoutEmpty({ embedded, icon, color }) });
    else addDocument(entry, allocate(dir, 'index', '.md'));
    if (modality === 'canvas') addBoardFiles(entry, dir);
    // The entry itself is listed by now, so in the manifest a parent precedes its children.
    for (const child of children) visit(child, dir);
  }

  // Reserves the manifest's name at the top before any entry can take it. `exportKb` adds the file
  // itself later.
  allocate('.', MANIFEST);
  for (const id of childIds('')) visit(id, '.');
  return { files, entries };
}

/** Fails, before anything is written, for an archive that could not be imported again. */
function writeArchive(target: string, files: PackageFile[]): void {
  let total = 0;
  for (const [index, file] of files.entries()) {
    // Counts bytes, not characters: `é` has length 1 but takes 2 bytes in UTF-8. Blobs are
    // measured without being read.
    total += 'blob' in file ? statSync(file.blob).size : Buffer.byteLength(file.text);
    if (!isSafeZipPath(file.path)) throw new Error(`zip: unsafe path ${file.path}`);
    // The index starts at 0, so exactly `EXPORT_MAX_FILES` files pass and one more fails. The
    // manifest is in the list and counts.
    if (index >= EXPORT_MAX_FILES) throw new Error(`zip: too many entries (${files.length}), from ${file.path}`);
    if (total > EXPORT_MAX_BYTES) throw new Error(`zip: uncompressed size exceeds limit, from ${file.path}`);
  }
  // All contents are in memory at once here, which is why the size is checked beforehand.
  const archive = writeZip(
    files.map((file) => ({ path: file.path, data: 'blob' in file ? readFileSync(file.blob) : file.text })),
  );
  mkdirSync(dirname(target), { recursive: true });
  writeFileSync(target, archive);
}

/**
 * Files of the same name are overwritten, and others already in the folder are left there. The
 * limits of an archive are not applied.
 */
function writeFolder(out: string, files: PackageFile[]): void {
  for (const file of files) {
    const target = join(out, file.path);
    mkdirSync(dirname(target), { recursive: true });
    if ('blob' in file) copyFileSync(file.blob, target);
    else writeFileSync(target, file.text);
  }
}

/** Writes a base as a folder or a ZIP file. Revisions, the trash and everything derived stay behind. */
export function exportKb({
  store,
  meta,
  out,
  zip = false,
}: {
  store: KbStore;
  meta: KbMeta;
  out: string;
  zip?: boolean;
}) {
  const { files, entries } = layOut(store);
  const { id, title, description, tags, visibility, previewStyle, officialIssuer, source } = meta;
  // `files` does not count the manifest. The usage count of each tag is left out, as it follows
  // from the entries.
  const contents = {
    format: PACKAGE_FORMAT,
    version: PACKAGE_VERSION,
    exportedAt: nowIso(),
    kb: { id, title, description, tags, visibility, previewStyle, officialIssuer, source },
    files: files.length,
    layout: LAYOUT,
    tags: store.listTags().map(({ count, ...tag }) => tag),
    entries,
  };
  const manifest = { path: MANIFEST, text: JSON.stringify(contents, null, 2) };

  // With `zip`, `out/base` becomes `out/base.zip`, while a path that already ends so is kept.
  // Callers should use the returned path, not the one they gave.
  const path = zip && !out.endsWith('.zip') ? `${out}.zip` : out;
  if (zip) writeArchive(path, [manifest, ...files]);
  // Last, so that a folder which has a manifest is whole.
  else writeFolder(path, [...files, manifest]);
  return { path, files: files.length, zip };
}
