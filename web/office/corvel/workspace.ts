import { bus } from '../suite/core/bus.ts';
import { t } from '../suite/page/i18n.ts';
import { changed } from '../suite/page/recent/autosave.ts';
import { refresh } from '../suite/ui/commands.ts';
import { msg } from '../suite/ui/message.ts';
import { hasLocked, isSelectable } from './model/locked-cells.ts';
import { activeCell, withMerges } from './model/merges.ts';
import type { SheetRange } from './model/ranges.ts';
import { Refusal } from './model/refusal.ts';
import type { ProtectedAction, Selection, Sheet, Workbook, WorkbookChanges } from './model/workbook.ts';

/** "sheet": another one shows, or it looks different as a whole. "content": cells changed, or results came in. */
export type WorkspaceEvent = 'selection' | 'content' | 'sheet' | 'book';

/** Changes come with "content". Without them, anything may be different. */
export type WorkspaceListener = (event: WorkspaceEvent, changes?: WorkbookChanges) => void;

const RESULTS: WorkbookChanges = { cells: [], formats: [], structure: false, others: false };

/** The open workbook as its window has it: which sheet shows, what is selected there, and what may be changed. */
export class Workspace {
  readonly books: Workbook[] = [];
  cur = 0;
  /** Set for viewing: every edit is refused. */
  readOnly = false;
  /** Whether commands for cells are on offer. A chart sheet has no cells. */
  readonly mayEditCells = (): boolean => !this.readOnly && this.sheet.kind === 'worksheet';
  private readonly listeners = new Set<WorkspaceListener>();
  private leaveBook = () => {};
  private shown: Sheet | null = null;

  constructor(wb: Workbook) {
    this.show(wb);
  }

  get wb(): Workbook {
    const wb = this.books[this.cur];
    if (!wb) throw new Error('No workbook is open');
    return wb;
  }

  get sheet(): Sheet {
    return this.wb.activeSheet;
  }

  get selection(): Selection {
    return this.sheet.selection;
  }

  on(listener: WorkspaceListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  tell(event: WorkspaceEvent, changes?: WorkbookChanges): void {
    if (event !== 'content') this.shown = this.sheet;
    for (const listener of this.listeners) listener(event, changes);
    if (event !== 'content') bus.emit('selection');
    refresh();
  }

  /** Opens a workbook in place of the present one. */
  show(wb: Workbook): void {
    this.leaveBook();
    this.books[this.cur] = wb;
    const stops = [
      wb.history.onChange((changes, event) => {
        wb.dirty = true;
        if (event !== 'edit') this.showPlaceOf(wb, changes);
        this.shown = wb.activeSheet;
        changed(wb);
        this.tell('content', changes);
      }),
      wb.calculator?.onResults(() => this.tell('content', RESULTS)),
    ];
    this.leaveBook = () => {
      for (const stop of stops) stop?.();
    };
    this.tell('book');
  }

  /** What is undone is to be seen, also when it was done on another sheet. */
  private showPlaceOf(wb: Workbook, { cells, formats }: WorkbookChanges): void {
    // Sheets may have come, gone or moved: the same one goes on to show, or else the one before it.
    const at = this.shown ? wb.sheets.indexOf(this.shown) : -1;
    const last = Math.min(Math.max(0, wb.active - 1), wb.sheets.length - 1);
    wb.active =
      at >= 0
        ? at
        : Math.max(
            0,
            wb.sheets.findLastIndex((sheet, i) => i <= last && sheet.state === 'visible'),
          );
    const places = [...cells, ...formats];
    const [first] = places;
    const index = first ? wb.sheets.indexOf(first.sheet) : -1;
    if (!first || index < 0 || first.sheet.state !== 'visible') return;
    wb.active = index;
    const here = places.filter(({ sheet }) => sheet === first.sheet);
    const range = here.reduce(
      (sum, { r, c }) => ({
        r1: Math.min(sum.r1, r),
        c1: Math.min(sum.c1, c),
        r2: Math.max(sum.r2, r),
        c2: Math.max(sum.c2, c),
      }),
      { r1: first.r, c1: first.c, r2: first.r, c2: first.c },
    );
    first.sheet.selection = { r: range.r1, c: range.c1, ranges: [withMerges(first.sheet, range)] };
  }

  activate(i: number): void {
    const { wb } = this;
    if (i === wb.active || !wb.sheets[i] || wb.sheets[i].state !== 'visible') return;
    wb.active = i;
    this.tell('sheet');
  }

  /**
   * Selects ranges; the active cell is the last one's first unless it is given. Nothing happens where the sheet's
   * protection forbids it.
   */
  select(ranges: readonly SheetRange[], active?: { r: number; c: number }): void {
    const { sheet } = this;
    const whole = ranges.map((range) => withMerges(sheet, range));
    const last = whole.at(-1);
    if (!last || !isSelectable(sheet, whole)) return;
    const wanted = active ?? { r: last.r1, c: last.c1 };
    sheet.selection = { ...activeCell(sheet, whole, wanted), ranges: whole };
    this.tell('selection');
  }

  selectCell(r: number, c: number): void {
    this.select([{ r1: r, c1: c, r2: r, c2: c }], { r, c });
  }

  /** Runs a change as one step that can be undone. False when nothing may change, or the user was told why it can't. */
  edit(label: string, change: () => void, joins?: string): boolean {
    if (this.readOnly) return false;
    try {
      this.wb.tx(label, change, joins);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      void msg(error.message, { icon: 'warn' });
      return false;
    }
    return true;
  }

  undo(): void {
    if (!this.readOnly) this.wb.history.undo();
  }

  redo(): void {
    if (!this.readOnly) this.wb.history.redo();
  }

  /** True, and said to the user, when the sheet's protection forbids this. */
  isForbidden(action: ProtectedAction): boolean {
    const { protection } = this.sheet;
    if (this.readOnly) return true;
    if (!protection || protection.allowed.has(action)) return false;
    void msg(PROTECTED, { icon: 'warn' });
    return true;
  }

  /** Whether the contents of all these cells may change. The user is told when not. */
  mayChange(ranges: readonly SheetRange[] = this.selection.ranges): boolean {
    const { sheet } = this;
    if (this.readOnly) return false;
    const isLocked = sheet.protection !== null && hasLocked(sheet, ranges);
    if (isLocked) void msg(PROTECTED, { icon: 'warn' });
    return !isLocked;
  }

  get title(): string {
    const { wb } = this;
    return wb.untitled ? wb.name.replace(/\.[^.]*$/, '') : wb.name || t('Untitled');
  }
}

const PROTECTED = 'The cell or chart you are trying to change is on a protected sheet. Unprotect the sheet first.';
