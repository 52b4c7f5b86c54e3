/*
 * Finds where kept XML parts name cells and, when the workbook is written, turns changed
 * references into edits of those spots. The list as read is cached for each workbook and stays the
 * baseline. `wb.kept`, once set, holds the present texts, and the two lists are matched by index.
 * A change to `wb.kept` must therefore keep its order and length.
 */
import { relationshipType } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlEdit } from '../../suite/package/source-text.ts';
import { edited } from '../../suite/source/origins.ts';
import { sheetPrefix } from '../formula/print.ts';
import { cellName, parseRange } from '../model/ranges.ts';
import type { KeptReference, Sheet, Workbook } from '../model/workbook.ts';
import { unescaped } from '../read/shared-strings.ts';
import { escaped } from '../write/text.ts';

/**
 * Charts, pivot tables, comments and the like are kept as the file has them. Only what they say of cells follows these, as
 * single changes of their text.
 */

const read = new WeakMap<Workbook, readonly KeptReference[]>();

/** As they are now. */
export const keptReferences = (wb: Workbook): readonly KeptReference[] => wb.kept ?? asReadFrom(wb);

/**
 * The offsets in this list belong to the text as read. It is cached and never altered here, even
 * after `wb.kept` has moved on.
 */
function asReadFrom(wb: Workbook): readonly KeptReference[] {
  const known = read.get(wb);
  if (known) return known;
  const found = wb.pkg ? referencesIn(wb, wb.pkg) : [];
  read.set(wb, found);
  return found;
}

type Found = Omit<KeptReference, 'part' | 'sheet'>;

/** Each match of a pattern that has its reference as the first group. */
function matches(text: string, pattern: RegExp, kind: KeptReference['kind'], isWhole = false): Found[] {
  return Array.from(text.matchAll(pattern), (match) => {
    const [whole, reference = ''] = match;
    // The last occurrence is taken, since the same letters may stand earlier in the tag. In
    // `<c:f>A1</` the span starts 5 characters in and is 2 long. With `isWhole` it covers the full
    // match, so that an element can be replaced or taken out.
    const start = isWhole ? match.index : match.index + whole.lastIndexOf(reference);
    const end = start + (isWhole ? whole : reference).length;
    const list = unescaped(reference).trim();
    // The text is unescaped and trimmed, but the span still measures the raw text. Lists of ranges
    // are kept one to a line: "A1:B2 C3" becomes "A1:B2\nC3", which changedText() splits again.
    return { kind, start, end, text: kind === 'ranges' ? list.split(/\s+/).join('\n') : list };
  });
}

/**
 * Needs some content, so an empty formula element is passed over.
 */
const FORMULA = /<(?:\w+:)?f(?:\s[^>]*)?>([^<]+)<\//g;
const COMMENT = /<(?:\w+:)?comment\s[^>]*?\bref="([^"]*)"[^]*?<\/(?:\w+:)?comment>/g;
const THREADED = /<(?:\w+:)?threadedComment\s[^>]*?\bref="([^"]*)"[^]*?<\/(?:\w+:)?threadedComment>/g;
/**
 * The lookahead stops a match from running past the end of one shape into the next. The first
 * group is the prefix, not a reference, so the entry gets its text from the Row and Column
 * elements instead.
 */
const SHAPE = /<(\w+):shape\s(?:(?!<\/\1:shape>)[^])*?<\w+:ClientData\s[^>]*ObjectType="Note"[^]*?<\/\1:shape>/g;

/**
 * The keys are the last segment of a relationship's type.
 */
const OF_SHEET: Record<string, (text: string) => Found[]> = {
  comments: (text) => matches(text, COMMENT, 'comment', true),
  threadedComment: (text) => matches(text, THREADED, 'comment', true),
  vmlDrawing: (text) =>
    matches(text, SHAPE, 'shape', true).map((found) => {
      // Row and Column count from 0, and a missing one is taken as 0: Row 2 with Column 1 gives
      // B3.
      const number = (name: string) =>
        Number(new RegExp(`<\\w+:${name}>\\s*(\\d+)`).exec(text.slice(found.start, found.end))?.[1] ?? 0);
      return { ...found, text: cellName(number('Row'), number('Column')) };
    }),
  pivotTable: (text) => matches(text, /<(?:\w+:)?location\s[^>]*?\bref="([^"]*)"/g, 'ranges'),
};

