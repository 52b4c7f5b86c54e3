/*
 * Saves through the desktop program when host.desktop is there, and otherwise as a browser
 * download. file.choose puts the user's choice in pendingChoice, where it stays until a write in
 * the mode 'chosen' succeeds or is given up, so a place must be chosen before such a write.
 * file.write queues the work, and writeWithRecovery repeats writeOnce, asking the user through
 * askAbout after each failure. saveFile takes the same path for an export on the desktop, and both
 * of its ways announce a save with a mo-saved event.
 */
import { errorCode, errorMessage } from '../../../../src/common/errors.ts';
import { asRecord, asText } from '../../../../src/common/json.ts';
import type { SaveResult } from '../contract.ts';
import { APP_NAME } from '../core/page-identity.ts';
import { replaceable } from '../core/replaceable.ts';
import { h } from '../core/dom.ts';
import { extensionOf } from '../page/apps.ts';
import { type DesktopHost, host, type KeptVersion, type SaveChoice } from '../page/host.ts';
import { i18n, t } from '../page/i18n.ts';
import { dialog } from '../ui/dialog.ts';
import { msg } from '../ui/message.ts';
import { SAVE_ERRORS } from './save-errors.ts';

/** A kind of file that the app writes. */
export interface SaveType {
  id: string;
  ext: string[];
  label: string;
}

/**
 * 'save' writes to the document's own file, 'chosen' to the place held in pendingChoice.
 */
export type WriteMode = 'save' | 'chosen';
export type WriteResult = { result: 'saved'; name: string; bound: boolean } | { result: 'cancelled' };

/** The place that the user has chosen, until something is written there. */
let pendingChoice: SaveChoice | null = null;
/**
 * The tail of the queue. It never rejects, because write stores it with the error already caught.
 */
let writes: Promise<unknown> = Promise.resolve();

/**
 * Cuts the last dot and what follows: “a.b.txt” gives “a.b”, and “.txt” gives an empty name, for
 * which choose suggests “Document”.
 */
const baseName = (name: string) => name.replace(/\.[^.]*$/, '');

/** The document's file on disk, which only a desktop program gives a page. */
export const file = {
  types: [] as SaveType[],

  native: (): boolean => host.desktop !== null,
  typeOf: (name: string): string | null => file.types.find(({ ext }) => ext.includes(extensionOf(name)))?.id ?? null,
  bound: (): boolean => file.native() && host.file.bound,
  inPlace: (): boolean => file.bound() && !host.file.readOnly,
  titled: (name: string): string => (file.bound() && host.file.readOnly ? t('{0} (Read-Only)', name) : name),

  /** Asks where to save, and as what. */
  async choose(
    purpose: string,
    type: string,
    name: string,
    ids?: string[],
  ): Promise<{ name: string; file: string; type: string } | null> {
    if (!host.desktop) return null;
    // Without ids all types are offered; an empty list would offer none.
    const types = file.types
      .filter(({ id }) => !ids || ids.includes(id))
      .map(({ id, label }) => ({ id, label: t(label) }));
    // Only 'open-elsewhere' leads to another round, so that the user can pick a different name.
    // Any other error is shown once and ends like a cancelled choice, with null.
    for (;;) {
      try {
        pendingChoice = await host.desktop.choose({
          purpose,
          types,
          type,
          title: t('Save As'),
          name: baseName(name) || 'Document',
        });
        const chosen = pendingChoice;
        return chosen && { name: baseName(chosen.name), file: chosen.name, type: chosen.type };
      } catch (error) {
        if (errorCode(error) !== 'open-elsewhere') {
          await msg(errorMessage(error), { icon: 'error' });
          return null;
        }
        const other = asText(asRecord(error).file) || name;
        const text = '“{0}” is open in another {1} window. Close it there, or choose another name.';
        await msg(t(text, other, APP_NAME), { icon: 'warn' });
      }
    }
  },

  // Forgets the choice before the program is told, so a second call meanwhile returns at once.
  async cancel(): Promise<void> {
    if (!pendingChoice) return;
    pendingChoice = null;
    // The program forgets the place anyway when the next one is chosen.
    await host.desktop?.cancelChoice().catch(() => {});
  },

  /** Writes one after another; a failed write does not hold up the next. */
  write(blob: Blob, mode: WriteMode, { type, name }: { type: string; name: string }): Promise<WriteResult> {
    const { desktop } = host;
    if (!desktop) return Promise.resolve({ result: 'cancelled' });
    // The work starts when its turn comes, and pendingChoice is read then, not at the time of this
    // call.
    const written = writes.then(() => writeWithRecovery(desktop, blob, mode, type, name));
    writes = written.catch(() => {});
    return written;
  },

  async showVersions(name: string): Promise<void> {
    if (!host.desktop) return;
    try {
      const versions = await host.desktop.versions();
      if (versions.length > 0) listVersions(host.desktop, name, versions);
      else {
        const text =
          "{0} hasn't kept any earlier versions of “{1}”. It keeps the version a save replaces, for 30 days.";
        await msg(t(text, APP_NAME, name));
      }
    } catch (error) {
      await msg(errorMessage(error), { icon: 'error' });
    }
  },
};

