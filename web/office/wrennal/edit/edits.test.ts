/*
 * Runs the editing functions on whole documents and checks what comes out, partly with seeded
 * random steps and partly with small documents whose exact outcome is written down. An edit has to
 * hand back a new document and leave the one it was given unchanged, because many tests apply
 * several edits to the same starting document and compare with it later. Places are paragraph keys
 * with offsets, so a test looks a key up once and can still use it after an edit. Tracked changes
 * come from a revision passed in, or from a document with trackChanges on and a faked reviewer
 * name.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { runPython } from '../../../../test/support/libreoffice.ts';
import { bareText, letterFile } from '../../../../test/support/office-files.ts';
import { open } from '../../suite/package/source-package.ts';
import { write } from '../../suite/package/zip.ts';
import type { Block, Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc } from '../model/document.ts';
import { paragraphOf, paragraphsIn, type Point, replaceBlocks, type Selection } from '../model/places.ts';
import type { RunProps } from '../model/props.ts';
import { plen, textOf } from '../model/text.ts';
import { readDocument } from '../read/document.ts';
import { saveDocument } from '../write/save.ts';
import { insertContents, updateFields } from './contents.ts';
import { deleteBetween, deleteSelection, type Edited, markRowsDeleted } from './deletion.ts';
import { copied, pasteAt } from './fragments.ts';
import { addList, indent, kindOf, numbersOf, restartList, toggleList } from './lists.ts';
import { insertNote } from './notes.ts';
import { nextRevision, revisionAt, settleAll, settleSelection } from './review.ts';
import { reviewer, revisionNow } from './reviewer.ts';
import { breakSection, ensureArea } from './sections.ts';
import { cellsOf, isCaret, ordered, spansOf, storyOf, tableAround } from './spans.ts';
import {
  cutSelection,
  deleteColumns,
  deleteRows,
  insertColumns,
  insertRows,
  mergeCells,
  newTable,
  splitCell,
  tableFromText,
  withoutTable,
} from './tables.ts';
import {
  addParagraph,
  caretAt,
  formatParagraphs,
  formatSpans,
  insertBlocks,
  replaceText,
  rewordText,
  splitParagraph,
  wholeOf,
} from './text-changes.ts';

const formatText = (doc: Doc, selection: Selection, changes: Partial<RunProps>): Doc =>
  formatSpans(doc, spansOf(doc, selection), () => changes);

/**
 * Tracks a change whatever the document's own settings say. Tests that need to tell two changes or
 * two authors apart spread it with another id or author.
 */
const REVISION = { id: '1', author: 'Ann', date: '2024-05-01T10:00:00Z' };

/** The same numbers in every run. */
function dice(seed: number): (below: number) => number {
  // The state stays between 0 and 2^31 - 1, so the quotient is below 1 and a roll gives 0 to below
  // - 1. The product can pass 2^53 and be rounded, but number arithmetic rounds the same way
  // everywhere, so a seed still repeats its sequence.
  let state = seed;
  return (below) => {
    state = (state * 1_103_515_245 + 12_345) % 2_147_483_648;
    return Math.floor((state / 2_147_483_648) * below);
  };
}

type Roll = ReturnType<typeof dice>;
/**
 * Returns a document with a caret, a bare document, or null where the step doesn't apply. Callers
 * tell the first two apart by looking for `at`.
 */
type Step = (doc: Doc, selection: Selection, roll: Roll) => Edited | Doc | null;

/**
 * Makes a step of a change to one table. The row is the one the caret is in, while the column is
 * rolled from the grid. Null from the change means that nothing is left of the table, so the whole
 * block is taken out; null from the step means that there was no table around the caret.
 */
const changeTable =
  (
    change: (table: ReturnType<typeof newTable>, row: number, column: number, roll: Roll) => typeof table | null,
  ): Step =>
  (doc, { f }, roll) => {
    const around = tableAround(doc, f.key);
    if (!around) return null;
    const table = change(around.table, around.row, roll(around.table.grid.length), roll);
    return table ? replaceBlocks(doc, around.place, 1, [table]) : withoutTable(doc, around.place);
  };

/**
 * A step is chosen by its index and many roll again themselves, so adding, removing or moving one
 * changes what every seed does. Notes are tried in the main text outside tables, contents outside
 * tables; elsewhere those steps give null.
 */
