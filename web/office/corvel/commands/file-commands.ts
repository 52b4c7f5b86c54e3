/*
 * Registers the commands for creating, opening, saving, exporting and printing, each passed on to
 * the app, the printer or the given saveAs.
 */
import { accept } from '../../suite/page/apps.ts';
import { pickFiles } from '../../suite/files/pick.ts';
import { cmd } from '../../suite/ui/commands.ts';
import type { SheetPrinter } from '../print/sheet-printer.ts';
import type { SheetApp } from '../sheet-app.ts';

export function addFileCommands(app: SheetApp, printer: SheetPrinter, saveAs: () => unknown): void {
  cmd('newFile', { label: '&New', icon: 'new', key: 'Ctrl+N', run: () => app.create() });
  cmd('open', {
    label: '&Open...',
    icon: 'open',
    key: 'Ctrl+O',
    // The file is picked before mayLeave is asked, so giving up in the picker costs no question
    // about the current workbook. Nothing is opened unless both steps succeed.
    run: async () => {
      const [file] = await pickFiles(accept());
      if (file && (await app.mayLeave())) await app.openFile(file);
    },
  });
  cmd('save', { label: '&Save', icon: 'save', key: 'Ctrl+S', run: () => app.save() });
  cmd('saveAs', { label: 'Save &As...', icon: 'saveAs', key: 'Ctrl+Shift+S', run: saveAs });
  cmd('exportPDF', { label: 'Export as P&DF', icon: 'pdf', run: () => printer.exportPDF() });
  cmd('print', { label: '&Print...', icon: 'print', key: 'Ctrl+P', run: () => printer.print() });
}