/** In a sheet's own text, what lies behind its cells. */
function inSheet(text: string): Found[] {
  // Without the closing tag this is -1 + 1 = 0, and the whole text is searched.
  const after = text.lastIndexOf('</sheetData>') + 1;
  const tail = text.slice(after);
  const found = [
    ...matches(tail, /<(?:\w+:)?(?:ignoredError|protectedRange)\s[^>]*?\bsqref="([^"]*)"/g, 'ranges'),
    ...Array.from(tail.matchAll(/<(?:\w+:)?sparkline>[^]*?<\/(?:\w+:)?sparkline>/g)).flatMap(({ 0: line, index }) =>
      [...matches(line, FORMULA, 'formula'), ...matches(line, /<(?:\w+:)?sqref>([^<]+)<\//g, 'ranges')].map((one) => ({
        ...one,
        start: one.start + index,
        end: one.end + index,
      })),
    ),
  ];
  // The spans so far count from the start of the tail. A match at 10 in a sparkline at 200 of a
  // tail that begins at 5000 ends up at 5210.
  return found.map((one) => ({ ...one, start: one.start + after, end: one.end + after }));
}

function referencesIn(wb: Workbook, pkg: SourcePackage): KeptReference[] {
  const found: KeptReference[] = [];
  const add = (part: string, list: Found[], sheet?: Sheet) => {
    for (const one of list) found.push({ ...one, part, ...(sheet && { sheet }) });
  };
  for (const sheet of wb.sheets) {
    // A sheet without a part has no text in the package to search.
    if (sheet.part === null) continue;
    add(sheet.part, inSheet(pkg.text(sheet.part) ?? ''), sheet);
    for (const { type, part } of pkg.rels(sheet.part)) {
      const kind = OF_SHEET[relationshipType(type)?.split('/').at(-1) ?? ''];
      if (kind && part) add(part, kind(pkg.text(part) ?? ''), sheet);
    }
  }
  // Charts and pivot caches are found by their names in the package, so their entries carry no
  // sheet.
  for (const part of pkg.names) {
    if (/\/charts\/chart[^/]*\.xml$/i.test(part)) add(part, matches(pkg.text(part) ?? '', FORMULA, 'formula'));
    if (/pivotCacheDefinition[^/]*\.xml$/i.test(part)) add(part, sourcesIn(pkg.text(part) ?? ''));
  }
  return found;
}

const ATTRIBUTE = (name: string) => new RegExp(`\\s${name}="([^"]*)"`);

/** Where a pivot table's data come from, when that is a range of this workbook. */
function sourcesIn(text: string): Found[] {
  return Array.from(text.matchAll(/<(?:\w+:)?worksheetSource\s[^>]*>/g)).flatMap(({ 0: source, index }) => {
    const [ref, sheet] = ['ref', 'sheet'].map((name) => ATTRIBUTE(name).exec(source)?.[1]);
    // Sources without a range and a sheet are left out, as are those with a relationship id, which
    // points outside this workbook.
    if (!ref || !sheet || /\s\w+:id=/.test(source)) return [];
    const range = sheetPrefix({ first: unescaped(sheet) }) + ref;
    // The span is the whole tag, because a move may change both of its attributes.
    return { kind: 'source', start: index, end: index + source.length, text: range };
  });
}

/** What a formula of a kept part says by now. */
export function currentText(wb: Workbook, part: string, text: string): string {
  if (!wb.kept) return text;
  // Looks the text up among those as read, since the caller has the part's old wording, and takes
  // the present entry at the same index. An unknown text comes back as it was.
  const at = asReadFrom(wb).findIndex((entry) => entry.part === part && entry.text === text);
  return wb.kept[at]?.text ?? text;
}

