// What the file picker lets the user choose in each of its modes, and what it answers.

import { computed, ref } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';
import { t } from '../../../core/i18n/translate.ts';
import type { DialogAnswer, DialogRecord } from '../../../core/records/dialog.ts';
import { store } from '../../../core/store.ts';
import {
  PICK_COMPUTER,
  pickAcceptMatch,
  pickBasename,
  pickIsWritableRoot,
  pickJoin,
  pickNormPath,
  pickParent,
  pickParseAccept,
  pickSaveEntryExists,
} from '../../../services/dialogs/pick-paths.ts';
import { closeDialog, pushDialogFront } from '../../../services/dialogs/queue.ts';
import { fileOpUrl } from '../../../services/files/file-urls.ts';
import { statBrowserPath } from '../../../services/files/stat.ts';
import { fetchServer, responseError } from '../../../widgets/failed-response.ts';
import { clamp } from '../../../../src/common/clamp.ts';
import { createDirectoryBrowser, type PickEntry } from './browser.ts';

export type PickRecord = Extract<DialogRecord, { type: 'pick' }>;

/**
 * Weak keys let a picker be collected along with its record, so nothing has to remove it when the
 * dialog closes.
 */
const pickers = new WeakMap<PickRecord, ReturnType<typeof createPicker>>();

/**
 * Either kind of slash is refused, so "a/b" cannot reach into another directory by way of a typed
 * name.
 */
const isPlainName = (name: string) => name !== '' && !/[/\\]/.test(name);

/** The picker belongs to its record, and so is found as it was left after another dialog has been in front of it. */
export function pickerFor(dlg: PickRecord) {
  const picker = pickers.get(dlg) ?? createPicker(dlg);
  pickers.set(dlg, picker);
  return picker;
}

/** Unless a directory is being picked, a start path below a top is taken for a file. */
function startOf({ mode, startPath }: PickRecord): { cwd: string; preselect: string } {
  const start = pickNormPath(startPath);
  const parent = mode === 'dir' || start.endsWith('/') ? null : pickParent(start);
  const cwd = parent ?? start;
  // Saving falls back to the workspace, since the browser would refuse to load a directory outside
  // the writable roots. The file name is kept even then, and can still become the suggested save
  // name.
  return { cwd: mode === 'save' && !pickIsWritableRoot(cwd) ? '.' : cwd, preselect: parent ? pickBasename(start) : '' };
}

