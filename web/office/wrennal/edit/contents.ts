/*
 * Builds tables of contents as fields in the main text, writes them anew, and puts fresh results
 * into fields. Inserting and updating take the same path: the line styles are ensured, headings
 * are collected and given bookmarks, and each becomes a paragraph of links, the first opening the
 * field and the last closing it. Each step returns a changed document that the next one must go on
 * from, or the new bookmarks and styles would be lost. Fields lie flat among the runs as begin,
 * code, separator, result and end, so the readers here keep a stack of open ones to cope with
 * nesting.
 */
import { edited } from '../../suite/source/origins.ts';
import { type Block, type Item, newKey, type Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { labelsOf } from '../model/labels.ts';
import { changeParagraph, paragraphsIn, type Point, replaceBlocks } from '../model/places.ts';
import { textOf } from '../model/text.ts';
import type { Edited } from './deletion.ts';
import { filled } from './runs.ts';
import { ensureStyles, findStyle } from './styles.ts';
import { insertBlocks } from './text-changes.ts';

const CODE = ' TOC \\o "1-3" \\h \\z \\u ';
const LINE_STYLES = ['TOC1', 'TOC2', 'TOC3'];
const PLAIN = {};

interface Entry {
  text: string;
  level: number;
  anchor: string;
  page: string;
}

/** Headings and the bookmarks by which a table of contents leads to them; missing ones are made. */
function headings(
  doc: Doc,
  levels: number,
  pageOf: (key: number) => number | undefined,
): { doc: Doc; entries: Entry[] } {
  let now = doc;
  const cascade = cascadeOf(doc);
  const labels = labelsOf(doc, doc.main.blocks);
  const all = Array.from(paragraphsIn(doc.main.blocks));
  const marks = all.flatMap((p) => p.runs.flatMap((item) => (item.t === 'bms' ? [item] : [])));
  // New bookmarks count on from the highest number in use, so they do not clash with those found
  // here; ids that are not numbers count as 0. With 7 as the highest, the next gets id 8 and the
  // name `_Toc100000008`.
  let id = Math.max(0, ...marks.map((mark) => Number(mark.id) || 0));
  const entries = all.flatMap((p): Entry[] => {
    // Outline levels count from 0, and a paragraph without one gets 9, which keeps it out. With
    // `levels` at 3, outlines 0 to 2 pass and become levels 1 to 3.
    const { outline = 9 } = cascade.paragraph(p);
    const text = textOf(p.runs.filter(({ del }) => !del)).trim();
    if (outline >= levels || text === '') return [];
    const known = p.runs.find((item) => item.t === 'bms' && item.name?.startsWith('_Toc'));
    const anchor = known?.t === 'bms' && known.name ? known.name : `_Toc${100_000_000 + ++id}`;
    if (!known) {
      const mark = { id: String(id), rPr: PLAIN };
      // The loop goes on over the paragraphs of the old document while changes gather in `now`.
      // That works because paragraphs are found by key and each is changed at most once.
      now = changeParagraph(now, p.key, (old) => ({
        ...old,
        runs: [{ t: 'bms', name: anchor, ...mark }, ...old.runs, { t: 'bme', ...mark }],
      }));
    }
    const label = labels.get(p.key)?.text;
    return [
      { text: label ? `${label}\t${text}` : text, level: outline + 1, anchor, page: String(pageOf(p.key) ?? '') },
    ];
  });
  return { doc: now, entries };
}

/** One line of a table of contents: a link with the heading and the number of its page. */
function line(doc: Doc, { text, level, anchor, page }: Entry, width: number): Paragraph {
  const link = { anchor };
  const style = findStyle(doc, `toc ${level}`)?.id;
  // If the line's style already has a right tab stop, that one places the page number; otherwise
  // the paragraph gets its own, with dots, at the column's end.
  const hasStop = cascadeOf(doc)
    .style(style)
    .pPr.tabs?.some(({ type }) => type === 'right');
  const runs: Item[] = [
    ...text
      .split('\t')
      .flatMap((part, i): Item[] => [
        ...(i > 0 ? [{ t: 'tab', rPr: PLAIN, link } as const] : []),
        { t: 'text', text: part, rPr: PLAIN, link },
      ]),
    { t: 'tab', rPr: PLAIN, link },
    { t: 'fb', rPr: PLAIN, link },
    { t: 'instr', text: ` PAGEREF ${anchor} \\h `, rPr: PLAIN, link },
    { t: 'fs', rPr: PLAIN, link },
    { t: 'text', text: page, rPr: PLAIN, link },
    { t: 'fe', rPr: PLAIN, link },
  ];
  const tabs = hasStop ? undefined : [{ at: width, type: 'right', leader: 'dot' }];
  return { t: 'p', key: newKey(), pPr: { ...(style && { style }), ...(tabs && { tabs }) }, runs };
}

function linesOf(doc: Doc, entries: readonly Entry[], width: number, code: string): Paragraph[] {
  const lines = entries.map((entry) => line(doc, entry, width));
  // Without headings an empty paragraph still carries the field, so that a later update can find
  // the table and fill it.
  if (lines.length === 0) lines.push({ t: 'p', key: newKey(), pPr: {}, runs: [] });
  const begin: Item[] = [
    { t: 'fb', rPr: PLAIN },
    { t: 'instr', text: code, rPr: PLAIN },
    { t: 'fs', rPr: PLAIN },
  ];
  // A single line gets both the beginning and the end of the field.
  return lines.map((p, i) => ({
    ...p,
    runs: [...(i === 0 ? begin : []), ...p.runs, ...(i === lines.length - 1 ? [{ t: 'fe', rPr: PLAIN } as const] : [])],
  }));
}

export interface ContentsOptions {
  /** The page that a paragraph is on. */
  pageOf: (key: number) => number | undefined;
  /** The column's width, at whose end the numbers stand. */
  width: number;
}

export function insertContents(doc: Doc, at: Point, { pageOf, width }: ContentsOptions): Edited {
  const styled = ensureStyles(doc, LINE_STYLES);
  const found = headings(styled, 3, pageOf);
  const lines = linesOf(found.doc, found.entries, width, CODE);
  // The empty paragraph behind the table lies outside the field, so an update does not replace
  // what is written there.
  return insertBlocks(found.doc, at, [...lines, { t: 'p', key: newKey(), pPr: {}, runs: [] }]);
}

/** The document with other results for the fields of one paragraph after another, where `resultOf` has one. */
export function updateFields(doc: Doc, resultOf: (code: string) => string | undefined): Doc {
  return Array.from(paragraphsIn(doc.main.blocks, { boxes: true })).reduce((now, p) => {
    if (!p.runs.some(({ t }) => t === 'instr')) return now;
    return changeParagraph(now, p.key, (old) => {
      const runs = withResults(old.runs, resultOf);
      // `withResults` hands back the same array when nothing changed, and this comparison relies
      // on it to leave the paragraph untouched.
      return runs === old.runs ? old : { ...old, runs };
    });
  }, doc);
}

function withResults(runs: readonly Item[], resultOf: (code: string) => string | undefined): readonly Item[] {
  // `from` is where the result begins, or -1 until a separator is met; a field that ends without
  // one is passed over. For begin, code, separator, "3", end, the result runs from index 3 up to
  // 4.
  const open: { code: string; from: number }[] = [];
  for (const [i, item] of runs.entries()) {
    const last = open.at(-1);
    if (item.t === 'fb') open.push({ code: '', from: -1 });
    else if (item.t === 'instr' && last) last.code += item.text;
    else if (item.t === 'fs' && last) last.from = i + 1;
    else if (item.t === 'fe' && last) {
      open.pop();
      const text = last.from < 0 ? undefined : resultOf(last.code.trim());
      const result = runs.slice(last.from, i);
      if (text === undefined || textOf(result) === text) continue;
      const next = filled(result, text);
      // A control in the result has kept it as it was.
      if (textOf(next) !== text) continue;
      // The new result may have another number of runs, so positions no longer hold and the scan
      // starts over. The field just filled then matches its text and is skipped.
      return withResults([...runs.slice(0, last.from), ...next, ...runs.slice(i)], resultOf);
    }
  }
  return runs;
}

/** Where each table of contents begins and ends among the blocks of the main text. */
function tablesIn(blocks: readonly Block[]): { from: number; to: number; code: string }[] {
  const found: { from: number; to: number; code: string }[] = [];
  // The stack outlasts a paragraph, since a table's field spans many. The page number fields
  // within its lines are closed on their own and do not end the table.
  const open: { at: number; code: string }[] = [];
  for (const [i, block] of blocks.entries()) {
    if (block.t !== 'p') continue;
    for (const item of block.runs) {
      const last = open.at(-1);
      if (item.t === 'fb') open.push({ at: i, code: '' });
      else if (item.t === 'instr' && last) last.code += item.text;
      else if (item.t === 'fe') {
        const field = open.pop();
        if (field && /^\s*TOC\b/.test(field.code)) found.push({ from: field.at, to: i, code: field.code });
      }
    }
  }
  return found;
}

/** Writes all tables of contents anew. Null when there is none. */
export function updateContents(doc: Doc, options: ContentsOptions): Doc | null {
  const tables = tablesIn(doc.main.blocks);
  if (tables.length === 0) return null;
  // The last table is written first: with tables at blocks 2 to 5 and 10 to 12, a new length for
  // the second does not move the first.
  return tables.toReversed().reduce(
    (now, { from, to, code }) => {
      // The highest level comes from the field's own code: `\o "1-2"` gives 2, and a code without
      // such a range gives 3.
      const levels = Number(/\\o\s+"\d-(\d)"/.exec(code)?.[1] ?? 3);
      const found = headings(now, levels, options.pageOf);
      const lines = linesOf(found.doc, found.entries, options.width, code);
      const [first, last] = [found.doc.main.blocks[from], found.doc.main.blocks[to]];
      // What stands before and behind the field in its paragraphs stays.
      const head =
        first?.t === 'p'
          ? first.runs.slice(
              0,
              first.runs.findIndex(({ t }) => t === 'fb'),
            )
          : [];
      const tail = last?.t === 'p' ? last.runs.slice(last.runs.findLastIndex(({ t }) => t === 'fe') + 1) : [];
      const whole = lines.map((p, i) => ({
        ...p,
        runs: [...(i === 0 ? head : []), ...p.runs, ...(i === lines.length - 1 ? tail : [])],
      }));
      // Section settings sit on the last paragraph that is replaced, so they are carried over to
      // the new last line; otherwise the section's end would vanish with the old one.
      const section = last?.t === 'p' ? last.pPr.section : undefined;
      const end = whole.at(-1);
      if (section && end) whole[whole.length - 1] = { ...end, pPr: edited(end.pPr, { section }) };
      return replaceBlocks(found.doc, { path: ['main', 'blocks'], i: from }, to - from + 1, whole);
    },
    ensureStyles(doc, LINE_STYLES),
  );
}
