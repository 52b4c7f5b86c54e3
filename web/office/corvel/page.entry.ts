/*
 * Builds the spreadsheet page around a single workspace, which the grid, editor, clipboard,
 * objects and commands all share. The parts are created first, then joined by callbacks, because
 * several need each other. Commands, the handlers of the editor's field, menus and toolbars
 * follow. Last the page is started, a blank workbook is shown and the host gets its functions for
 * opening, saving and closing. Most callbacks read the workspace when they are called, so they
 * follow whichever workbook is open.
 */
import { addHelpCommands } from '../suite/help/help-commands.ts';
import { addOptionsCommand } from '../suite/ui/options-command.ts';
import { addChinese } from '../suite/chinese/chinese.ts';
import type { CorvelPage, SheetFont } from '../suite/contract/corvel.ts';
import { attach } from '../suite/page/attach.ts';
import { element, startOfficePage } from '../suite/page/office-page.ts';
import { hooks } from '../suite/ui/hooks.ts';
import { menuBar } from '../suite/ui/menu-bar.ts';
import { contextMenu, openMenu } from '../suite/ui/menus.ts';
import { recoveryPane } from '../suite/page/recent/recovery.ts';
import { TaskPanes } from '../suite/ui/task-panes.ts';
import texts from './chinese.json' with { type: 'json' };
import { addToolbars, contextEntries, menus, ribbonSpec, sheetEntries } from './commands/bars.ts';
import { addEditCommands, goTo } from './commands/edit-commands.ts';
import { takeDroppedPictures } from '../suite/files/dropped-pictures.ts';
import { addFileCommands } from '../suite/files/file-commands.ts';
import { addFormatCommands } from './commands/format-commands.ts';
import { addDataCommands } from './commands/data-commands.ts';
import { addLinkCommands } from './commands/link-commands.ts';
import { addNameCommands } from './commands/name-commands.ts';
import { addObjectCommands, objectEntries } from './commands/object-commands.ts';
import { addOutlineCommands } from './commands/outline-commands.ts';
import { addPageCommands } from './commands/page-commands.ts';
import { addSpellingCommands } from './commands/proofing-commands.ts';
import { addProtectionCommands } from './commands/protection-commands.ts';
import { addRuleCommands } from './commands/rule-commands.ts';
import { addValidationCommands } from './commands/validation-commands.ts';
import { CellButtons } from './grid/cell-buttons.ts';
import { addStructureCommands } from './commands/structure-commands.ts';
import { addSumCommand } from './commands/sum-command.ts';
import { addViewCommands } from './commands/view-commands.ts';
import { CellEditor } from './edit/cell-editor.ts';
import { CellClipboard } from './edit/clipboard.ts';
import { fillRange } from './edit/fill.ts';
import { findAll, replaceIn } from './edit/find.ts';
import { fitRow } from './grid/fitting.ts';
import { fontFamily } from './grid/fonts.ts';
import { showComments } from './grid/comment-tip.ts';
import { Grid } from './grid/grid.ts';
import { GridKeyboard } from './grid/keyboard.ts';
import { GridPointer } from './grid/pointer.ts';
import { SheetDrawing } from './grid/sheet-drawing.ts';
import { HELP } from './help.ts';
import { formatCells } from './model/format-cells.ts';
import { cellName } from './model/ranges.ts';
import { SheetObjects } from './objects/sheet-objects.ts';
import { type Sheet, Workbook } from './model/workbook.ts';
import { blankWorkbook, lossesOf, openFile, workbookBlob } from './open-file.ts';
import { SheetPrinter } from './print/sheet-printer.ts';
import { SheetApp } from './sheet-app.ts';
import { moveSheet } from './structure/sheets.ts';
import { SheetTabs } from './sheet-tabs.ts';
import { showStatus } from './status-line.ts';
import { Workspace } from './workspace.ts';

// Must come before blankWorkbook(), which already looks up the translated name of the new
// workbook.
addChinese(texts);

/**
 * The workspace outlives its workbooks: opening a file shows another one in it, so callbacks
 * should read workspace.wb afresh and not keep it.
 */
