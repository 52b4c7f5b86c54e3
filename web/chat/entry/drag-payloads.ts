// The two things that are dragged between the desktop, the dock, windows and composers: apps and workspace entries.

import { asRecord, asText, asTexts, parseJson } from '../../../src/common/json.ts';
import { fileNameOf } from '../../../src/common/ref-markers.ts';

export const OSTREL_APP_MIME = 'application/x-ostrel-app';
export const OSTREL_ENTRY_MIME = 'application/x-ostrel-entry';
/** Several entries at once. */
export const OSTREL_ENTRIES_MIME = 'application/x-ostrel-entries';

export interface AppDragPayload {
  key: string;
  title: string;
  description: string;
  dir: string;
  version: string;
  kind: 'user' | 'builtin';
  logoUrl: string;
  /** An emoji. */
  icon: string;
  svgIcon: string;
  svgTint: string;
}

/** A drag may come from any page, so only its key can be relied on. */
export type DraggedApp = Partial<AppDragPayload> & { key: string };

export interface DraggedEntry {
  path: string;
  dir?: boolean;
  /** The name under which the page has mounted the directory. */
  mount?: string;
}

type Readable = Pick<DataTransfer, 'getData'> | null | undefined;

export function parseAppDragData(transfer: Readable): DraggedApp | null {
  const payload = asRecord(parseJson(transfer?.getData(OSTREL_APP_MIME) ?? ''));
  const key = asText(payload.key);
  return key ? { ...payload, key } : null;
}

export function parseEntryDragData(transfer: Readable): DraggedEntry | null {
  const { path, dir, mount } = asRecord(parseJson(transfer?.getData(OSTREL_ENTRY_MIME) ?? ''));
  if (!asText(path)) return null;
  return { path: asText(path), dir: dir === true, ...(asText(mount) && { mount: asText(mount) }) };
}

/** The workspace entries that are being dragged, however many. */
export function parseEntriesDragData(transfer: Readable): DraggedEntry[] {
  const { paths, dirs } = asRecord(parseJson(transfer?.getData(OSTREL_ENTRIES_MIME) ?? ''));
  const several = asTexts(paths).map((path) => ({ path, dir: asRecord(dirs)[path] === true }));
  const one = several.length > 0 ? null : parseEntryDragData(transfer);
  return one ? [one] : several;
}

/** False when there was nothing to write, or nothing to write it to. */
export function setEntryDrag(transfer: DataTransfer | null | undefined, file: DraggedEntry | null | undefined) {
  const path = file?.path?.trim();
  if (!path || !transfer) return false;
  const dir = file?.dir === true;
  const mount = file?.mount || (dir ? fileNameOf(path) : '');
  transfer.effectAllowed = 'copy';
  transfer.setData(OSTREL_ENTRY_MIME, JSON.stringify({ path, dir, mount }));
  transfer.setData('text/plain', path);
  return true;
}
