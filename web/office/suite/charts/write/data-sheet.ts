/*
 * Changes cells in the text of an existing worksheet without rebuilding the rest. The constructor
 * indexes the cells by zero-based row and column, `put` only notes new values, and `toString`
 * splices the touched rows into the original text. `table` fits a table's part to the noted values
 * and may itself put corrected headings, so it has to run before `toString`, and after the values
 * are put.
 */
import { escapeXml } from '../../../../../src/common/xml.ts';
import { cellName, columnNumber, parseRange, rangeName } from '../../package/cell-names.ts';
import { attributeEdits } from '../../package/merge.ts';
import { parse, parseWhole, patch, placed, type XmlEdit } from '../../package/source-text.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import { kid, kids } from '../../drawing/read/elements.ts';

/**
 * Null stands for an empty cell; put over a filled one, it clears it.
 */
export type CellValue = string | number | null;

interface Row {
  element: XmlElement;
  cells: Map<number, XmlElement>;
}

/**
 * The children that make a cell count as filled. One that has only a style is free.
 */
const CONTENT = new Set(['v', 'f', 'is']);

/** Like headings of a table: no two are the same, and none is empty. */
function unique(name: string, others: readonly string[]): string {
  // Names are compared without regard to case. With 'sales' and 'Sales2' taken, 'Sales' becomes
  // 'Sales3'; an empty name starts from 'Column'.
  const taken = new Set(others.map((other) => other.toLowerCase()));
  const plain = name || 'Column';
  let made = plain;
  for (let n = 2; taken.has(made.toLowerCase()); n++) made = plain + n;
  return made;
}

/** A sheet of a workbook that others made. Cells get new values, and all else in it stays as it is. */
export class DataSheet {
  private readonly text: string;
  private readonly data: XmlElement | null;
  private readonly rows = new Map<number, Row>();
  /**
   * Row, then column. A later `put` on the same cell replaces the earlier one, and the parsed
   * cells are never altered.
   */
  private readonly changes = new Map<number, Map<number, { value: CellValue; style: string | null }>>();
  /** Formulas gave way to values. */
  lostFormulas = false;

  constructor(text: string) {
    const root = parseWhole(text);
    this.text = placed(root).text;
    this.data = kid(root, 'sheetData');
    let r = -1;
    for (const element of kids(this.data, 'row')) {
      // The file counts rows from 1. A row without a number follows the one before it: from the
      // initial -1, the first gets 1 - 1 = 0.
      r = Number(element.getAttribute('r') ?? r + 2) - 1;
      const cells = new Map<number, XmlElement>();
      let c = -1;
      for (const cell of kids(element, 'c')) {
        const name = /^[a-z]+/i.exec(cell.getAttribute('r') ?? '')?.[0];
        // Only the letters of a name such as 'B7' count; a cell without a name stands right after
        // the previous one.
        c = name ? columnNumber(name) : c + 1;
        cells.set(c, cell);
      }
      this.rows.set(r, { element, cells });
    }
  }

  get isChanged(): boolean {
    return this.changes.size > 0;
  }

  private cell(r: number, c: number): XmlElement | undefined {
    return this.rows.get(r)?.cells.get(c);
  }

  isFree(r: number, c: number): boolean {
    // A noted change outweighs the file, so a cell that was cleared is free and one just written
    // is not.
    const change = this.changes.get(r)?.get(c);
    if (change) return change.value === null;
    return !this.cell(r, c)?.children.some(({ localName }) => CONTENT.has(localName));
  }

  hasFormula(r: number, c: number): boolean {
    return !this.changes.get(r)?.has(c) && kid(this.cell(r, c) ?? null, 'f') !== null;
  }

  /** False where other cells live on the formula of this one. */
  mayPut(r: number, c: number): boolean {
    // A plain formula has no `t` and may be replaced. A shared or array formula has one, and other
    // cells can depend on it.
    return !this.hasFormula(r, c) || !kid(this.cell(r, c) ?? null, 'f')?.getAttribute('t');
  }

  /** A cell that isn't there yet looks like the one at `like`. */
  put(r: number, c: number, value: CellValue, like?: { r: number; c: number }): void {
    // Must be asked before the change is noted, because `hasFormula` is false for a changed cell.
    if (this.hasFormula(r, c)) this.lostFormulas = true;
    const model = this.cell(r, c) ?? (like && this.cell(like.r, like.c));
    const row = this.changes.get(r) ?? new Map<number, { value: CellValue; style: string | null }>();
    this.changes.set(r, row);
    // The style comes from the cell itself, else from `like` in the file, else from what was put
    // at `like` before. That way a run of new rows can pass one style down.
    const style = model?.getAttribute('s') ?? (like && this.changes.get(like.r)?.get(like.c)?.style) ?? null;
    row.set(c, { value, style });
  }