const workspace = new Workspace(blankWorkbook());
const grid = new Grid(element('gridwrap'), workspace);
const drawing = new SheetDrawing(grid);
showComments(grid);
const editor = new CellEditor(workspace, grid, element<HTMLTextAreaElement>('fbinput'));
const clipboard = new CellClipboard(workspace, grid);
const objects = new SheetObjects(workspace, grid, drawing, editor);
// The clipboard exists before the objects do, so it is given them here and not in its constructor.
clipboard.objects = objects;
// Copying objects makes the clipboard drop the cells it remembers, so that an older copy of cells
// doesn't compete with the newer one.
objects.onCopy = () => clipboard.forget();
const keyboard = new GridKeyboard(workspace, grid, editor, clipboard);
const pointer = new GridPointer(workspace, grid, editor);
const panes = new TaskPanes(element('taskpane'));
panes.register({ id: 'recovery', title: 'Unsaved Versions', render: recoveryPane });
const app = new SheetApp(workspace, grid);
const printer = new SheetPrinter(workspace);
const tabs = new SheetTabs(element('tabs'), workspace);
tabs.menu = () => sheetEntries(workspace);
// A formula may go on to name cells of another sheet; any other entry ends here.
tabs.mayLeave = () => editor.points || editor.commit();
// The move runs inside workspace.edit, as one change under this label.
tabs.move = (from, to) => void workspace.edit('Move Sheet', () => moveSheet(workspace.wb, from, to));

addFileCommands(app, {
  saveAs: () => app.dlg.saveAs().done,
  exportPDF: () => printer.exportPDF(),
  print: () => printer.print(),
});
addEditCommands(workspace, { grid, editor, keyboard, clipboard });
addFormatCommands(workspace, app, grid, pointer);
addSumCommand(workspace, editor);
addViewCommands(workspace, app, grid);
addStructureCommands(workspace);
/**
 * One instance serves the data, validation and outline commands, so it has to exist before the
 * first of them is added.
 */
const buttons = new CellButtons(grid);
addDataCommands(workspace, buttons);
addNameCommands(workspace);
addValidationCommands(workspace, { grid, editor, buttons });
addRuleCommands(workspace);
addProtectionCommands(workspace);
addLinkCommands(workspace);
addPageCommands(workspace);
addOutlineCommands(workspace, buttons);
addOptionsCommand(app.opts);
addHelpCommands(panes, HELP);
addSpellingCommands(app, workspace, grid);
/**
 * `page` is declared further down and itself needs this result. The arrow function puts off
 * reading it; calling it before startOfficePage has returned would throw.
 */
const chartWizard = addObjectCommands(workspace, objects, () => page.chartWizard);
objects.menu = (event) => contextMenu(event, objectEntries());
takeDroppedPictures((pictures) => {
  // Dropped pictures don't come through a command, so the read-only state is checked here.
  if (!workspace.readOnly) void objects.insertPictures(pictures);
});
app.formatObjects = (change, label) => objects.format(change, label);
keyboard.objectKey = (event) => objects.key(event);

// With `copies` the fill runs in 'turned' mode, otherwise as a 'series'. The target is checked
// before the edit starts, so a refused fill changes neither cells nor selection.
pointer.fill = (from, to, copies) => {
  if (!workspace.mayChange([to])) return;
  workspace.edit('Fill', () => fillRange(workspace.sheet, from, to, copies ? 'turned' : 'series'));
  workspace.select([to], workspace.selection);
};
// A plain drag moves the cells directly. A copying drag goes through the clipboard: take, select
// the top left cell of the target, paste. take() is given no range, so it has to run before
// selectCell changes the selection.
pointer.moveTo = (from, to, copies) => {
  if (!copies) {
    clipboard.move(workspace.sheet, from, workspace.sheet, to);
    return;
  }
  if (!clipboard.take()) return;
  workspace.selectCell(to.r, to.c);
  // The system's clipboard may still hold something else.
  clipboard.pasteCells();
};
pointer.menu = (event, on) => contextMenu(event, contextEntries(workspace, on));
// The menu key is heard by what has the keyboard, and means the active cell or the selected objects.
editor.field.addEventListener('contextmenu', (event) => {
  // While a cell is being edited, the field keeps the browser's own text menu.
  if (editor.active) return;
  event.preventDefault();
  event.stopPropagation();
  const { r, c } = workspace.selection;
  // The cell's box is relative to the grid, so the grid's position in the window is added. With
  // the grid at 40, 120 and a cell at 64, 20 that is 20 high, the menu opens at 104, 160, just
  // below the cell.
  const { x, y, h: height } = grid.viewport.cellBox({ r1: r, c1: c, r2: r, c2: c });
  const { left, top } = grid.element.getBoundingClientRect();
  const entries = objects.ids.size > 0 ? objectEntries() : contextEntries(workspace, 'cell');
  openMenu(entries, { x: left + x, y: top + y + height }, { selectFirst: true });
});

