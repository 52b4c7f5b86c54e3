import type { OpenInfo, SaveResult } from '../suite/contract.ts';
import { openPackage } from '../suite/document/open-package.ts';
import { packageBlob } from '../suite/document/write-package.ts';
import { newMedia } from '../suite/drawing/write/part-context.ts';
import { saveFile } from '../suite/files/save.ts';
import { formats, variant } from '../suite/package/formats.ts';
import {
  acknowledge,
  type LossDocument,
  type LossEntry,
  type LossState,
  recoverLosses,
} from '../suite/package/losses.ts';
import { extensionOf } from '../suite/page/apps.ts';
import { i18n, t } from '../suite/page/i18n.ts';
import { opened, saved } from '../suite/page/recent/autosave.ts';
import { busy } from '../suite/ui/busy.ts';
import { compatibility } from '../suite/ui/compatibility.ts';
import { CSV } from './model/delimited.ts';
import type { Workbook } from './model/workbook.ts';
import { readDelimited } from './read/delimited.ts';
import { calculated, newWorkbook, openWorkbook } from './read/open-workbook.ts';
import { writeDelimited } from './write/delimited.ts';
import { writeWorkbook } from './write/workbook.ts';
import type { Workspace } from './workspace.ts';

const TEXT_TYPES = new Set(['csv', 'tsv', 'prn']);

const losses = new WeakMap<Workbook, LossDocument>();

export function lossesOf(wb: Workbook): LossDocument {
  const known = losses.get(wb) ?? {};
  losses.set(wb, known);
  return known;
}

export function blankWorkbook(): Workbook {
  return newWorkbook({ name: `${t('Book1')}.xlsx`, language: i18n.lang });
}

/** Null when the user gave up, or was told why the file can't be opened. */
async function readFile(file: File): Promise<Workbook | null> {
  const type = extensionOf(file.name);
  const options = { name: file.name, type, language: i18n.lang };
  if (TEXT_TYPES.has(type)) return calculated(readDelimited(new Uint8Array(await file.arrayBuffer()), options));
  const found = await openPackage(file);
  if (!found) return null;
  const kind = variant(found.pkg, '');
  if (formats[kind]?.family !== 'spreadsheetml') throw new Error(t('Unsupported Office file variant: {0}', kind));
  const wb = openWorkbook(found.pkg, { ...options, type: kind });
  wb.password = found.password ?? null;
  return wb;
}

/** Opens a file in place of the present workbook. */
export async function openFile(workspace: Workspace, file: File, info: OpenInfo = {}): Promise<boolean> {
  busy(true, t('Opening {0}...', file.name));
  try {
    // The page shows that it is at work before a large file keeps it from that.
    await new Promise((resolve) => setTimeout(resolve));
    const wb = await readFile(file);
    if (!wb) return false;
    if (info.lossState) recoverLosses(lossesOf(wb), info.lossState as LossState);
    // What was kept of unsaved work belongs to a file that says less, or to none.
    if (info.draft) Object.assign(wb, { dirty: true, name: info.name ?? wb.name, untitled: !info.saved });
    workspace.show(wb);
    await opened(file, wb);
    return true;
  } finally {
    busy(false);
  }
}

/** What a text file can't hold of this workbook. */
function textLosses(wb: Workbook): LossEntry[] {
  const entry = (id: string, what: string): LossEntry => ({ id, what, action: 'drop', notify: true });
  const found: LossEntry[] = [];
  if (wb.sheets.length > 1) found.push(entry('sheets', t('Only the active sheet is saved.')));
  const sheet = wb.activeSheet;
  let [hasFormulas, hasFormats] = [false, sheet.merges.length > 0 || sheet.drawing.length > 0];
  sheet.each(0, 0, Infinity, Infinity, ({ f, s }) => {
    hasFormulas ||= f !== null;
    hasFormats ||= s !== 0;
    return !(hasFormulas && hasFormats);
  });
  if (hasFormulas) found.push(entry('formulas', t('Formulas are saved as their results.')));
  if (hasFormats) found.push(entry('formats', t('Formats, merged cells, pictures and charts are not saved.')));
  return found;
}

/** The workbook in its own file format, locked when it was. */
export async function workbookBlob(wb: Workbook, type = wb.type): Promise<Blob> {
  if (TEXT_TYPES.has(type)) {
    const separator = type === 'csv' ? (wb.delimited?.separator ?? ',') : '\t';
    return writeDelimited(wb.activeSheet, { ...(wb.delimited ?? CSV), separator });
  }
  const format = formats[type];
  if (format?.family !== 'spreadsheetml') throw new Error(t('Unsupported Office file variant: {0}', type));
  return packageBlob(writeWorkbook(wb, format, lossesOf(wb), await newMedia()), format.mime, wb.password);
}

/** Writes the workbook under a name, which becomes its own when it was saved. */
export async function saveWorkbook(wb: Workbook, type: string, fileName: string): Promise<SaveResult> {
  await wb.calculator?.settled();
  const doc = lossesOf(wb);
  const version = wb.history.version;
  const isText = TEXT_TYPES.has(type);
  const blob = await workbookBlob(wb, type);
  const accepted = await compatibility(doc, isText ? [...(doc.losses ?? []), ...textLosses(wb)] : undefined);
  if (!accepted) return 'cancelled';
  acknowledge(doc, accepted);
  const result = await saveFile(fileName, blob);
  if (result !== 'saved') return result;
  Object.assign(wb, { name: fileName, type, untitled: false });
  // What was typed while the file was written is not in it.
  if (wb.history.version === version) wb.dirty = false;
  await saved(fileName, blob, wb);
  return result;
}