function createPicker(dlg: PickRecord) {
  const { mode, multiple } = dlg;
  const browser = createDirectoryBrowser({ writableOnly: mode === 'save' });
  const { pick, pickGo } = browser;
  const acceptExts = pickParseAccept(dlg.accept);
  const { cwd, preselect } = startOf(dlg);
  // The caller's suggestion wins over the name taken from the start path.
  const saveName = ref(dlg.suggestedName || preselect || 'untitled.txt');

  const pathOf = (name: string) => pickJoin(pick.cwd, name);
  // The accept filter applies to files alone. Directories stay enabled, or the user could not walk
  // through them to a matching file.
  const isDisabled = ({ name, dir }: PickEntry) => !dir && !pickAcceptMatch(name, acceptExts);
  const visible = computed(() => pick.entries.filter(({ dir }) => dir || mode !== 'dir'));

  /** What the dir mode would answer; empty at the computer's root, which is no directory. */
  const dirTarget = computed(() => {
    // A selected directory is answered before the one being shown, so with nothing selected the
    // current directory itself is the choice.
    const [name] = pick.selected;
    if (name) return pathOf(name);
    return pick.cwd === PICK_COMPUTER ? '' : pickNormPath(pick.cwd);
  });

  // The three conditions are looked up by mode. A save name of blanks, an empty target and a
  // selection of length 0 all count as false.
  const canConfirm = computed(() =>
    Boolean({ save: saveName.value.trim(), dir: dirTarget.value, open: pick.selected.length }[mode]),
  );

  // Set before the first answer, so that paths have a base meanwhile. The load then replaces it
  // with the server's form, or leaves it if the listing fails.
  pick.cwd = cwd;
  void pickGo(cwd).then(() => {
    // This has to wait for the load, which clears the selection when it succeeds and supplies the
    // entries that the name is checked against.
    if (mode === 'open' && pickSaveEntryExists(pick.entries, preselect)) pick.selected = [preselect];
  });

  function selectOnly({ name, dir }: PickEntry): void {
    pick.selected = [name];
    // Choosing a file offers its name for overwriting, while choosing a directory keeps what the
    // user has typed.
    if (mode === 'save' && !dir) saveName.value = name;
  }

  function pickSelect(entry: PickEntry): void {
    if (isDisabled(entry)) return;
    // A directory replaces the whole selection even when several files may be picked.
    if (!multiple || entry.dir) return selectOnly(entry);
    const { name } = entry;
    // A new array is assigned instead of changing the old one, because `pick` is shallowly
    // reactive and would not notice a push.
    pick.selected = pick.selected.includes(name)
      ? pick.selected.filter((other) => other !== name)
      : [...pick.selected, name];
  }

  async function pickActivate(entry: PickEntry): Promise<void> {
    if (entry.dir) return pickGo(pathOf(entry.name));
    if (isDisabled(entry)) return;
    selectOnly(entry);
    // Where several files may be picked, activating one only selects it, and the answer waits for
    // an explicit confirmation.
    if (!multiple) await ok();
  }

  function pickMoveSelection(step: 1 | -1): void {
    const enabled = visible.value.filter((entry) => !isDisabled(entry));
    const at = enabled.findIndex(({ name }) => name === pick.selected.at(-1));
    // With nothing selected, at is -1: a step of 1 gives index 0, the first entry, and a step of
    // -1 gives index -1, the last. Otherwise the clamp stops the walk at either end. An empty list
    // yields undefined and changes nothing.
    const next = enabled.at(at < 0 ? Math.min(0, step) : clamp(at + step, 0, enabled.length - 1));
    if (next) selectOnly(next);
  }

  /** The server is asked, because the listing may be old, incomplete or still on its way. */
  async function saveAnswer(): Promise<DialogAnswer> {
    const name = saveName.value.trim();
    if (!isPlainName(name)) return undefined;
    const path = pathOf(name);
    try {
      return { path, exists: (await statBrowserPath(path)).data?.dir === false };
    } catch (error) {
      pick.error = errorMessage(error);
      return undefined;
    }
  }

  async function ok(): Promise<void> {
    if (!canConfirm.value) return;
    if (mode === 'dir') return closeDialog({ path: dirTarget.value });
    if (mode === 'save') {
      const answer = await saveAnswer();
      // closeDialog is not told which dialog to close, and during the wait another may have come
      // to the front or this one may have gone. The answer is given only while this record is
      // still first.
      if (answer && store.dialogs[0] === dlg) closeDialog(answer);
      return;
    }
    const paths = pick.selected.map(pathOf);
    const [path = ''] = paths;
    // A single selected directory is entered, not answered, so confirming in the open mode also
    // serves to walk down.
    const isDirectory = paths.length === 1 && pick.entries.some(({ name, dir }) => dir && name === pick.selected[0]);
    if (isDirectory) await pickGo(path);
    else closeDialog(multiple ? { paths } : { path });
  }

  async function pickNewFolder(): Promise<void> {
    const title = t('pickNewFolder');
    const answer = await pushDialogFront({
      type: 'prompt',
      title,
      message: t('pickNewFolderPrompt'),
      defaultValue: t('pickNewFolderDefault'),
    });
    // A prompt that ends without an answer becomes an empty name, which the next check turns away.
    const name = answer?.trim() ?? '';
    if (!isPlainName(name)) return;
    const path = pathOf(name);
    try {
      const response = await fetchServer(fileOpUrl(path, 'mkdir'), { method: 'POST' });
      if (!response.ok) throw await responseError(response, response.statusText);
      // A listing that fails here is reported through pick.error by the load itself, so the alert
      // below is for the mkdir request.
      await pickGo(path);
    } catch (error) {
      await pushDialogFront({ type: 'alert', title, message: errorMessage(error) });
    }
  }

  return {
    ...browser,
    saveName,
    visible,
    dirTarget,
    canConfirm,
    isDisabled,
    pickSelect,
    pickActivate,
    pickMoveSelection,
    pickNewFolder,
    ok,
  };
}
