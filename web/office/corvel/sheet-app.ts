/*
 * Puts the open workbook behind one object: opening, creating, saving, formatting the selection,
 * zooming and switching sheets. The workspace holds the state, and the getters read it afresh at
 * each call. Saving runs from save() either through the dialog or straight to saveAs(), which
 * hands the workbook to saveWorkbook(). Leaving a changed workbook goes through mayLeave(), which
 * calls save() in turn and counts nothing but the result 'saved' as success.
 */
import { OFFICE_SAVE_TYPES } from '../save-types.ts';
import type { ProofingOptions } from '../suite/contract.ts';
import type { SheetApp as AppMembers } from '../suite/contract/corvel.ts';
import { h } from '../suite/core/dom.ts';
import { APP_NAME } from '../suite/core/page-identity.ts';
import { refresh } from '../suite/ui/commands.ts';
import { dialog } from '../suite/ui/dialog.ts';
import { field } from '../suite/ui/fields.ts';
import { askToSave } from '../suite/ui/save-questions.ts';
import type { Grid } from './grid/grid.ts';
import { intersection } from './model/ranges.ts';
import { formatCells } from './model/format-cells.ts';
import type { StyleChange } from './model/style.ts';
import type { Workbook } from './model/workbook.ts';
import { blankWorkbook, openFile, saveWorkbook } from './open-file.ts';
import type { Workspace } from './workspace.ts';

/** `app` of `L`: the window as the embedding page and the commands act on it. */
export class SheetApp implements AppMembers {
  readonly opts: ProofingOptions = { spell: false };
  /** `dlg` of `L`, whose member the embedding replaces by its own dialog. */
  readonly dlg = { saveAs: () => this.saveDialog() };
  private readonly workspace: Workspace;
  private readonly grid: Grid;

  constructor(workspace: Workspace, grid: Grid) {
    this.workspace = workspace;
    this.grid = grid;
    // The title is made of the workbook's name and its dirty mark, and neither depends on what is
    // selected.
    workspace.on((event) => {
      if (event !== 'selection') this.updateTitle();
    });
  }

  get books(): Workbook[] {
    return this.workspace.books;
  }

  get cur(): number {
    return this.workspace.cur;
  }

  get readOnly(): boolean {
    return this.workspace.readOnly;
  }

  /**
   * The flag is set before refresh() runs, so whatever that updates already finds the new state. A
   * page without #app just goes without the class.
   */
  set readOnly(on: boolean) {
    this.workspace.readOnly = on;
    document.querySelector('#app')?.classList.toggle('read-only', on);
    refresh();
  }

  updateTitle(): void {
    const { wb, title } = this.workspace;
    document.title = `${wb.dirty ? '*' : ''}${title} - ${APP_NAME}`;
  }

  /** Wrapped by the embedding. */
  blankWorkbook(): Workbook {
    // The bare name means the imported function, not this method, so there is no recursion.
    // create() calls the method through `this`, which lets a wrapped one take part.
    return blankWorkbook();
  }

  async openFile(file: File): Promise<void> {
    await openFile(this.workspace, file);
    this.updateTitle();
  }

  async create(): Promise<void> {
    if (await this.mayLeave()) this.workspace.show(this.blankWorkbook());
  }

  async mayLeave(): Promise<boolean> {
    const { wb, title } = this.workspace;
    // A clean workbook gives true without a question. For a dirty one the callback reports whether
    // saving worked, so a dialog that ends in 'cancelled' doesn't count as saved.
    return !wb.dirty || askToSave(title, async () => (await this.save()) === 'saved');
  }

  async save(): Promise<unknown> {
    const { wb } = this.workspace;
    // An untitled workbook has no file name yet and has to ask for one. The dialog is reached
    // through `dlg` so that a replaced member is the one that opens. A named workbook is written
    // again under its own type and name.
    const result = await (wb.untitled ? this.dlg.saveAs().done : this.saveAs(wb.type, wb.name));
    this.updateTitle();
    return result;
  }

  async saveAs(type: string, fileName: string): Promise<unknown> {
    const result = await saveWorkbook(this.workspace.wb, type, fileName);
    this.updateTitle();
    return result;
  }