for (const kind of ['copy', 'cut'] as const) {
  editor.field.addEventListener(kind, (event) => {
    if (editor.active) return;
    // Without this the browser would ignore the data set below and copy the field's own text
    // selection.
    event.preventDefault();
    // Objects are asked first; a true result means that they took the copy, and the cells are left
    // alone.
    if (objects.copy(kind === 'cut', event.clipboardData ?? undefined)) {
      // Nothing else is on the system's clipboard then, which tells that the objects are the latest.
      event.clipboardData?.setData('text/plain', '');
      return;
    }
    // If nothing could be taken, both formats are set to empty text.
    const copied = clipboard.take(kind === 'cut');
    event.clipboardData?.setData('text/plain', copied?.text ?? '');
    event.clipboardData?.setData('text/html', copied?.html ?? '');
  });
}
editor.field.addEventListener('paste', (event) => {
  if (editor.active || !event.clipboardData) return;
  event.preventDefault();
  // In a read-only workbook the paste is swallowed: the default is already prevented, so nothing
  // lands in the field either.
  if (!workspace.readOnly) clipboard.pasteData(event.clipboardData);
});

const nameBox = element<HTMLInputElement>('namebox');
workspace.on(() => {
  const { r, c } = workspace.selection;
  nameBox.value = cellName(r, c);
});
nameBox.addEventListener('focus', () => nameBox.select());
nameBox.addEventListener('keydown', (event) => {
  // Keeps what is typed here from handlers further up the page, which could take it for a
  // shortcut.
  event.stopPropagation();
  if (event.key !== 'Enter' && event.key !== 'Escape') return;
  event.preventDefault();
  // Enter goes to the place named; Escape only hands the keyboard back to the editor.
  if (event.key === 'Enter') goTo(workspace, grid, nameBox.value);
  editor.focus();
});

menuBar(element('menurow'), menus());
addToolbars(element('toolbars'), workspace, app);
showStatus(element('statusbar'), workspace);

hooks.refocus = () => editor.focus();
hooks.commitEdit = () => void editor.commit();
// An entry still being typed is committed first, so that a command works on the cell's new
// content.
hooks.beforeExec = () => void editor.commit();
hooks.ownsText = (target) => target === editor.field || target === editor.bar;

/**
 * Only a cast for the type checker, with no check at run time: the page's contract describes
 * sheets more loosely than the model does.
 */
const own = (sheet: { name: string }): Sheet => sheet as Sheet;

const page = startOfficePage<CorvelPage>({
  app,
  editor,
  grid,
  ops: {
    // The workbook passed in is ignored; the change is made in the one the workspace shows.
    tx: (_wb, label, change) => void workspace.edit(label, change),
    format: (sheet, ranges, props, label) =>
      void workspace.edit(label, () =>
        formatCells(own(sheet), ranges, props as { font?: SheetFont & { scheme?: 'minor' } }),
      ),
    autoRow: (sheet, r) => fitRow(own(sheet), r),
    findAll: (wb, query) => findAll(wb as Workbook, query),
    // The count is set inside the edit's callback and read right after it, so this relies on the
    // callback running synchronously. If it doesn't run, the result is 0.
    replaceAll: (_wb, query, hits) => {
      let count = 0;
      workspace.edit('Replace All', () => {
        count = replaceIn(hits, query);
      });
      return count;
    },
  },
  layout: {
    styleOf: (sheet, r, c) => own(sheet).styleOf(r, c),
    fontName: (wb, font) => fontFamily(wb as Workbook, font as SheetFont & { scheme?: 'minor' }),
  },
  print: { exportPDF: () => printer.exportPDF() },
  dlg: app.dlg,
  model: { Workbook },
  panes: { task: panes },
  drawing: objects,
  chartWizard,
  // A function, so the ribbon is described when it is asked for.
  ribbonSpec: () => ribbonSpec(workspace, app, objects),
});

// Replaces the workbook the workspace was created with, once the page and its listeners are in
// place.
workspace.show(page.app.blankWorkbook() as Workbook);
// A page in a frame may load while the user writes elsewhere, and is given the keyboard when it is meant.
if (window.parent === window) editor.focus();

void attach('corvel', {
  open: (file, info) => openFile(workspace, file, info),
  // Without a type, workbookBlob writes the workbook in its own format, and with its password if
  // it has one.
  snapshot: (wb: object) => workbookBlob(wb as Workbook),
  // lossState is the very object kept for the workbook, not a copy, so later changes to it show
  // there too.
  docInfo: (wb: object) => ({ name: (wb as Workbook).name, lossState: lossesOf(wb as Workbook) }),
  isDirty: (wb: object) => (wb as Workbook).dirty,
  // A workbook with a password gives no picture, so its content doesn't appear in a thumbnail.
  thumb: () => (workspace.wb.password ? null : grid.picture),
  showRecovery: () => panes.show('recovery'),
  current: () => workspace.wb,
  // True only for a workbook that is both untitled and unedited, such as the blank one at the
  // start.
  pristine: () => workspace.wb.untitled && workspace.wb.history.untouched,
  close: () => app.mayLeave(),
});
window.addEventListener('beforeunload', (event) => {
  // Preventing the default makes the browser ask before the page is left; without unsaved changes
  // it closes silently.
  if (workspace.wb.dirty) event.preventDefault();
});
