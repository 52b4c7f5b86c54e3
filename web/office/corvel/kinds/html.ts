/*
 * Writes a workbook as a single HTML page and reads a page's first table into a new workbook. On
 * the way out, each visible worksheet passes through tableOf, and sheet names appear as headings
 * only when there are several. On the way in, cellsOf supplies rows of cells, whose texts become
 * entries and whose spans become merges. All of that happens in one transaction, and the history
 * is forgotten only after it has ended.
 */
import { exportCSP } from '../../suite/core/html-export.ts';
import { esc } from '../../suite/core/text.ts';
import { cellsOf, htmlOf } from '../edit/table-html.ts';
import { entryOf } from '../edit/entry.ts';
import { columnPixels } from '../grid/metrics.ts';
import { fontFamily } from '../grid/fonts.ts';
import { formatCells } from '../model/format-cells.ts';
import type { SheetRange } from '../model/ranges.ts';
import type { Sheet, Workbook } from '../model/workbook.ts';
import { forgetRead } from '../read/as-read.ts';
import { newWorkbook } from '../read/open-workbook.ts';
import type { ReadOptions } from '../read/workbook.ts';

const STYLE = `
body{margin:24px;color:#000;background:#fff}
h2{font:600 16px system-ui,sans-serif;margin:24px 0 8px}
table{border-collapse:collapse;table-layout:fixed}
td{border:1px solid #d4d7dc;padding:2px 4px;vertical-align:bottom;overflow:hidden;white-space:pre}`;

function tableOf(sheet: Sheet): string {
  const used = sheet.used();
  if (!used) return '';
  const columns = Array.from({ length: used.c2 + 1 }, (_, c) => {
    const column = sheet.column(c);
    return `<col style="width:${column?.hidden ? 0 : columnPixels(sheet.wb, column?.width ?? sheet.columnWidth)}px">`;
  });
  // The pattern is anchored, so only the opening tag of the table is matched and the column widths
  // land right behind it. Fixed table layout takes its widths from there.
  return htmlOf(sheet, used).replace(/^(<table[^>]*>)/, (start) => `${start}<colgroup>${columns.join('')}</colgroup>`);
}

/** The sheets that show, as one page which runs nothing and loads nothing. */
export function webPage(wb: Workbook): string {
  const sheets = wb.sheets.filter(({ kind, state }) => kind === 'worksheet' && state === 'visible');
  const font = `body{font:${wb.styles.get(0).font.sz ?? 11}pt "${fontFamily(wb, wb.styles.get(0).font)}",sans-serif}`;
  const body = sheets.map((sheet) => `${sheets.length > 1 ? `<h2>${esc(sheet.name)}</h2>` : ''}${tableOf(sheet)}`);
  // Only the last extension goes: "plan.v2.xlsx" becomes "plan.v2".
  const title = esc(wb.name.replace(/\.[^.]*$/, ''));
  return `<!doctype html><html><head><meta charset="utf-8">${exportCSP(null)}<title>${title}</title><style>${font}${STYLE}</style></head><body>${body.join('')}</body></html>`;
}

/** The first table of a page. Programs write such files under the name of a workbook. Null when there is none. */
export function readWebPage(html: string, options: ReadOptions): Workbook | null {
  const cells = cellsOf(html);
  if (!cells) return null;
  const wb = newWorkbook(options);
  const [sheet] = wb.sheets;
  if (!sheet) return null;
  const merges: SheetRange[] = [];
  wb.tx('Open', () => {
    for (const [r, line] of cells.entries()) {
      for (const [c, cell] of line.entries()) {
        // Gaps in a line, and cells that count no rows, put nothing on the sheet.
        if (!cell?.rows) continue;
        const entry = entryOf(cell.text, { sheet, r, c });
        if ('cell' in entry) sheet.put(r, c, entry.cell);
        const range = { r1: r, c1: c, r2: r + cell.rows - 1, c2: c + cell.columns - 1 };
        // The format goes to the first cell of a span alone, as r2 and c2 are set back to r and c.
        // A format with at most one key and no font settings is skipped.
        if (Object.keys(cell.format).length > 1 || Object.keys(cell.format.font ?? {}).length > 0)
          formatCells(sheet, [{ ...range, r2: r, c2: c }], cell.format);
        // A cell at r 2, c 1 that spans 2 rows and 3 columns gives a merge up to r 3, c 3. A span
        // of one by one is no merge.
        if (cell.rows > 1 || cell.columns > 1) merges.push(range);
      }
    }
    wb.history.set(sheet, 'merges', merges);
  });
  wb.history.forget();
  wb.untitled = false;
  forgetRead(wb);
  return wb;
}