  /** Asks for a name, a type and a password. */
  private saveDialog(): { done: Promise<unknown>; close: (result?: unknown) => void } {
    const { wb, title } = this.workspace;
    const name = h('input', { type: 'text', class: 'wide' });
    // Takes off the last extension alone: "Plan.v2.xlsx" is offered as "Plan.v2".
    name.value = title.replace(/\.[^.]*$/, '');
    const type = h(
      'select',
      { class: 'wide' },
      OFFICE_SAVE_TYPES.xlsx.map(([value, label]) => h('option', { value }, label)),
    );
    // A type that is not on the list falls back to xlsx, since a select given an unknown value
    // would have nothing chosen.
    type.value = OFFICE_SAVE_TYPES.xlsx.some(([value]) => value === wb.type) ? wb.type : 'xlsx';
    const secret = h('input', { type: 'password', class: 'wide', autocomplete: 'new-password' });
    // The present password is filled in, so saving without touching the field keeps it, while
    // emptying the field sets it to null below.
    secret.value = wb.password ?? '';
    const shown = dialog({
      title: 'Save As',
      body: h(
        'div',
        null,
        field('File &name:', name),
        field('Save as &type:', type),
        field('&Password to open:', secret),
      ),
      buttons: [{ label: '&Save', primary: true }, { label: 'Cancel' }],
      focus: name,
    });
    // 0 is the place of Save among the buttons. Another result, or a name of nothing but blanks,
    // ends as 'cancelled' before the workbook's password is touched.
    const done = shown.done.then((pressed) => {
      const chosen = name.value.trim();
      if (pressed !== 0 || !chosen) return 'cancelled';
      wb.password = secret.value || null;
      // Two types are not their own extension: "Budget" saved as xmlss becomes "Budget.xml", while
      // xlsx falls through to "Budget.xlsx".
      const extension = { xmlss: 'xml', html: 'htm' }[type.value] ?? type.value;
      return this.saveAs(type.value, `${chosen}.${extension}`);
    });
    return { done, close: shown.close };
  }

  /** Zooms so that the selected range fills the window. */
  zoomToSelection(): void {
    const { selection } = this.workspace;
    const { viewport } = this.grid;
    // With several ranges selected, the first one decides.
    const [range] = selection.ranges;
    if (!range) return;
    const { w, h: height } = viewport.metrics.box(range);
    const [across, down] = [viewport.width - viewport.headingWidth, viewport.height - viewport.headingHeight];
    // The smaller ratio wins, so that both directions fit: 1000 by 600 of free room and a box of
    // 500 by 200 give min(2, 3) * 100 = 200. Scrolling comes afterwards, so the corner is placed
    // at the new zoom.
    this.grid.setZoom(Math.min(across / w, down / height) * 100);
    this.grid.scrollTo(range.r1, range.c1);
  }

  applyFontColor(color: string): void {
    // An empty string takes the colour away by passing undefined; 'ff0000' is passed on as
    // 'FF0000'.
    this.format({ font: { color: color ? { rgb: color.toUpperCase() } : undefined } }, 'Font Color');
  }

  applyFill(color: string): void {
    this.format(
      { fill: color ? { pattern: 'solid', fg: { rgb: color.toUpperCase() } } : { pattern: 'none' } },
      'Fill Color',
    );
  }

  /** Lets selected shapes have a format instead. True when they took it. */
  formatObjects: (change: StyleChange, label: string) => boolean = () => false;

  /** Formats the selection. */
  format(change: StyleChange, label: string): void {
    // Shapes are asked first. When they take the change, neither the check for a forbidden action
    // nor the cells are reached.
    if (this.formatObjects(change, label)) return;
    if (!this.workspace.isForbidden('formatCells')) {
      const { sheet, selection } = this.workspace;
      this.workspace.edit(label, () => formatCells(sheet, selection.ranges, change));
    }
  }

  /** Freezing above the active cell means nothing in the first row. */
  freezeTargetRow(): number | undefined {
    const { r } = this.workspace.selection;
    return r > 0 ? r : undefined;
  }

  /** Of a whole column, the rows that are in use. */
  selRows(): number[] {
    const { sheet, selection } = this.workspace;
    // A sheet without used cells counts as if its first cell were in use.
    const used = sheet.used() ?? { r1: 0, c1: 0, r2: 0, c2: 0 };
    const rows = new Set<number>();
    for (const range of selection.ranges) {
      // Both sides get column 0, so the intersection compares rows alone and a column far right of
      // the data still finds them. A range over rows 0 to 1048575 with rows 0 to 19 in use gives 0
      // to 19. Without a common row, r2 is -1 and the loop below adds nothing.
      const isLong = range.r2 - range.r1 > 10_000;
      const { r1, r2 } = isLong
        ? (intersection({ ...range, c1: 0, c2: 0 }, { ...used, c1: 0, c2: 0 }) ?? { r1: 0, r2: -1 })
        : range;
      for (let r = r1; r <= r2; r++) rows.add(r);
    }
    // The set has dropped rows that several ranges share. The comparison is needed because a plain
    // sort goes by text and would put 10 before 9.
    return [...rows].sort((a, b) => a - b);
  }

  activateSheet(i: number): void {
    this.workspace.activate(i);
  }

  toggleTask(on: boolean): void {
    const pane = document.querySelector<HTMLElement>('#taskpane');
    if (pane) pane.hidden = !on;
  }
}
