// What is done with an entry without changing it.

import { isAbsBrowserPath } from '../../../src/common/browser-path.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { COMPUTER_ROOT, DATA_ROOT } from '../../../src/common/file-api.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Browser } from '../browse/browser.ts';
import type { FilesApi } from '../files-api.ts';
import type { Row } from '../list/kinds.ts';
import type { Text } from '../texts/texts.ts';
import { infoMarkdown } from './info.ts';

/** The key of the one preview that the space bar opens and closes. */
const QL_DEDUPE = 'files:ql';
/**
 * Goes with the request that only reads the package; the one that installs it may take twice as
 * long.
 */
const INSPECT_MS = 15_000;
const INSTALL_MS = 30_000;

/**
 * Builds the commands for one window. Of the browser it takes `load` alone, so folders open in
 * place, while files are handed to other apps through `os`.
 */
export function createEntryCommands(shell: Shell, t: Text, files: FilesApi, { load }: Browser) {
  const { os, attempt, copy, request, notifyFailure } = shell;
  const quickLook = () => os.findWindow({ appId: 'preview', dedupe: QL_DEDUPE });
  // Shares its key with `quickLook`, so what is opened here is what that finds, and the next row
  // does not get a window of its own.
  const lookAt = ({ path, name }: Row) => os.open('preview', { path, name, dedupe: QL_DEDUPE, activate: false });
  const editInNotepad = ({ path }: Row) => os.open('notepad', { path });

  async function openWithSystem(path: string): Promise<void> {
    if (!(await os.openWithSystem(path))) notifyFailure(t('openWithSystemFail'));
  }

  async function revealInSystem(path: string): Promise<void> {
    if (!(await os.revealInSystem(path))) notifyFailure(t('revealInSystemFail'));
  }

  // Asks the server twice: first to inspect the package, then, once the user has agreed, to
  // install it. An answer without `ok` is thrown, so that it ends in the same notification as a
  // failed request. Declining returns without a word.
  async function installOpx({ path, name }: Row): Promise<void> {
    try {
      const found = await request('app_opx', { path, action: 'inspect' }, { timeoutMs: INSPECT_MS });
      if (!found.ok) throw new Error(found.error || 'invalid .opx');
      const { icon, title, id, version, exists, existingVersion } = found;
      const head = `${icon ? `${icon} ` : ''}${title} (${id}) v${version}`;
      const question = t('opxConfirm', { head, count: found.files?.length ?? 0 });
      const warning = exists ? t('opxOverwrite', { version: existingVersion || '?' }) : '';
      if (!(await os.confirm(question + warning))) return;
      // `force` is true only when the inspection found the app in place, and then the user has
      // already confirmed the overwrite warning.
      const done = await request(
        'app_opx',
        { path, action: 'install', force: Boolean(exists) },
        { timeoutMs: INSTALL_MS },
      );
      if (!done.ok) throw new Error(done.error || 'install failed');
      os.notify(t('opxInstalled', { title: done.title || done.id }), '', { type: 'success' });
    } catch (error) {
      os.notify(t('opxFailed'), `${name}: ${errorMessage(error)}`, { type: 'error' });
    }
  }

  return {
    quickLook,
    lookAt,
    editInNotepad,
    openWithSystem,
    revealInSystem,
    canUseSystem: (path: string) => os.local && path !== COMPUTER_ROOT,

    // Folders are tested first, so a folder called `x.opx` is entered and not installed. The
    // preview is keyed by path here: each file gets a window, apart from the one Quick Look.
    openEntry(row: Row): void {
      const { path, name, dir } = row;
      if (dir) void load(path);
      else if (/\.opx$/i.test(name)) void installOpx(row);
      else if (/\.txt$/i.test(name)) editInNotepad(row);
      else os.open('preview', { path, name, dedupe: path });
    },

    /** Opens Quick Look, or closes it. */
    previewEntry(row: Row | undefined): void {
      // With nothing selected, or a folder, an open Quick Look stays as it is.
      if (!row || row.dir) return;
      const open = quickLook();
      if (open) os.closeWindow(open);
      else lookAt(row);
    },

    // A key of its own: by the path alone, an open preview of the file would only be raised.
    openMarkdown: ({ path, name }: Row) => os.open('preview', { path, name, markdown: true, dedupe: `md:${path}` }),

    download: ({ path, name }: Row) => os.download(path, name),
    toDesktop: ({ path, dir }: Row) => void os.addToDesktop(path, { dir }),

    askOstrel({ path, name, size, dir }: Row): void {
      if (dir) os.open('chat', { draft: t('askDraft', { path }) });
      else
        os.open('chat', { composeFiles: [os.makeComposeFile(path, name, size, 'ask')], ...os.chatGuideForImage(path) });
    },

    showInfo: (row: Row) =>
      attempt(async () =>
        os.alert(infoMarkdown(await files.info(row.path), row, t, shell.locale()), t('getInfo'), 'md'),
      ),

    // The slash in the test matters: a sibling whose name merely begins like the data root is not
    // cut. The data root itself is copied whole.
    copyRelativePath({ path }: Row): Promise<void> {
      return copy(path.startsWith(`${DATA_ROOT}/`) ? path.slice(DATA_ROOT.length + 1) : path, t('pathCopied'));
    },

    copyAbsolutePath: ({ path }: Row) =>
      attempt(async () => {
        const { abs, path: canonical } = await files.stat(path);
        await copy(abs || canonical || path, t('pathCopied'));
      }),

    // Works without `attempt`, since a failed `stat` is no error here: it gives an empty string,
    // and the given path is copied instead.
    async copyPathString(path: string): Promise<void> {
      const abs = await files.stat(path).then(
        (stat) => stat.abs,
        // The place may be gone, and its path is still of use.
        () => '',
      );
      await copy(abs || path, t('pathCopied'));
    },

    copyTerminalCommand: ({ path, dir }: Row) =>
      attempt(async () => {
        const { abs } = await files.stat(path);
        // A file leads to the folder that holds it: `/usr/bin/a` gives `cd '/usr/bin'`.
        await copy(`cd ${shellQuotePath(dir ? abs : folderOf(abs))}`, t('terminalCopied'));
      }),
  };
}

/**
 * `/a` leaves an empty string before its slash, which becomes `/`. `C:\a` becomes `C:/a`, then
 * `C:`, and gets its slash back, because a bare `C:` means the current folder of that drive. A
 * name without a slash gives `.`.
 */
function folderOf(abs: string): string {
  // On Windows only: elsewhere a backslash is part of a name.
  const path = isAbsBrowserPath(abs) && !abs.startsWith('/') ? abs.replaceAll('\\', '/') : abs;
  const slash = path.lastIndexOf('/');
  if (slash < 0) return '.';
  const folder = path.slice(0, slash) || '/';
  return /^[a-z]:$/i.test(folder) ? `${folder}/` : folder;
}

/** Quoted so that no name can run anything: for POSIX shells, and on Windows for PowerShell, which has the same quotes. */
export function shellQuotePath(path: string): string {
  // The leading slash picks the dialect. `/it's` becomes `'/it'\''s'`: the quote is closed, an
  // escaped one added, and the quote opened again. `C:/it's` becomes `'C:/it''s'`, with the sign
  // doubled.
  return `'${path.replaceAll("'", path.startsWith('/') ? String.raw`'\''` : "''")}'`;
}