/** Lets comments follow single cells, as part of a step. */
export function moveComments(sheet: Sheet, move: (place: { r: number; c: number }) => { r: number; c: number }): void {
  const { wb } = sheet;
  const comments = sheet.comments.map((comment) => {
    const { r, c } = move(comment);
    return r === comment.r && c === comment.c ? comment : edited(comment, { r, c });
  });
  // Comments that stay put are the same objects as before, so a move that touches none of them
  // records nothing.
  if (comments.every((comment, i) => comment === sheet.comments[i])) return;
  wb.history.set(sheet, 'comments', comments);
  // A note has an entry for its comment and one for its shape, and both go to the new cell.
  // Entries that don't name a readable cell stay as they are.
  const kept = keptReferences(wb).map((entry) => {
    const range = entry.sheet === sheet && /comment|shape/.test(entry.kind) ? parseRange(entry.text) : null;
    if (!range) return entry;
    const { r, c } = move({ r: range.r1, c: range.c1 });
    return { ...entry, text: cellName(r, c) };
  });
  wb.history.set(wb, 'kept', kept);
}

/** The changes of each part's text; null takes an element out. */
export function keptEdits(wb: Workbook): Map<string, XmlEdit[]> {
  const edits = new Map<string, XmlEdit[]>();
  if (!wb.kept) return edits;
  for (const [i, old] of asReadFrom(wb).entries()) {
    const now = wb.kept[i];
    // Parts whose references all read as before get no edit and don't appear in the map.
    if (!now || now.text === old.text) continue;
    const before = wb.pkg?.text(old.part)?.slice(old.start, old.end) ?? '';
    const value = changedText(before, old, now.text);
    const list = edits.get(old.part) ?? [];
    edits.set(old.part, list);
    list.push({ start: old.start, end: old.end, value });
  }
  return edits;
}

function changedText(before: string, old: KeptReference, now: string): string {
  const isGone = now.includes('#REF!');
  switch (old.kind) {
    case 'formula':
      return escaped(now);
    case 'ranges': {
      const left = now.split('\n').filter((range) => !range.includes('#REF!'));
      // A list may not be empty, and cells that are gone do no harm.
      return left.length > 0 ? left.join(' ') : before;
    }
    case 'source': {
      // Splits at the last exclamation mark, so one inside a sheet name stays with the name.
      const [, sheet = '', ref = ''] = /^(.*)!([^!]*)$/.exec(now) ?? [];
      if (isGone || !ref) return before;
      // Takes off the quotes of a formula: 'Q1''s data' becomes Q1's data.
      const name = sheet.replace(/^'|'$/g, '').replaceAll("''", "'");
      // The replacements are functions so that a `$` in a name or range is taken literally.
      return before
        .replace(ATTRIBUTE('ref'), () => ` ref="${ref}"`)
        .replace(ATTRIBUTE('sheet'), () => ` sheet="${escaped(name)}"`);
    }
    case 'comment':
      return isGone ? '' : before.replace(ATTRIBUTE('ref'), () => ` ref="${now}"`);
    case 'shape':
      return isGone ? '' : movedShape(before, old.text, now);
  }
}

/** The note's own cell, and the cells between which it shows. */
function movedShape(shape: string, from: string, to: string): string {
  const [old, now] = [parseRange(from), parseRange(to)];
  if (!old || !now) return shape;
  // An anchor lists column, offset, row, offset for one corner and then for the other. Moving a
  // note from B2 to B5 gives [0, 0, 3, 0], so "1, 15, 0, 2, 3, 15, 4, 4" becomes "1, 15, 3, 2, 3,
  // 15, 7, 4".
  const by = [now.c1 - old.c1, 0, now.r1 - old.r1, 0];
  return shape
    .replace(/(<\w+:Row>)\s*\d+/, `$1${now.r1}`)
    .replace(/(<\w+:Column>)\s*\d+/, `$1${now.c1}`)
    .replace(/(<\w+:Anchor>)([^<]*)/, (_, open: string, numbers: string) => {
      // Places stop at 0, so a note near the edge doesn't get a negative one.
      const places = numbers.split(',').map((number, i) => Math.max(0, Number(number) + (by[i % 4] ?? 0)));
      return open + places.join(', ');
    });
}