const STEPS: readonly Step[] = [
  (doc, selection, roll) => replaceText(doc, selection, ['a', 'word ', '你好', 'one\ntwo', 'tab\there'][roll(5)] ?? ''),
  (doc, selection) => replaceText(doc, selection, 'tracked', { revision: REVISION }),
  (doc, selection, roll) => rewordText(doc, selection, 'one\ntwo', roll(2) ? { revision: REVISION } : {}),
  (doc, selection) => deleteSelection(doc, selection),
  (doc, selection) => deleteSelection(doc, selection, REVISION),
  (doc, { f }) => splitParagraph(doc, f),
  (doc, { f }) => splitParagraph(doc, f, { revision: REVISION }),
  (doc, selection) => formatText(doc, selection, { b: true, sz: 14 }),
  (doc, selection) => formatParagraphs(doc, selection, () => ({ align: 'center', style: 'Heading1' })),
  (doc, selection, roll) => toggleList(doc, selection, roll(2) ? 'bullet' : 'number'),
  (doc, selection, roll) => indent(doc, selection, roll(3) ? 1 : -1),
  (doc, { f }) => restartList(doc, paragraphOf(doc, f.key) as Paragraph),
  (doc, { f }) => insertBlocks(doc, f, [newTable(2, 3, { width: 400 })]),
  (doc, selection) => pasteAt({ doc, at: ordered(doc, selection)[0] }, doc, copied(doc, selection)),
  (doc, { f }) => (storyOf(doc, f.key) === 'main' && !tableAround(doc, f.key) ? insertNote(doc, f, 'footnote') : null),
  (doc, { f }) => breakSection(doc, f, 'nextPage'),
  (doc) => ensureArea(doc, 0, 'header', 'default').doc,
  (doc, { f }) => (tableAround(doc, f.key) ? null : insertContents(doc, f, { pageOf: () => 1, width: 400 })),
  (doc, selection, roll) => settleSelection(doc, selection, roll(2) ? 'accept' : 'reject'),
  changeTable((table, row) => insertRows(table, row, 1, row)),
  changeTable((table, _, column) => insertColumns(table, column, 1, column)),
  changeTable((table, row) => deleteRows(table, row, row)),
  changeTable((table, _, column) => deleteColumns(table, column, column)),
  changeTable((table, row, column, roll) => splitCell(table, { row, cell: column }, 1 + roll(3), 1 + roll(2))),
  changeTable((table, row, column) =>
    mergeCells(table, { r1: row, r2: Math.min(row + 1, table.rows.length - 1), c1: 0, c2: column }),
  ),
];

/**
 * Picks a caret half of the time, else a selection that ends up to three paragraphs further on,
 * held at the last one. Both offsets are rolled on their own, so within one paragraph the focus
 * can also stand before the anchor.
 */
function somewhere(doc: Doc, roll: Roll): Selection {
  const all = Array.from(paragraphsIn(doc.main.blocks));
  // One more than the length, so that the end is a possible place too: a paragraph of length 3
  // gives offsets 0 to 3.
  const point = (p: Paragraph | undefined): Point => ({ key: p?.key ?? 0, o: roll(plen(p as Paragraph) + 1) });
  const at = roll(all.length);
  const a = point(all[at]);
  return roll(2) ? caretAt(a) : { a, f: point(all[Math.min(all.length - 1, at + roll(4))]) };
}

/** What every program takes for granted. */
function check(blocks: readonly Block[], place: string): void {
  expect(blocks.at(-1)?.t, `${place} ends with a paragraph`).not.toBe('tbl');
  // An empty list of blocks passes the check above, as it has no last block, and is caught here.
  expect(
    blocks.some(({ t }) => t === 'p'),
    `${place} has a paragraph`,
  ).toBe(true);
  for (const block of blocks) {
    if (block.t !== 'tbl') continue;
    // Columns that a row leaves out before and after its cells count as well. In a grid of two, a
    // row with `before` 1 and a single cell without a span is 1 + 1 = 2 wide.
    const widths = new Set(
      block.rows.map(({ trPr, cells }) =>
        cells.reduce((sum, { tcPr }) => sum + (tcPr.span ?? 1), (trPr.before ?? 0) + (trPr.after ?? 0)),
      ),
    );
    // Comparing sets asks for two things at once: that the rows agree with each other and that
    // they agree with the grid. A table without rows fails too, since its set is empty.
    expect(widths, 'rows are equally wide').toEqual(new Set([block.grid.length]));
    // A cell is held to the same rules as the main text, which also covers tables within tables.
    for (const { cells } of block.rows) for (const cell of cells) check(cell.blocks, 'a cell');
  }
}

/**
 * Paragraphs in cells are listed in document order with the others. A cell that continues a merged
 * one gives an entry of its own, often ''.
 */
const textsOf = (doc: Doc): string[] => Array.from(paragraphsIn(doc.main.blocks), ({ runs }) => textOf(runs));

/**
 * What it prints isn't compared with anything. It makes python-docx load the file and walk through
 * its paragraphs, tables and columns.
 */
const PYTHON = `
import sys
from docx import Document
document = Document(sys.argv[1])
print(len(document.paragraphs), len(document.tables), [len(t.columns) for t in document.tables] != None)
`;