async function writeWithRecovery(
  desktop: DesktopHost,
  blob: Blob,
  firstMode: WriteMode,
  type: string,
  name: string,
): Promise<WriteResult> {
  // Read once before the loop, so that each attempt writes the same bytes.
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let mode = firstMode;
  // Once given, the consent to replace holds for later attempts too, such as a retry after busy.
  // writeOnce passes it on only in the mode 'save'.
  let replace = false;
  for (;;) {
    // Worked out anew in each round, since Save As changes both the mode and the name.
    const shown = mode === 'save' ? host.file.name : (pendingChoice?.name ?? name);
    try {
      return await writeOnce(desktop, bytes, mode, replace);
    } catch (error) {
      const action = await askAbout(error, shown);
      if (action === 'replace') replace = true;
      else if (action === 'allow') {
        const text = t('Choose the folder of “{0}” and click Open to let {1} save there.', shown, APP_NAME);
        // A refusal is shown but does not end the loop: the save is tried again either way, and
        // asks again if it is still denied.
        await desktop.allowAccess(mode, text).catch((refusal: unknown) => msg(errorMessage(refusal), { icon: 'warn' }));
      } else if (action === 'saveas') {
        // Only the same type is offered, because the bytes are already made in it.
        if (!(await file.choose('saveAs', type, baseName(shown), [type]))) return { result: 'cancelled' };
        mode = 'chosen';
      } else if (action !== 'retry') {
        // A choice left behind would be taken up by the next export of the same type, without
        // asking.
        if (mode === 'chosen') await file.cancel();
        return { result: 'cancelled' };
      }
    }
  }
}

async function writeOnce(
  desktop: DesktopHost,
  bytes: Uint8Array,
  mode: WriteMode,
  replace: boolean,
): Promise<WriteResult> {
  if (mode === 'save') {
    await desktop.save(bytes, replace);
    return { result: 'saved', name: host.file.name, bound: true };
  }
  const { bound, name } = await desktop.writeChosen(bytes);
  // Cleared only after the write has succeeded, as a failed one may be tried again at the same
  // place.
  pendingChoice = null;
  // A copy that is not bound leaves host.file alone, so the next plain save still goes to the
  // document's own file.
  if (bound) host.file = { bound: true, readOnly: false, name };
  return { result: 'saved', name, bound };
}

async function askAbout(error: unknown, shown: string) {
  const code = errorCode(error) ?? '';
  // In a sandbox a denial gets its own question, which offers to allow access to the folder.
  const known = SAVE_ERRORS[code === 'denied' && host.sandboxed ? 'sandboxed' : code];
  if (!known) {
    const text = "“{0}” couldn't be saved: {1} Your file hasn't changed.";
    await msg(t(text, shown, errorMessage(error)), { icon: 'error' });
    return undefined;
  }
  const pressed = await msg(t(known.message, shown, APP_NAME), { icon: 'warn', buttons: known.buttons });
  return pressed === null ? undefined : known.actions[pressed];
}

function listVersions(desktop: DesktopHost, name: string, versions: KeptVersion[]): void {
  const rows = versions.map(({ id, time, size }) => {
    // Never shows 0 KB: 300 bytes round to 0 and are shown as 1, while 2600 bytes give 2.54 and
    // are shown as 3.
    const kilobytes = t('{0} KB', Math.max(1, Math.round(size / 1024)));
    return h('option', { value: id, translate: 'no' }, `${new Date(time).toLocaleString(i18n.dates)} · ${kilobytes}`);
  });
  const list = h('select', { size: 8, class: 'wide' }, rows);
  // A list of this size begins with nothing selected, which would leave Open without a version.
  list.selectedIndex = 0;
  const open = () => {
    desktop.openVersion(list.value).catch((error: unknown) => msg(errorMessage(error), { icon: 'error' }));
  };
  const { close } = dialog({
    title: 'Versions',
    width: 420,
    body: h(
      'div',
      null,
      h('p', { translate: 'no' }, t('Earlier versions of “{0}”, kept as saves replaced them:', name)),
      list,
    ),
    buttons: [{ label: '&Open', primary: true, onClick: open }, { label: 'Close' }],
  });
  list.addEventListener('dblclick', () => {
    open();
    close();
  });
}

/**
 * The browser may begin to read the address after click() has returned, so the address and the
 * link outlive the click for this long.
 */
const LINK_KEPT_MS = 5000;

/** Hands a file to the user. The embedding page takes the saves of its own document instead. */
export const saveFile = replaceable(async (name: string, blob: Blob): Promise<SaveResult> => {
  if (file.native()) return exportFile(name, blob);
  const url = URL.createObjectURL(blob);
  const link = h('a', { href: url, download: name, hidden: true });
  document.body.append(link);
  link.click();
  setTimeout(() => {
    URL.revokeObjectURL(url);
    link.remove();
  }, LINK_KEPT_MS);
  // The page isn't told how a download ends, so here “saved” means handed over to the browser.
  tellSaved(name);
  return 'saved';
});

async function exportFile(name: string, blob: Blob): Promise<SaveResult> {
  const type = file.typeOf(name);
  if (type === null) throw new Error(t("{0} doesn't save “{1}”.", APP_NAME, name));
  // A place already chosen for this type is used without asking again.
  const chosen = pendingChoice?.type === type || (await file.choose('export', type, name, [type]));
  if (!chosen) return 'cancelled';
  const written = await file.write(blob, 'chosen', { type, name });
  if (written.result === 'saved') tellSaved(written.name);
  return written.result;
}

function tellSaved(name: string): void {
  window.dispatchEvent(new CustomEvent('mo-saved', { detail: { name } }));
}