  /** The text of a table's part, after what was written into the table and beside it. */
  table(text: string): string {
    const root = parse(text);
    const range = parseRange(root.getAttribute('ref') ?? '');
    const hasHead = root.getAttribute('headerRowCount') !== '0';
    const list = kid(root, 'tableColumns');
    if (!range || !list) return text;
    const { r1, c1 } = range;
    let { r2, c2 } = range;
    // Sees noted changes only, and gives null for untouched and for cleared cells alike. Content
    // that was already beside the table doesn't make it grow.
    const given = (r: number, c: number) => this.changes.get(r)?.get(c)?.value ?? null;
    const columns = kids(list, 'tableColumn');
    const names = columns.map((column) => column.getAttribute('name') ?? '');
    const edits: XmlEdit[] = [];
    const head = (c: number, others: readonly string[]) => {
      const name = unique(String(given(r1, c) ?? ''), others);
      // A heading cell and its column name must agree, so a name that had to be altered goes back
      // into the cell.
      if (name !== given(r1, c)) this.put(r1, c, name);
      return name.replaceAll('\n', '_x000a_');
    };

    const added: string[] = [];
    if (hasHead) {
      for (const [i, column] of columns.entries()) {
        if (!this.changes.get(r1)?.has(c1 + i)) continue;
        // The column's own old name is taken out first, or a heading put again unchanged would
        // clash with itself.
        names[i] = head(c1 + i, names.toSpliced(i, 1));
        edits.push(...attributeEdits(column, { name: names[i] }));
      }
      while (given(r1, c2 + 1) !== null) {
        c2++;
        names.push(head(c2, names));
        added.push(names.at(-1) ?? '');
      }
    }
    // Reads `c2` when called, so a row counts as written even if only a newly added column has a
    // value.
    const isWritten = (r: number) =>
      Array.from({ length: c2 - c1 + 1 }, (_, i) => given(r, c1 + i)).some((v) => v !== null);
    // The table grows down over each row written directly below it: A1:B4 with rows 5 and 6
    // written becomes A1:B6. With a totals row it doesn't grow downwards.
    if (!Number(root.getAttribute('totalsRowCount') ?? 0)) while (isWritten(r2 + 1)) r2++;
    if (r2 !== range.r2 || c2 !== range.c2) {
      const ref = rangeName({ r1, c1, r2, c2 });
      const filter = kid(root, 'autoFilter');
      edits.push(...attributeEdits(root, { ref }), ...(filter ? attributeEdits(filter, { ref }) : []));
    }
    if (added.length > 0) {
      // New ids go on from the highest one, as they must be unique: after 1, 2 and 5 come 6 and 7.
      const last = Math.max(0, ...columns.map((column) => Number(column.getAttribute('id'))));
      const name = list.nodeName.replace('tableColumns', 'tableColumn');
      const made = added.map((text, i) => `<${name} id="${last + 1 + i}" name="${escapeXml(text)}"/>`);
      const { end } = placed(columns.at(-1) ?? list);
      edits.push(...attributeEdits(list, { count: names.length }), { start: end, end, value: made.join('') });
    }
    return patch(placed(root).text, edits);
  }

  toString(): string {
    const { data, text } = this;
    if (!data || !this.isChanged) return text;
    const prefix = data.prefix ? `${data.prefix}:` : '';
    const places = [...this.rows].sort(([a], [b]) => a - b);
    // New rows by the offset where they go in. Those that share an offset are joined into one
    // edit, in ascending order since the changes are sorted.
    const fresh = new Map<number, string>();
    const edits: XmlEdit[] = [];
    const { openEnd, end } = placed(data);
    // An empty `sheetData` may close itself; then there is no inside to insert into, and the tag
    // is opened up further down.
    const isEmpty = text[openEnd - 2] === '/';
    const last = isEmpty ? end : text.lastIndexOf('</', end - 1);
    for (const [r, changed] of [...this.changes].sort(([a], [b]) => a - b)) {
      const row = this.rows.get(r);
      const cells = new Map(
        Array.from(row?.cells ?? [], ([c, cell]) => [c, text.slice(placed(cell).start, placed(cell).end)]),
      );
      for (const [c, { value, style }] of changed) cells.set(c, cellXml(prefix, cellName(r, c), value, style));
      // A new cell lands at the end of the map, but cells in a row must stand in column order.
      const content = [...cells].sort(([a], [b]) => a - b).map(([, cell]) => cell);
      const open = row
        ? text.slice(placed(row.element).start, placed(row.element).openEnd)
        : `<${prefix}row r="${r + 1}">`;
      // Which cells a row spans only helps to read faster, and may be wrong now.
      const start = open.replace(/\sspans\s*=\s*(?:"[^"]*"|'[^']*')/, '').replace(/\s*\/>$/, '>');
      const made = `${start}${content.join('')}</${prefix}row>`;
      if (row) edits.push({ ...placed(row.element), value: made });
      else {
        // A new row goes before the next higher one of the file: row 3 between rows 1 and 5 lands
        // at the start of row 5. Without a higher one it goes to the end.
        const next = places.find(([other]) => other > r)?.[1];
        const at = next ? placed(next.element).start : last;
        fresh.set(at, (fresh.get(at) ?? '') + made);
      }
    }
    if (isEmpty) {
      const name = data.nodeName;
      edits.push({ start: openEnd - 2, end: openEnd, value: `>${[...fresh.values()].join('')}</${name}>` });
    } else for (const [at, value] of fresh) edits.push({ start: at, end: at, value });
    // The stated extent may no longer fit the cells. The element is optional, so it is removed.
    const extent = kid(data.parentNode as XmlElement | null, 'dimension');
    if (extent) edits.push({ ...placed(extent), value: '' });
    return patch(text, edits);
  }
}

function cellXml(prefix: string, name: string, value: CellValue, style: string | null): string {
  const open = `<${prefix}c r="${name}"${style === null ? '' : ` s="${escapeXml(style)}"`}`;
  // The cell stays, though empty, to hold its style.
  if (value === null || value === '') return `${open}/>`;
  if (typeof value === 'number') return `${open}><${prefix}v>${value}</${prefix}v></${prefix}c>`;
  // The text stands in the cell itself, so the shared strings needn't change. `xml:space` keeps
  // spaces at either end.
  const words = `<${prefix}t xml:space="preserve">${escapeXml(value)}</${prefix}t>`;
  return `${open} t="inlineStr"><${prefix}is>${words}</${prefix}is></${prefix}c>`;
}