test.each([1, 2, 3, 4, 5, 6])('random edits keep documents that others can read (%i)', async (seed) => {
  const roll = dice(seed * 7919);
  const letter = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  // The letter ends with a table.
  let { doc } = addParagraph(letter, { path: ['main', 'blocks'], i: letter.main.blocks.length });
  // Each step works on what the steps before it left, so damage that shows up late may have been
  // done earlier; that is why the blocks are checked after each step and not once at the end.
  for (let i = 0; i < 60; i++) {
    const selection = somewhere(doc, roll);
    const step = STEPS[roll(STEPS.length)] as Step;
    const made = step(doc, selection, roll);
    const next = made && 'at' in made ? made.doc : made;
    // The caret that an edit hands back must be usable in the new document: its paragraph exists,
    // and its offset may equal the length but not pass it.
    if (made && 'at' in made) {
      const p = paragraphOf(made.doc, made.at.key);
      expect(p, `the caret has a place after ${String(step)}`).toBeDefined();
      expect(made.at.o).toBeLessThanOrEqual(plen(p as Paragraph));
    }
    // A step that didn't apply leaves the document as it was for the next one.
    doc = next ?? doc;
    try {
      check(doc.main.blocks, 'the text');
    } catch (error) {
      // The message names the step by its source text, as the steps have no names, and `cause`
      // keeps the assertion that failed.
      throw new Error(`After step ${i}, ${String(step)}: ${String(error)}`, { cause: error });
    }
  }
  const { files } = await saveDocument(doc, 'docx');
  const file = join(tempDir(), 'edited.docx');
  writeFileSync(file, new Uint8Array(await (await write(files)).arrayBuffer()));
  const saved = await open(new Uint8Array(readFileSync(file)));
  // The package must be in order before its content is compared; the texts then show that saving
  // and reading lose nothing of them.
  expect(saved.problems()).toEqual([]);
  const again = readDocument(saved);
  expect(textsOf(again)).toEqual(textsOf(doc));
  await runPython(PYTHON, [file]);
  // Accepting everything must leave no mark on a run, neither of deletion nor of insertion.
  const plain = settleAll(doc, 'accept');
  expect(Array.from(paragraphsIn(plain.main.blocks)).some((p) => p.runs.some(({ del, ins }) => del ?? ins))).toBe(
    false,
  );
});

test('what is deleted takes whole fields along and leaves bookmarks to be filled again', async () => {
  const doc = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  const [first] = paragraphsIn(doc.main.blocks);
  const rPr = {};
  const p: Paragraph = {
    t: 'p',
    key: (first?.key ?? 0) + 1_000_000,
    pPr: {},
    runs: [
      { t: 'text', text: 'ab', rPr },
      { t: 'bms', id: '9', name: 'here', rPr },
      { t: 'text', text: 'cd', rPr },
      { t: 'bme', id: '9', rPr },
      { t: 'fb', rPr },
      { t: 'instr', text: ' PAGE ', rPr },
      { t: 'fs', rPr },
      { t: 'text', text: '12', rPr },
      { t: 'fe', rPr },
      { t: 'text', text: 'ef', rPr },
    ],
  };
  // A count of 0 puts the paragraph in front of the first block and replaces nothing.
  const own = replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, 0, [p]);
  const kinds = (from: number, to: number) =>
    paragraphOf(deleteBetween(own, { key: p.key, o: from }, { key: p.key, o: to }).doc, p.key)
      ?.runs.map(({ t }) => t)
      .join(' ');
  // Bookmark and field marks take up no offsets: 'ab' is 0 to 2, 'cd' 2 to 4, the result '12' 4 to
  // 6 and 'ef' 6 to 8. From 4 to 6 the whole result goes, and the field with it.
  expect(kinds(4, 6)).toBe('text bms text bme text');
  // Here '1' is left of the result, so all parts of the field must stay.
  expect(kinds(5, 6)).toBe('text bms text bme fb instr fs text fe text');
  // The bookmark has lost its text 'cd' but keeps both ends, so that it can be filled again.
  expect(kinds(2, 4)).toBe('text bms bme fb instr fs text fe text');
  expect(kinds(0, 8)).toBe('');
  // A caret selects no cells. Were it not taken for a caret, the expression would be false instead
  // of undefined and fail as well.
  expect(isCaret(caretAt({ key: p.key, o: 0 })) && cellsOf(own, caretAt({ key: p.key, o: 0 }))).toBeUndefined();
});

/**
 * These helpers build WordprocessingML as strings. Text is put in without escaping, so it must not
 * contain & or <.
 */
