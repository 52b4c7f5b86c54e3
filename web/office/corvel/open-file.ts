import type { OpenInfo, SaveResult } from '../suite/contract.ts';
import { openingError, openPackage } from '../suite/document/open-package.ts';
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
import { readWebPage, webPage } from './kinds/html.ts';
import { readXml2003 } from './kinds/read-xml-2003.ts';
import { readXls } from './kinds/xls/read-xls.ts';
import { xml2003 } from './kinds/xml-2003.ts';
import { CSV } from './model/delimited.ts';
import type { Workbook } from './model/workbook.ts';
import { readDelimited } from './read/delimited.ts';
import { calculated, newWorkbook, openWorkbook } from './read/open-workbook.ts';
import type { ReadOptions } from './read/workbook.ts';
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

/** Old files say little about themselves: what is called "xls" may be XML, a web page or a newer file. Null for the last. */
async function readOtherKind(file: File, options: ReadOptions): Promise<Workbook | null> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const own = { ...options, name: options.name?.replace(/\.xls$/i, '.xlsx') ?? '' };
  if (bytes[0] === 0x50 && bytes[1] === 0x4b) return null;
  if (bytes[0] === 0xd0 && bytes[1] === 0xcf) {
    // A newer file with a password lies in such a container too.
    if (new TextDecoder('utf-16le').decode(bytes).includes('EncryptedPackage')) return null;
    const { wb, losses: lost } = await readXls(bytes, { ...own, type: 'xlsx' });
    lossesOf(wb).losses = lost;
    return calculated(wb);
  }
  const text = new TextDecoder(bytes[0] === 0xff ? 'utf-16le' : 'utf-8').decode(bytes);
  const isMarkup = text.trimStart().startsWith('<');
  const found = isMarkup
    ? (/<\w*:?Workbook\s/.test(text) && readXml2003(text, { ...options, type: 'xmlss' })) ||
      readWebPage(text, { ...own, type: 'xlsx' })
    : readDelimited(bytes, { name: own.name, type: 'tsv' });
  if (!found) throw new Error(t('This file does not contain a spreadsheet.'));
  if (!found.calculator) calculated(found);
  if (!isMarkup) Object.assign(found, { type: 'xlsx', delimited: null });
  return found;
}

/** Null when the user gave up, or was told why the file can't be opened. */
async function readFile(file: File): Promise<Workbook | null> {
  const type = extensionOf(file.name);
  const options = { name: file.name, type, language: i18n.lang };
  if (TEXT_TYPES.has(type)) return calculated(readDelimited(new Uint8Array(await file.arrayBuffer()), options));
  if (type === 'xls' || type === 'xml') {
    const other = await readOtherKind(file, options);
    if (other) return other;
  }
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
  } catch (error) {
    throw openingError(error);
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

/** What these kinds can't hold of this workbook. */
function markupLosses(wb: Workbook, type: 'xmlss' | 'html'): LossEntry[] {
  const entry = (id: string, what: string): LossEntry => ({ id, what, action: 'drop', notify: true });
  const hasObjects = wb.sheets.some(({ drawing }) => drawing.length > 0);
  const hasRules = wb.sheets.some(
    ({ conditional, validations, tables }) => conditional.length + validations.length + tables.length > 0,
  );
  return [
    ...(hasObjects ? [entry('objects', t('Pictures, shapes and charts are not saved.'))] : []),
    ...(hasRules && type === 'xmlss' ? [entry('rules', t('Tables, rules and validation are not saved.'))] : []),
  ];
}

/** The workbook in its own file format, locked when it was. */
export async function workbookBlob(wb: Workbook, type = wb.type): Promise<Blob> {
  if (TEXT_TYPES.has(type)) {
    const separator = type === 'csv' ? (wb.delimited?.separator ?? ',') : '\t';
    return writeDelimited(wb.activeSheet, { ...(wb.delimited ?? CSV), separator });
  }
  if (type === 'xmlss') return new Blob([xml2003(wb)], { type: 'application/xml' });
  if (type === 'html') return new Blob([webPage(wb)], { type: 'text/html' });
  const format = formats[type];
  if (format?.family !== 'spreadsheetml') throw new Error(t('Unsupported Office file variant: {0}', type));
  return packageBlob(writeWorkbook(wb, format, lossesOf(wb), await newMedia()), format.mime, wb.password);
}

/** Writes the workbook under a name, which becomes its own when it was saved. */
export async function saveWorkbook(wb: Workbook, type: string, fileName: string): Promise<SaveResult> {
  await wb.calculator?.settled();
  const doc = lossesOf(wb);
  const version = wb.history.version;
  const losses = TEXT_TYPES.has(type)
    ? textLosses(wb)
    : type === 'xmlss' || type === 'html'
      ? markupLosses(wb, type)
      : null;
  const blob = await workbookBlob(wb, type);
  const accepted = await compatibility(doc, losses ? [...(doc.losses ?? []), ...losses] : undefined);
  if (!accepted) return 'cancelled';
  acknowledge(doc, accepted);
  const result = await saveFile(fileName, blob);
  // A web page is a picture of the workbook, and no place to go on.
  if (result !== 'saved' || type === 'html') return result;
  Object.assign(wb, { name: fileName, type, untitled: false });
  // What was typed while the file was written is not in it.
  if (wb.history.version === version) wb.dirty = false;
  await saved(fileName, blob, wb);
  return result;
}
