import { inject, type InjectionKey, nextTick, onScopeDispose, shallowRef, watch } from 'vue';
import { basenameBrowserPath, joinBrowserPath, normPath, parentBrowserPath } from '../../../src/common/browser-path.ts';
import { asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { WindowOptions } from '../../../web/core/records/window.ts';
import { createBrowser } from '../browse/browser.ts';
import { createTrashNames } from '../browse/trash-names.ts';
import { createChanges } from '../changes/changes.ts';
import { createDragging } from '../drag/dragging.ts';
import { createFilesApi } from '../files-api.ts';
import { createRowList } from '../list/row-list.ts';
import { createSelection } from '../list/selection.ts';
import type { Text } from '../texts/texts.ts';
import { createEntryCommands } from './entry-commands.ts';

export type FilesWindow = ReturnType<typeof createFilesWindow>;

export const FILES: InjectionKey<FilesWindow> = Symbol('files');

export function useFiles(): FilesWindow {
  const files = inject(FILES);
  if (!files) throw new Error('The component is outside a file manager');
  return files;
}

export function createFilesWindow(shell: Shell, t: Text) {
  const { os, win } = shell;
  const files = createFilesApi(os, t);
  const browser = createBrowser(shell, files, t);
  const trash = createTrashNames(browser, files);
  const list = createRowList(browser, os, t);
  const selection = createSelection(browser, list);
  const changes = createChanges(shell, t, files, { browser, selection });
  const commands = createEntryCommands(shell, t, files, browser);
  const dragging = createDragging(browser, selection, changes);
  /** The row that the list has to bring into view. */
  const shownRow = shallowRef<{ path: string }>();

  /** Shows the folder that holds an entry, and selects it there. */
  async function reveal(given: string): Promise<void> {
    const path = normPath(given);
    const parent = parentBrowserPath(path);
    if (parent === null) return void browser.load(path);
    if (!(await browser.load(parent === '~' ? '~/.ostrel' : parent))) return;
    const at = joinBrowserPath(browser.cwd.value, basenameBrowserPath(path));
    const row = browser.folder.value.rows.find((entry) => entry.path === at);
    if (!row) return;
    // The folder may have been on show already, behind what was found in it.
    browser.search.clear();
    selection.only(row);
    await nextTick();
    shownRow.value = { path: row.path };
  }

  function navigate({ reveal: entry, path }: WindowOptions): void {
    if (asText(entry)) void reveal(asText(entry));
    else if (asText(path)) void browser.load(asText(path));
  }

  onScopeDispose(
    os.bus.on('app:reopen', ({ winId, options }) => {
      if (winId === win.id) navigate(options);
    }),
  );

  async function start(): Promise<void> {
    // Without the places the window works all the same, and they are read again before they are changed.
    await browser.places.read().catch(() => {});
    navigate(win.options.reveal || win.options.path ? win.options : { path: '.' });
  }
  void start();

  // An open Quick Look shows what is selected now.
  watch(selection.primarySelected, (row) => {
    if (row && !row.dir && commands.quickLook()) commands.lookAt(row);
  });

  return { shell, t, trash, browser, list, selection, changes, commands, dragging, shownRow };
}
