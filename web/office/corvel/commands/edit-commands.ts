/*
 * Registers the commands for history, clipboard, clearing, filling, searching and jumping, and
 * binds them to the parts passed in. Handlers read the workspace's sheet and selection when they
 * run, so one registration serves whichever sheet is active. Clearing and filling first ask
 * mayChange and then do their work inside workspace.edit, under the label given there. Cut and
 * copy let selected objects go first and fall back to cells. goTo is exported on its own and
 * reports failure by its result, which leaves the message to its caller.
 */
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { openFind } from '../../suite/ui/find-dialog.ts';
import { stripAmp } from '../../suite/ui/labels.ts';
import { msg } from '../../suite/ui/message.ts';
import { prompt } from '../../suite/ui/prompts.ts';
import { clearContents } from '../edit/clear.ts';
import type { CellClipboard, PasteOptions } from '../edit/clipboard.ts';
import type { CellEditor } from '../edit/cell-editor.ts';
import { fillRange } from '../edit/fill.ts';
import { findingIn } from '../edit/finding.ts';
import type { Grid } from '../grid/grid.ts';
import type { GridKeyboard } from '../grid/keyboard.ts';
import { parseRange } from '../model/ranges.ts';
import type { Workspace } from '../workspace.ts';

interface EditParts {
  grid: Grid;
  editor: CellEditor;
  keyboard: GridKeyboard;
  clipboard: CellClipboard;
}