const word = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`;
const line = (...content: string[]) => `<w:p>${content.join('')}</w:p>`;
/**
 * The result is markup, not text, so it can hold a control as well as runs. The marks before it
 * share one run in the file but are read as three: fb, instr and fs.
 */
const field = (result: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>PAGE</w:instrText><w:fldChar w:fldCharType="separate"/></w:r>${result}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
/**
 * Serves both within a paragraph, around runs, and between paragraphs, around whole ones.
 */
const control = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
const cell = (text: string, props = '') => `<w:tc><w:tcPr>${props}</w:tcPr>${line(word(text))}</w:tc>`;
/**
 * The grid has two columns whatever the rows hold, so the cells of a row, with any columns it
 * skips, must add up to two. A row is given as its inner markup and may therefore begin with a
 * w:trPr.
 */
const tableOf = (...rows: string[]) =>
  `<w:tbl><w:tblPr/><w:tblGrid><w:gridCol w:w="900"/><w:gridCol w:w="900"/></w:tblGrid>${rows.map((row) => `<w:tr>${row}</w:tr>`).join('')}</w:tbl>`;
const bookmark = `<w:bookmarkStart w:id="1" w:name="x"/>${word('two')}<w:bookmarkEnd w:id="1"/>`;
const float = '<w:r><w:pict><v:shape id="a" style="position:absolute;width:9pt;height:9pt"/></w:pict></w:r>';

const allOf = (doc: Doc): Paragraph[] => Array.from(paragraphsIn(doc.main.blocks));
/**
 * Shows the order of run kinds in each paragraph, which makes half a field, bookmark or control
 * visible where the text alone would not.
 */
const kindsIn = (doc: Doc): string[] => allOf(doc).map(({ runs }) => runs.map(({ t }) => t).join(' '));
/** The n-th paragraph, and a character in it. */
type Spot = readonly [n: number, o: number];
/**
 * Paragraphs are counted from 0 in document order, cells included. The first spot becomes the
 * anchor and the second the focus, without sorting them.
 */
const stretch = (doc: Doc, from: Spot, to: Spot): Selection => {
  const point = ([n, o]: Spot): Point => ({ key: allOf(doc)[n]?.key ?? 0, o });
  return { a: point(from), f: point(to) };
};

test('paragraphs that join keep what stands at their border, and no half of a field is left or copied', () => {
  const doc = readDocument(
    bareText(line(word('one')) + line(float, bookmark) + line(field(word('12')), word('b')) + line(word('end'))),
  );
  const without = (from: Spot, to: Spot) => kindsIn(deleteSelection(doc, stretch(doc, from, to)).doc);
  const [one, two, three, end] = ['text', 'drawing bms text bme', 'fb instr fs text fe text', 'text'];
  // Nothing but the border between the two paragraphs is selected. The drawing and the bookmark at
  // the start of the second must survive the join.
  expect(without([0, 3], [1, 0])).toEqual([`${one} ${two}`, three, end]);
  expect(without([2, 0], [3, 0])).toEqual([one, two, end]);
  // From offset 1 on, '2' and 'b' go and '1' stays, so the field remains complete in front of
  // 'end'.
  expect(without([2, 1], [3, 0])).toEqual([one, two, 'fb instr fs text fe text']);
  // Copies just '1' out of the result '12'. Pasted behind 'end' it must come without field marks,
  // and so the last paragraph is plain text.
  const half = copied(doc, stretch(doc, [2, 0], [2, 1]));
  expect(kindsIn(pasteAt({ doc, at: { key: allOf(doc)[3]?.key ?? 0, o: 3 } }, doc, half).doc).at(-1)).toBe('text');
  // Else what follows it would belong to the control in the saved file.
  const own = readDocument(bareText(line(control(word('in')), word('out')) + line(word('end'))));
  // The caret stands after the 'e' of 'end', so that what is pasted has text on both sides.
  const { a: at } = stretch(own, [1, 1], [1, 1]);
  const pasted = (from: number, to: number) =>
    kindsIn(pasteAt({ doc: own, at }, own, copied(own, stretch(own, [0, from], [0, to]))).doc)[1];
  // The control holds 'in' and 'out' follows it. Copying 'i' or 'no' takes part of the control and
  // brings no marks along; 'ino' has all of it and keeps sdts and sdte.
  expect([pasted(0, 1), pasted(1, 3), pasted(0, 3)]).toEqual(['text', 'text text', 'text sdts text sdte text']);
});

test('half of a bookmark stays when its paragraph goes, and so does all that is in an empty one that text is put in', () => {
  // Splitting around the word leaves the start and end tags, which can then be put into different
  // paragraphs.
  const [begin = '', end = ''] = bookmark.split(word('two'));
  const doc = readDocument(
    bareText(line(word('one')) + line(word('two'), begin) + line(word('six'), end, word('ten')) + line(float, begin)),
  );
  const text = copied(doc, stretch(doc, [0, 0], [1, 3]));
  // The second paragraph disappears, but its bookmark start has its end in the third, so it has to
  // move into the joined paragraph.
  expect(kindsIn(deleteSelection(doc, stretch(doc, [0, 1], [2, 1])).doc)[0]).toBe('text bms text bme text');
  const { doc: pasted } = pasteAt({ doc, at: { key: allOf(doc)[3]?.key ?? 0, o: 0 } }, doc, text);
  // The drawing and the bookmark start of the paragraph stay in front of the first pasted line.
  // The start that stood behind the copied 'two' isn't brought along.
  expect(kindsIn(pasted).slice(3)).toEqual(['drawing bms text', 'text']);
});

test('rows are cut out whole and pasted as rows, above the merged cells that the caret is in', () => {
  const rows = tableOf(
    cell('a') + cell('b'),
    cell('c', '<w:vMerge w:val="restart"/>') + cell('d'),
    cell('', '<w:vMerge/>') + cell('e'),
  );
  const doc = readDocument(bareText(rows + line(word('end'))));
  // Paragraph 5 is 'e', in the row where the cell of 'c' continues. A row put directly above it
  // would tear the merged cells apart, so the pasted one has to go above 'c'.
  const at: Point = { key: allOf(doc)[5]?.key ?? 0, o: 0 };
  const pasted = (last: number) => pasteAt({ doc, at }, doc, copied(doc, stretch(doc, [0, 0], [last, 1]))).doc;
  const rowsIn = ({ main }: Doc) => (main.blocks[0]?.t === 'tbl' ? main.blocks[0].rows.length : 0);
  expect(textsOf(pasted(1))).toEqual(['a', 'b', 'a', 'b', 'c', 'd', '', 'e', 'end']);
  // Copying the first row adds one to the table, 3 + 1 = 4. With all three rows copied, the table
  // at the start keeps its own 3.
  expect([rowsIn(pasted(1)), rowsIn(pasted(5))]).toEqual([4, 3]);
  const cut = (last: number) => textsOf(cutSelection(doc, stretch(doc, [0, 0], [last, 1])).doc);
  // A single selected row is removed. When every row is selected, the cells are emptied and the
  // table stays.
  expect([cut(1), cut(5)]).toEqual([
    ['c', 'd', '', 'e', 'end'],
    ['', '', '', '', '', '', 'end'],
  ]);
});

test('rows that begin later are cut and pasted whole, others keep their widths, and the caret is where text shows', () => {
  // The row leaves out the first grid column, so its single cell stands in the second.
  const late = (text: string) => `<w:trPr><w:gridBefore w:val="1"/></w:trPr>${cell(text)}`;
  const rows = tableOf(
    late('a'),
    late('b'),
    cell('c', '<w:vMerge w:val="restart"/>') + cell('d'),
    cell('', '<w:vMerge/>') + cell('e'),
    cell('f') + cell('g'),
  );
  const doc = readDocument(bareText(rows + line(word('end'))));
  const chosen = stretch(doc, [0, 0], [1, 1]);
  const cut = cutSelection(doc, chosen);
  expect(textsOf(cut.doc)).toEqual(['c', 'd', '', 'e', 'f', 'g', 'end']);
  // Paragraph 6 of the uncut document is 'f'. Its key still holds after the cut, so the two rows
  // land above that row.
  const pasted = pasteAt({ doc: cut.doc, at: stretch(doc, [6, 0], [6, 0]).a }, doc, copied(doc, chosen)).doc;
  expect(textsOf(pasted)).toEqual(['c', 'd', '', 'e', 'a', 'b', 'f', 'g', 'end']);
  check(pasted.main.blocks, 'the text');
  const [before, after] = [cut.doc, pasted].map(({ main }) => (main.blocks[0]?.t === 'tbl' ? main.blocks[0].rows : []));
  // Each row left by the cut must be found again unchanged, widths included, although rows of
  // another shape were put between them.
  expect(after).toEqual(expect.arrayContaining([...(before ?? [])]));
  const caret = (n: number) => stretch(doc, [n, 0], [n, 0]).a;
  // When the last row goes, the row above begins with a cell that continues a merged one. The
  // caret must go to 'c', where the text of the merged cells shows, and not into that covered
  // cell.
  expect(cutSelection(doc, stretch(doc, [6, 0], [7, 1])).at).toEqual(caret(2));
  expect(cutSelection(doc, stretch(doc, [6, 0], [7, 1]), REVISION).at).toEqual(caret(2));
  // Tracked rows stay in the document, yet the caret must leave them for the first row that isn't
  // marked.
  expect(cutSelection(doc, chosen, REVISION).at).toEqual(caret(2));
});

test('text that joins on stays in its control, and a control goes with all that was in it', () => {
  const doc = readDocument(bareText(control(line(word('in'))) + control(line(word('side'))) + line(word('out'))));
  const shape = (ends: Selection) =>
    deleteSelection(doc, ends).doc.main.blocks.map((block) => (block.t === 'p' ? textOf(block.runs) : block.t));
  // From the end of 'side' to the start of 'out' no character is selected, only a border. What
  // comes up joins the paragraph inside the control, so 'sideout' stands before its sdte.
  expect(shape(stretch(doc, [1, 4], [2, 0]))).toEqual(['sdts', 'in', 'sdte', 'sdts', 'sideout', 'sdte']);
  // 'side' moves into the first control and leaves the second with nothing in it, so both marks of
  // the second must go.
  expect(shape(stretch(doc, [0, 2], [1, 0]))).toEqual(['sdts', 'inside', 'sdte', 'out']);
});

test.each([1, 2, 3])('whatever a reviewer does can be refused (%i)', (seed) => {
  // revisionNow must have a reviewer and a document with tracking on; the steps below rely on it
  // giving a revision.
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  const roll = dice(seed * 7919);
  const rows = tableOf(cell('a') + cell('b'), cell('c') + cell('d'));
  const body = line(word('one')) + line(word('ab'), field(word('12')), bookmark) + rows + line(word('mid'));
  const read = readDocument(bareText(body + control(line(word('in')) + line(word('side'))) + line(word('last'))));
  const original = { ...read, settings: { ...read.settings, trackChanges: true } };
  // pasteAt is given no revision here and has to find out from the document that changes are
  // tracked.
  const steps: readonly Step[] = [
    (doc, selection) => replaceText(doc, selection, ['x', 'one\ntwo'][roll(2)] ?? '', { revision: revisionNow(doc)! }),
    (doc, selection) => cutSelection(doc, selection, revisionNow(doc)),
    (doc, { f }) => splitParagraph(doc, f, { revision: revisionNow(doc)! }),
    (doc, selection) => pasteAt({ doc, at: selection.f }, doc, copied(doc, selection)),
  ];
  for (let run = 0; run < 60; run++) {
    // Each run starts again from the untouched document, so that a failure involves six edits at
    // most.
    let doc: Doc = original;
    for (let i = 0; i < 6; i++) {
      const selection = somewhere(doc, roll);
      // On odd turns a caret does nothing, which leaves more of the six edits to real selections.
      const made = isCaret(selection) && i % 2 ? null : steps[roll(steps.length)]?.(doc, selection, roll);
      if (made && 'at' in made) ({ doc } = made);
    }
    expect(textsOf(settleAll(doc, 'reject')), `run ${run}`).toEqual(textsOf(original));
    // The colon makes the pattern match property names alone, so the same letters in a text do no
    // harm.
    expect(JSON.stringify(settleAll(doc, 'accept').main.blocks)).not.toMatch(/"(?:ins|del)":/);
  }
});

test('both halves of a paragraph get back the settings that a reviewer had changed', () => {
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  const read = readDocument(bareText(line(word('one'))));
  const doc = { ...read, settings: { ...read.settings, trackChanges: true } };
  const centred = formatParagraphs(doc, stretch(doc, [0, 0], [0, 3]), () => ({ align: 'center' }));
  // The split is given no revision, so refusing all changes leaves two paragraphs. The record of
  // the old alignment must therefore be on both, or one half would stay centred.
  const split = splitParagraph(centred, { key: allOf(centred)[0]?.key ?? 0, o: 1 }).doc;
  expect(allOf(settleAll(split, 'reject')).map(({ pPr }) => pPr.align)).toEqual([undefined, undefined]);
});

/** The document as it is in its saved file. */
async function again(doc: Doc): Promise<Doc> {
  const { files } = await saveDocument(doc, 'docx');
  return readDocument(await open(new Uint8Array(await (await write(files)).arrayBuffer())));
}

test('an empty line gets its own settings back when what a reviewer pasted there is refused', async () => {
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  const centred = (text: string) => line('<w:pPr><w:jc w:val="center"/></w:pPr>', word(text));
  const read = readDocument(bareText(centred('one') + centred('two') + line() + line(word('end'))));
  const doc = { ...read, settings: { ...read.settings, trackChanges: true } };
  const at = { key: allOf(doc)[2]?.key ?? 0, o: 0 };
  const pasted = pasteAt({ doc, at }, doc, copied(doc, stretch(doc, [0, 0], [1, 3]))).doc;
  const aligned = (now: Doc) => allOf(now).map(({ pPr }) => pPr.align);
  // Two paragraphs pasted into one empty line make five out of four, and both are centred like
  // those they were copied from.
  expect(aligned(pasted)).toEqual(['center', 'center', 'center', 'center', undefined]);
  // The settings of the empty line must come back from the saved file as well, not just from what
  // is held in memory.
  for (const now of [pasted, await again(pasted)])
    expect(aligned(settleAll(now, 'reject'))).toEqual(['center', 'center', undefined, undefined]);
});

test('of a table, a reviewer takes out the chosen cells alone, and a row with the last change in it', () => {
  const doc = readDocument(bareText(tableOf(cell('a') + cell('b'), cell('c') + cell('d')) + line(word('end'))));
  // Runs from 'a' to 'c', the first column. 'b' lies between them in document order but isn't
  // among the chosen cells, so it must stay.
  const column = deleteSelection(doc, stretch(doc, [0, 1], [2, 0]), REVISION).doc;
  expect(textsOf(settleAll(column, 'accept'))).toEqual(['', 'b', '', 'd', 'end']);
  const cut = markRowsDeleted(doc.main.blocks[0] as ReturnType<typeof newTable>, 0, 0, REVISION) as Block;
  let now = replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, 1, [cut]);
  // Looks from the start again after each change, as the places found before belong to an older
  // document. It ends when no change is left.
  for (let next = nextRevision(now, null, 1); next; next = nextRevision(now, null, 1))
    now = settleSelection(now, next, 'accept');
  expect(textsOf(now)).toEqual(['c', 'd', 'end']);
});

test('a table at either end of a selection goes with the text when all of it is selected', () => {
  const table = tableOf(cell('a') + cell('b'));
  const doc = readDocument(bareText(table + line(word('mid')) + table + line(word('end'))));
  const left = (from: Spot, to: Spot) => textsOf(deleteSelection(doc, stretch(doc, from, to)).doc);
  // With everything selected, both tables go and one empty paragraph is left, which a document
  // can't do without.
  expect(left([0, 0], [5, 3])).toEqual(['']);
  expect(left([0, 0], [4, 1])).toEqual(['', 'end']);
  expect(left([2, 1], [4, 1])).toEqual(['a', 'b', 'm', 'end']);
  // The selection begins in the second cell, so the first table isn't covered: it stays with 'b'
  // emptied, and 'mid' loses its 'm'.
  expect(left([1, 0], [2, 1])).toEqual(['a', '', 'id', 'a', 'b', 'end']);
  // What a reviewer puts in its place isn't in a row that goes.
  const marked = deleteSelection(doc, stretch(doc, [0, 0], [5, 3]), REVISION);
  // The result of the deletion holds both the document and the caret, and so serves directly as
  // the place to paste at.
  const written = pasteAt(marked, doc, copied(doc, stretch(doc, [2, 0], [2, 3]))).doc;
  expect(textsOf(settleAll(written, 'accept')).join('')).toBe('mid');
});

test('rows that were put into a table of a text box go when that is refused', () => {
  // The mark is on the row and the text in its cells has none, so refusing it must take out the
  // row as a whole.
  const added = `<w:trPr><w:ins w:id="1" w:author="Ann"/></w:trPr>${cell('new')}${cell('')}`;
  const text = tableOf(cell('a') + cell('b'), added) + line(word('end'));
  const box = `<w:r><w:pict><v:shape style="width:9pt;height:9pt"><v:textbox><w:txbxContent>${text}</w:txbxContent></v:textbox></v:shape></w:pict></w:r>`;
  const { main } = settleAll(readDocument(bareText(line(box))), 'reject');
  // The first, empty text is that of the paragraph the box is anchored in; those in the box follow
  // because of `boxes`.
  expect(Array.from(paragraphsIn(main.blocks, { boxes: true }), ({ runs }) => textOf(runs))).toEqual([
    '',
    'a',
    'b',
    'end',
  ]);
});

test('merged cells keep their text when their first row goes, and a table of text keeps all that was in it', () => {
  const merged = [cell('label', '<w:vMerge w:val="restart"/>') + cell('b'), cell('', '<w:vMerge/>') + cell('d')];
  const doc = readDocument(bareText(tableOf(...merged) + line(word('a,'), float, word('b'), field(word('1,2')))));
  const table = deleteRows(doc.main.blocks[0] as ReturnType<typeof newTable>, 0, 0) as Block;
  const left = replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, 1, [table]);
  // The text belongs to the first of the merged cells. When that row is deleted, 'label' has to
  // move down into the cell that continued it.
  expect(textsOf(left).slice(0, 2)).toEqual(['label', 'd']);
  const made = tableFromText(allOf(doc).slice(-1), ',', { width: 100 });
  const cells = replaceBlocks(doc, { path: ['main', 'blocks'], i: 0 }, 2, [made]);
  // The comma after 'a' splits the text, the one in the field's result '1,2' doesn't. Two cells
  // come out, and the second holds the drawing and the complete field.
  expect(kindsIn(cells)).toEqual(['text', 'drawing text fb instr fs text fe']);
});

test('a date whose result is a control stays as it is while others are brought up to date', () => {
  const doc = readDocument(bareText(line(field(control(word('old'))), field(word('old')))));
  // The first field keeps 'old', as plain text in its place would destroy the control; the second
  // becomes 'new'.
  expect(textsOf(updateFields(doc, () => 'new'))).toEqual(['oldnew']);
});

test('what is pasted, and rows that come and go, are tracked', async () => {
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  const letter = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  const doc = { ...letter, settings: { ...letter.settings, trackChanges: true } };
  const paragraphs = Array.from(paragraphsIn(doc.main.blocks));
  const [first, second] = paragraphs as [Paragraph, Paragraph];
  const clip = copied(doc, { a: { key: first.key, o: 1 }, f: { key: second.key, o: 2 } });
  const pasted = pasteAt({ doc, at: { key: second.key, o: 3 } }, doc, clip).doc;
  const i = pasted.main.blocks.findIndex(({ t }) => t === 'tbl');
  const table = pasted.main.blocks[i] as ReturnType<typeof newTable>;
  const grown = insertRows(table, 1, 1, 0, revisionNow(doc));
  const cut = markRowsDeleted(grown, 0, 0, REVISION) as typeof table;
  const now = replaceBlocks(pasted, { path: ['main', 'blocks'], i }, 1, [cut]);
  // Refusing has to undo all three at once: the pasted text, the added row and the mark on the row
  // to be deleted.
  expect(textsOf(settleAll(now, 'reject'))).toEqual(textsOf(letter));
  const accepted = settleAll(now, 'accept');
  // The clip spans one paragraph border and so adds one paragraph. The added and the deleted row
  // cancel each other out.
  expect(textsOf(accepted).length).toBe(paragraphs.length + 1);
  expect(JSON.stringify(accepted.main.blocks)).not.toMatch(/"(?:ins|del)"/);
});

test('another wording leaves headings, cells, pictures and notes as they are', async () => {
  const letter = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  const [heading, objects] = Array.from(paragraphsIn(letter.main.blocks)) as [Paragraph, Paragraph];
  const { doc } = replaceText(letter, caretAt({ key: objects.key, o: 1 }), 'See ');
  const reworded = rewordText(doc, wholeOf(Array.from(paragraphsIn(doc.main.blocks))) as Selection, 'A\n\nB\nC\nD').doc;
  expect(textsOf(reworded).filter(Boolean)).toEqual(['A', 'B', 'C', 'D']);
  // Compares by identity: the heading's settings must be the same object, not a copy that looks
  // alike.
  expect(paragraphOf(reworded, heading.key)?.pPr).toBe(heading.pPr);
  const kinds = (now: Doc) => paragraphOf(now, objects.key)?.runs.map(({ t }) => t);
  expect(kinds(reworded)).toEqual(kinds(doc));
});

test('each of several changes in a paragraph is found where it stands', async () => {
  const doc = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  const [{ key }] = Array.from(paragraphsIn(doc.main.blocks)) as [Paragraph];
  const added = (now: Doc, o: number, id: string) =>
    replaceText(now, caretAt({ key, o }), 'new', { revision: { ...REVISION, id } }).doc;
  // The second offset counts the text already put in: the first 'new' covers 0 to 3, the second 5
  // to 8.
  const now = added(added(doc, 0, '71'), 5, '72');
  const stretch = (o: number) =>
    revisionAt(now, { key, o }) && [revisionAt(now, { key, o })?.a.o, revisionAt(now, { key, o })?.f.o];
  // Offsets 4 and 9 lie outside both changes and find none, while 1 and 6 give the full range of
  // the change around them.
  expect([1, 4, 6, 9].map(stretch)).toEqual([[0, 3], undefined, [5, 8], undefined]);
});

test('tracked formatting is saved with what it replaced, and can be refused in the saved file', async () => {
  vi.spyOn(reviewer, 'name', 'get').mockReturnValue('Ann');
  const letter = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  const doc = { ...letter, settings: { ...letter.settings, trackChanges: true } };
  const all = wholeOf(Array.from(paragraphsIn(doc.main.blocks)).slice(0, 3)) as Selection;
  const looks = ({ main }: Doc) =>
    Array.from(paragraphsIn(main.blocks), ({ pPr, runs }) => [pPr, runs.map((r) => r.rPr)]);
  // Formats the same runs twice. Refusing must lead back to how they were before the first time,
  // not to the state in between.
  const twice = formatText(formatText(doc, all, { b: true, sz: 31 }), all, { i: true });
  const aligned = formatParagraphs(twice, all, () => ({ align: 'right' }));
  // What one reviewer put in, another takes out.
  const added = replaceText(aligned, caretAt(all.a), 'new', { revision: REVISION });
  // The word is now marked as inserted by one author and deleted by another, and both marks have
  // to survive saving.
  const both = deleteSelection(added.doc, { a: all.a, f: added.at }, { ...REVISION, author: 'Ben' }).doc;
  const saved = await again(both);
  expect(looks(settleAll(saved, 'reject'))).toEqual(looks(letter));
  const accepted = settleAll(await again(saved), 'accept');
  expect(JSON.stringify(looks(accepted))).not.toContain('change');
  // The first paragraph must be one run again, with the formatting of both rounds on it.
  expect(looks(accepted)[0]).toMatchObject([{ align: 'right' }, [{ b: true, i: true, sz: 31 }]]);
  expect(textsOf(accepted)).toEqual(textsOf(letter));
});

test('an item of a list with a single level keeps its number when it is moved in and out', async () => {
  const letter = readDocument(await open(new Uint8Array(readFileSync(await letterFile()))));
  // With one level there is no second one to move an item to, so going in has to work by other
  // means than the level's own settings.
  const { doc, id } = addList(letter, { levels: numbersOf().levels.slice(0, 1) });
  const [{ key }] = Array.from(paragraphsIn(doc.main.blocks)) as [Paragraph];
  const at = caretAt({ key, o: 0 });
  const item = formatParagraphs(doc, at, () => ({ num: { id, level: 0 } }));
  const look = (now: Doc) => {
    const p = paragraphOf(now, key) as Paragraph;
    return [kindOf(now, p), cascadeOf(now).paragraph(p).ind?.left];
  };
  const deeper = indent(item, at, 1);
  // Moving in adds 36 to the left indent and keeps the number, and moving out takes it back. At
  // 36, moving out changes nothing.
  expect([item, deeper, indent(deeper, at, -1), indent(item, at, -1)].map(look)).toEqual([
    ['number', 36],
    ['number', 72],
    ['number', 36],
    ['number', 36],
  ]);
});
