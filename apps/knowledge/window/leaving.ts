import type { Shell } from '../../../web/app-kit/shell.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import type { OfficeKeeper } from '../drafts/office-keeper.ts';
import type { ImportApi } from '../import/import-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Dispose } from './dispose.ts';

interface Context {
  shell: Pick<Shell, 'os' | 'win'>;
  tr: Tr;
  browse: Pick<BrowseApi, 'tabs' | 'closing' | 'confirmCloseDocs'>;
  importing: Pick<ImportApi, 'importBusy' | 'filesLeft' | 'endQuietly'>;
  documents: Pick<OpenDocuments, 'storeDrafts'>;
  officeKeeper: Pick<OfficeKeeper, 'storeAll'>;
  dispose: Dispose;
}

/** Sees to it that nothing is lost when the window closes or the page goes away. To be called in a component's setup. */
export function guardLeaving(context: Context): void {
  const { shell, tr, browse, importing, documents, officeKeeper, dispose } = context;
  const { os, win } = shell;

  const mayEndImport = async () =>
    !importing.importBusy.value || os.confirm(tr('closeWhileImporting', { n: importing.filesLeft() }));
  win.beforeClose = async () => (await mayEndImport()) && browse.confirmCloseDocs();
  dispose.add(importing.endQuietly);

  function storeDrafts({ keepalive = true } = {}): void {
    void documents.storeDrafts({ keepalive });
    void officeKeeper.storeAll({ keepalive });
  }
  dispose.add(storeDrafts);
  // What was written without a connection could not be kept.
  dispose.add(os.bus.on('ws:open', () => storeDrafts({ keepalive: false })));
  useListener(window, 'pagehide', () => storeDrafts());
  // A page on a phone may never hear of anything again once it is hidden.
  useListener(document, 'visibilitychange', () => document.hidden && storeDrafts());
  // What is unsaved is kept as a draft, but the user may have left by mistake.
  useListener(window, 'beforeunload', (event) => {
    const isUnsaved = browse.tabs.openTabs.value.some(browse.closing.tabUnsaved);
    if (isUnsaved || importing.importBusy.value) event.preventDefault();
  });
}