export function addEditCommands(workspace: Workspace, { grid, editor, keyboard, clipboard }: EditParts): void {
  // Taken off the workspace and called bare, so it has to work without `this`.
  const { mayEditCells } = workspace;
  // The selection is read after the turn has run, so if the turn moves it, the view follows to the
  // new place.
  const turnBack = (turn: () => void) => {
    turn();
    grid.scrollTo(workspace.selection.r, workspace.selection.c);
  };
  // With nothing to undo the bare verb is returned. Otherwise the translated verb is joined to the
  // step's label, as in "&Undo Fill Down", and an ampersand in the label is dropped so that the
  // verb's own stays the only mark.
  const named = (verb: string, label: string | undefined) => (label ? `${t(verb)} ${stripAmp(label)}` : verb);
  cmd('undo', {
    // A getter, because the text changes with each step in the history.
    get label() {
      return named('&Undo', workspace.wb.history.undoLabel);
    },
    icon: 'undo',
    key: 'Ctrl+Z',
    enabled: () => !workspace.readOnly && workspace.wb.history.undoLabel !== undefined,
    run: () => turnBack(() => workspace.undo()),
  });
  cmd('redo', {
    get label() {
      return named('&Redo', workspace.wb.history.redoLabel);
    },
    icon: 'redo',
    key: 'Ctrl+Y',
    enabled: () => !workspace.readOnly && workspace.wb.history.redoLabel !== undefined,
    run: () => turnBack(() => workspace.redo()),
  });

  // Objects answer first; when they take the copy, no cells are copied. Missing objects give
  // undefined, which leads on to the cells.
  async function copy(cut: boolean): Promise<void> {
    if (clipboard.objects?.copy(cut)) {
      // An older text there would be taken for the latest copy.
      await navigator.clipboard?.writeText('').catch(() => {});
      return;
    }
    // The clipboard's own copy is taken before the browser's is written, so a refusal by the
    // browser leaves it usable. Nothing taken means nothing is written.
    const copied = clipboard.take(cut);
    if (!copied) return;
    const item = new ClipboardItem({
      'text/plain': new Blob([copied.text], { type: 'text/plain' }),
      'text/html': new Blob([copied.html], { type: 'text/html' }),
    });
    // A page that may not write there still has its own copy.
    await navigator.clipboard?.write([item]).catch(() => {});
  }
  // Their keys are the browser's own, which hands the clipboard over with them.
  cmd('cut', { label: 'Cu&t', icon: 'cut', enabled: mayEditCells, run: () => copy(true) });
  cmd('copy', { label: '&Copy', icon: 'copy', run: () => copy(false) });
  cmd('paste', {
    label: '&Paste',
    icon: 'paste',
    enabled: mayEditCells,
    // The argument comes untyped from whoever runs the command; without one, it is a plain paste.
    run: (options) => clipboard.paste((options ?? {}) as PasteOptions),
  });
  cmd('pasteValues', {
    label: 'Paste &Values',
    enabled: mayEditCells,
    run: () => clipboard.paste({ what: 'values' }),
  });
  cmd('pasteFormats', {
    label: 'Paste &Formats',
    enabled: mayEditCells,
    run: () => clipboard.paste({ what: 'formats' }),
  });
  cmd('pasteTransposed', {
    label: 'Paste &Transposed',
    enabled: mayEditCells,
    run: () => clipboard.paste({ transpose: true }),
  });

  cmd('clearContents', {
    label: 'Clear &Contents',
    icon: 'delete',
    key: 'Del',
    enabled: mayEditCells,
    run: () => {
      const { sheet, selection } = workspace;
      // Permission is asked before the edit begins, so a refusal opens no step.
      if (workspace.mayChange()) workspace.edit('Clear', () => clearContents(sheet, selection.ranges));
    },
  });

  // Returns the handler for one direction. All selected ranges are filled within one edit, so a
  // single undo takes them back.
  const fill = (label: string, isDown: boolean) => () => {
    const { sheet, selection } = workspace;
    if (!workspace.mayChange()) return;
    workspace.edit(label, () => {
      for (const range of selection.ranges) {
        // A range one row high, or one column wide when filling right, holds no source of its own.
        const isLine = isDown ? range.r1 === range.r2 : range.c1 === range.c2;
        // A single row is filled from the one above it.
        const to = !isLine
          ? range
          : isDown
            ? { ...range, r1: Math.max(0, range.r1 - 1) }
            : { ...range, c1: Math.max(0, range.c1 - 1) };
        // The source is the first row or column of the target. Rows 2 to 5 are filled from row 2;
        // row 4 alone becomes rows 3 to 4, filled from row 3. Row 0 has nothing above it, so the
        // bound at 0 makes it its own source.
        fillRange(sheet, isDown ? { ...to, r2: to.r1 } : { ...to, c2: to.c1 }, to, 'same');
      }
    });
  };
  cmd('fillDown', { label: 'Fill &Down', key: 'Ctrl+D', enabled: mayEditCells, run: fill('Fill Down', true) });
  cmd('fillRight', { label: 'Fill &Right', key: 'Ctrl+R', enabled: mayEditCells, run: fill('Fill Right', false) });

  cmd('selectAll', { label: 'Select A&ll', icon: 'selectAll', run: () => keyboard.selectAll() });
  cmd('editCell', { label: '&Edit Cell', key: 'F2', enabled: mayEditCells, run: () => editor.start() });
  // One finding is shared by Find and Replace, so both dialogs work on the same object.
  const finding = findingIn(workspace, grid);
  cmd('find', { label: '&Find...', icon: 'find', key: 'Ctrl+F', run: () => openFind(finding, false) });
  cmd('replace', { label: 'R&eplace...', icon: 'replace', key: 'Ctrl+H', run: () => openFind(finding, true) });
  cmd('goTo', {
    label: '&Go To...',
    icon: 'goTo',
    key: 'Ctrl+G',
    run: async () => {
      // An empty or cancelled prompt ends quietly; only text that goTo can't resolve brings the
      // warning.
      const text = await prompt('Reference:', '', 'Go To');
      if (text && !goTo(workspace, grid, text))
        void msg('The text you entered is not a valid reference or defined name.', { icon: 'warn' });
    },
  });
  cmd('calculateNow', { label: 'Calculate &Now', key: 'F9', run: () => workspace.wb.calculator?.recalculate() });
}

/** Selects what a text names: cells, cells of another sheet, or a defined name. False when it names nothing. */
export function goTo(workspace: Workspace, grid: Grid, text: string): boolean {
  const { wb, sheet, selection } = workspace;
  // The active cell is passed along as the place from which the calculator resolves the text.
  const place = { sheet, r: selection.r, c: selection.c };
  const plain = parseRange(text);
  // A plain range wins over the calculator's reading and always means the current sheet. Without a
  // calculator, other text finds nothing.
  const found = plain ? [{ sheet, range: plain }] : (wb.calculator?.ranges(text.trim(), place) ?? []);
  const [first] = found;
  if (!first) return false;
  // The sheet is activated first, because select takes ranges without a sheet.
  workspace.activate(wb.sheets.indexOf(first.sheet));
  // A selection lies on one sheet. If a name covers ranges on two sheets, those on the sheet of
  // the first are selected and the rest are dropped.
  workspace.select(found.filter((entry) => entry.sheet === first.sheet).map(({ range }) => range));
  grid.scrollTo(first.range.r1, first.range.c1);
  return true;
}
