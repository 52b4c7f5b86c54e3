import { accept } from '../page/apps.ts';
import { cmd } from '../ui/commands.ts';
import { pickFiles } from './pick.ts';

export interface FileWindow {
  create: () => unknown;
  /** Asks about unsaved changes. True when the window may go on without them. */
  mayLeave: () => Promise<boolean>;
  openFile: (file: File) => Promise<unknown>;
  save: () => unknown;
}

export interface FileOutput {
  saveAs: () => unknown;
  exportPDF: () => unknown;
  print: () => unknown;
}

/** What all three apps have at the head of their File menus. */
export function addFileCommands(app: FileWindow, { saveAs, exportPDF, print }: FileOutput): void {
  cmd('newFile', { label: '&New', icon: 'new', key: 'Ctrl+N', run: () => app.create() });
  cmd('open', {
    label: '&Open...',
    icon: 'open',
    key: 'Ctrl+O',
    run: async () => {
      const [file] = await pickFiles(accept());
      if (file && (await app.mayLeave())) await app.openFile(file);
    },
  });
  cmd('save', { label: '&Save', icon: 'save', key: 'Ctrl+S', run: () => app.save() });
  cmd('saveAs', { label: 'Save &As...', icon: 'saveAs', key: 'Ctrl+Shift+S', run: saveAs });
  cmd('exportPDF', { label: 'Export as P&DF', icon: 'pdf', run: exportPDF });
  cmd('print', { label: '&Print...', icon: 'print', key: 'Ctrl+P', run: print });
}
