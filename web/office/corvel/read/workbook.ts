/*
 * Builds a Workbook from a package by reading the parts that its main part is related to. Styles
 * come first because the constructor takes them; theme, palette, overlays and shared strings
 * follow, so they are ready before any sheet is read. Each sheet is then created, added to the
 * workbook and filled in file order. The active sheet and the defined names come after that, as
 * both refer to sheets by position.
 */
import { parse } from '../../suite/drawing/read/parse.ts';
import { readTheme } from '../../suite/drawing/read/theme.ts';
import { builtInFormats } from '../../../../src/common/number-formats/built-in.ts';
import { relationshipType } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import { type DefinedName, Sheet, Workbook } from '../model/workbook.ts';
import { remember } from './as-read.ts';
import { childOf, childrenOf, flagOf, numberOf } from './fonts.ts';
import { readSheet, textReader } from './sheet.ts';
import { sharedTexts, unescaped } from './shared-strings.ts';
import { readStyles } from './styles.ts';

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

export interface ReadOptions {
  name?: string;
  type?: string;
  /** Of the page, which decides what some numbered formats mean. */
  language?: string;
}

/** A workbook from its package. */
export function readWorkbook(pkg: SourcePackage, options: ReadOptions = {}): Workbook {
  const { name = 'Book1.xlsx', type = 'xlsx', language = 'en' } = options;
  const main = pkg.main ?? '';
  const root = pkg.xml(main);
  if (root?.localName !== 'workbook') throw new Error('This file does not contain a spreadsheet.');
  const relationships = pkg.rels(main);
  // Gives null when the workbook has no such part, and the readers of styles and shared strings
  // are handed that null.
  const textOf = (kind: string) => {
    const part = relationships.find((entry) => relationshipType(entry.type)?.endsWith(`/${kind}`))?.part;
    return part === undefined ? null : pkg.text(part);
  };

  const { styles, overlays, palette } = readStyles(textOf('styles'), builtInFormats(language));
  const wb = new Workbook({ name, type, styles, pkg }) as Mutable<Workbook>;
  const theme = textOf('theme');
  wb.theme = theme === null ? null : readTheme(parse(theme));
  wb.palette = palette;
  wb.overlays = overlays;
  wb.date1904 = flagOf(childOf(root, 'workbookPr'), 'date1904');
  wb.isLocked = flagOf(childOf(root, 'workbookProtection'), 'lockStructure');
  wb.untitled = false;
  const strings = sharedTexts(textOf('sharedStrings'));
  wb.strings = strings;

  // One reader is made for all sheets, since it adds up how much text is read again across them.
  const context = { textOf: textReader(pkg), strings, overlays };
  for (const entry of childrenOf(childOf(root, 'sheets'), 'sheet')) {
    // The prefix is required because the wanted id belongs to the relationships namespace, as in
    // r:id.
    const id = entry.attributes.find(({ prefix, localName }) => prefix && localName === 'id')?.value;
    const link = relationships.find((relationship) => relationship.id === id);
    const kind = kindOf(relationshipType(link?.type ?? ''));
    // A sheet whose link leads nowhere is still added, with a null part. It stays empty but holds
    // its place, so the positions used below still fit.
    const sheet = new Sheet(wb, unescaped(entry.getAttribute('name') ?? ''), { kind, part: link?.part ?? null });
    (sheet as Mutable<Sheet>).state = (entry.getAttribute('state') ?? 'visible') as Sheet['state'];
    readFrom(sheet, entry);
    wb.sheets.push(sheet);
    readSheet(sheet, context);
  }
  if (wb.sheets.length === 0) throw new Error('This file does not contain a spreadsheet.');
  const view = childOf(childOf(root, 'bookViews'), 'workbookView');
  const active = numberOf(view, 'activeTab') ?? 0;
  // If the stored tab is hidden or out of range, the first visible sheet is taken: with activeTab
  // 2 on a hidden sheet and sheet 0 visible, the result is 0.
  wb.active = wb.sheets[active]?.state === 'visible' ? active : wb.sheets.findIndex(({ state }) => state === 'visible');
  wb.names = namesOf(root, wb);
  remember(wb);
  return wb;
}

function kindOf(type: string | null): Sheet['kind'] {
  if (type?.endsWith('/worksheet')) return 'worksheet';
  return type?.endsWith('/chartsheet') ? 'chart' : 'other';
}

function namesOf(root: XmlElement, wb: Workbook): DefinedName[] {
  return childrenOf(childOf(root, 'definedNames'), 'definedName').map((element) => {
    // A missing localSheetId becomes -1 and finds no sheet, so the name gets no sheet and applies
    // to the whole workbook.
    const sheet = wb.sheets[numberOf(element, 'localSheetId') ?? -1];
    const comment = element.getAttribute('comment');
    const name: DefinedName = {
      name: unescaped(element.getAttribute('name') ?? ''),
      text: unescaped(element.textContent),
      ...(sheet && { sheet }),
      ...(flagOf(element, 'hidden') && { hidden: true }),
      ...(comment && { comment }),
    };
    return readFrom(name, element);
  });
}
