import { columnName, columnNumber, parseRange, rangeName, type SheetRange } from '../model/ranges.ts';
import type { Sheet } from '../model/workbook.ts';
import type { Mark } from '../grid/grid.ts';

const COLORS = ['#2F6FB0', '#C2556B', '#7B68B5', '#3E9B7C', '#E07A3F', '#A85CA8', '#8A6D1F'];

/** A reference in the text of a formula, or a text in quotes, which is passed over. */
const REFERENCE =
  /"(?:[^"]|"")*"|((?:'(?:[^']|'')+'|[\p{L}_][\p{L}\p{N}_.]*)!)?(\$?[a-z]{1,3}\$?\d{1,7}(?::\$?[a-z]{1,3}\$?\d{1,7})?|\$?[a-z]{1,3}:\$?[a-z]{1,3}|\$?\d{1,7}:\$?\d{1,7})(?![\p{L}\p{N}_(!.])/giu;

interface FoundReference {
  start: number;
  end: number;
  sheet: string | null;
  cells: string;
}

export function referencesIn(text: string): FoundReference[] {
  return Array.from(text.matchAll(REFERENCE)).flatMap((match) => {
    const [whole, prefix, cells] = match;
    const before = text[match.index - 1] ?? '';
    if (cells === undefined || /[\p{L}\p{N}_.$]/u.test(before)) return [];
    const name = prefix?.slice(0, -1);
    const sheet = name?.startsWith("'") ? name.slice(1, -1).replaceAll("''", "'") : (name ?? null);
    return { start: match.index, end: match.index + whole.length, sheet, cells };
  });
}

/** Frames for the cells that a formula names, in a colour for each. */
export function referenceMarks(text: string, home: Sheet): Mark[] {
  if (!text.startsWith('=')) return [];
  return referencesIn(text).flatMap(({ sheet: name, cells }, i) => {
    const sheet = name === null ? home : home.wb.sheetByName(name);
    const range = parseRange(cells);
    return sheet && range ? [{ sheet, range, color: COLORS[i % COLORS.length] ?? '#2F6FB0' }] : [];
  });
}

/** Whether a click on a cell may put its name there: behind a sign, a comma or an open bracket. */
export const takesReference = (text: string, caret: number): boolean =>
  text.startsWith('=') && /[-+*/^&=<>(,;:{]\s*$/.test(text.slice(0, caret));

/** How a formula on `home` calls cells. */
export function referenceText(sheet: Sheet, range: SheetRange, home: Sheet): string {
  const cells = rangeName(range);
  if (sheet === home) return cells;
  const isPlain = /^[\p{L}_][\p{L}\p{N}_.]*$/u.test(sheet.name) && !parseRange(sheet.name);
  return `${isPlain ? sheet.name : `'${sheet.name.replaceAll("'", "''")}'`}!${cells}`;
}

/** "A1" becomes "$A$1", then "A$1", "$A1" and "A1" again. */
export function nextAnchoring(cells: string): string {
  const turn = (text: string): string => {
    const [, dollarC = '', column = '', dollarR = '', row = ''] = /^(\$?)([a-z]*)(\$?)(\d*)$/i.exec(text) ?? [];
    const [fixedC, fixedR] = [dollarC !== '', dollarR !== ''];
    const [nextC, nextR] =
      !column || !row
        ? [!(fixedC || fixedR), !(fixedC || fixedR)]
        : fixedC && fixedR
          ? [false, true]
          : fixedR
            ? [true, false]
            : fixedC
              ? [false, false]
              : [true, true];
    const name = column ? columnName(columnNumber(column)) : '';
    return (column && nextC ? '$' : '') + name + (row && nextR ? '$' : '') + row;
  };
  return cells.split(':').map(turn).join(':');
}
