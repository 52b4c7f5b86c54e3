/*
 * Lets the user change an entry or a whole file, remove an entry, and add entries or files through
 * a dialog. Each write runs inside `store`, which admits one at a time and turns a failure into a
 * notification, so its callers learn only whether the action went through. A failed write leaves
 * the editor or dialog open with what was typed. The browser's `choose` is meant to be preceded by
 * `mayLeave`, which closes the editor or reports that the user wants to stay.
 */
import { computed, ref, shallowRef } from 'vue';
import { looksTagged } from '../../../src/common/memory-entries.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';
import type { Selection } from './browser.ts';
import { isSecondaryFile, MAIN_FILES, targetOf } from './files.ts';
import type { Library } from './library.ts';

const CONFIRM_MS = 2500;

/** A dialog that is open. `text` and `name` are what is typed in it. */
export type Dialog = { type: 'entry'; file: string; text: string } | { type: 'file'; name: string; text: string };

export type Editing = ReturnType<typeof createEditing>;

/** Changes of the memory by hand. */
export function createEditing({ os, notifyFailure, reasonOf }: Shell, t: Text, library: Library) {
  // `original` is the text as it was when editing began. `isDirty` compares with it, and
  // `writeWhole` uses it to notice that the file has changed since.
  const editor = shallowRef<{ selection: Exclude<Selection, { kind: 'group' }>; original: string } | null>(null);
  const editText = ref('');
  const saving = ref(false);
  const dialog = ref<Dialog | null>(null);
  const confirmRemove = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isDirty = computed(() => editor.value !== null && editText.value !== editor.value.original);

  // The timer is stopped as well, since one left over from an earlier removal would end a later
  // confirmation too soon.
  function disarm(): void {
    clearTimeout(timer);
    confirmRemove.value = false;
  }

  /** The agent addresses and removes tagged entries one by one. Without a tag, a text would join its neighbour. */
  function requireTag(file: string, text: string): void {
    const known = library.fileCache.get(file);
    // Only the first line of the trimmed text has to look tagged. A file that isn't in the cache
    // passes unchecked, so callers read it beforehand.
    if (known?.tagged && !looksTagged(text.trim().split('\n', 1)[0] ?? '')) throw new Error(t('needsTag'));
  }

  async function store(action: () => Promise<unknown>): Promise<boolean> {
    // A second call during a save does nothing and gives false, so a double click doesn't send the
    // same change twice.
    if (saving.value) return false;
    saving.value = true;
    try {
      await action();
      return true;
    } catch (error) {
      os.notify(t('saveFailed'), reasonOf(error), { type: 'error' });
      return false;
    } finally {
      saving.value = false;
    }
  }

  /** A whole file may have changed since it was opened. */
  async function writeWhole(file: string, original: string, text: string): Promise<boolean> {
    // The read is forced, because the cached text may be just as old as the one in the editor.
    const { content } = await library.ensureFile(file, true);
    if (content !== original && !(await os.confirm(t('fileChanged', { name: file })))) return false;
    await library.writeFile(file, text);
    return true;
  }

  async function createFile(name: string, text: string): Promise<void> {
    if (!isSecondaryFile(name)) throw new Error(t('invalidFileName'));
    // The listing is read again first, so that files made since the last load count as taken. Case
    // is ignored: `project-a.md` is refused when `PROJECT-A.md` exists.
    await library.refresh();
    const taken = [...library.layered.value, ...library.apps.value].find(
      (file) => file.toLowerCase() === name.toLowerCase(),
    );
    if (taken) throw new Error(t('nameTaken', { name: taken }));
    await library.writeFile(name, text);
  }

  return {
    editor,
    editText,
    saving,
    dialog,
    confirmRemove,
    isDirty,
    disarm,

    /** Leaves the editor, after asking when something was typed. */
    async mayLeave(): Promise<boolean> {
      disarm();
      if (isDirty.value && !(await os.confirm(t('discardEdit')))) return false;
      editor.value = null;
      return true;
    },

    startEdit(selection: Selection | null, text: string): void {
      // An open editor is never replaced, as its typed text would be lost without a question.
      if (!selection || selection.kind === 'group' || editor.value) return;
      disarm();
      editor.value = { selection, original: text };
      editText.value = text;
    },

    /** Gives what is to be selected afterwards, or null when nothing was saved. */
    async saveEdit(): Promise<Selection | null> {
      if (!editor.value) return null;
      const { selection, original } = editor.value;
      const text = editText.value;
      let saved: Selection | null = null;
      await store(async () => {
        if (selection.kind === 'file') {
          // When the user declines to overwrite, the action still ends normally and `store` gives
          // true. So `saved`, not the result of `store`, tells whether anything was written.
          if (await writeWhole(selection.file, original, text)) saved = selection;
          return;
        }
        const { file, entry, index } = selection;
        // What stands before a file's first tag has none, and may go without.
        if (!targetOf(file) && looksTagged(entry.split('\n', 1)[0] ?? '')) requireTag(file, text);
        await library.replaceEntry(file, entry, index, text);
        // `replaceEntry` has refreshed the library, so the number is looked up anew, with the text
        // trimmed for the comparison. If it isn't found, the old number is kept.
        const at = library.entriesOf(file).indexOf(text.trim());
        saved = { ...selection, entry: text.trim(), index: at < 0 ? index : at + 1 };
      });
      if (saved) editor.value = null;
      return saved;
    },

    /** The first call asks for the second. */
    async removeSelected(selection: Selection | null): Promise<void> {
      if (selection?.kind !== 'entry' || editor.value) return;
      // The first call only arms the removal. A second one within `CONFIRM_MS` carries it out, and
      // after that time the timer disarms it again.
      if (!confirmRemove.value) {
        confirmRemove.value = true;
        timer = setTimeout(disarm, CONFIRM_MS);
        return;
      }
      disarm();
      await store(() => library.removeEntry(selection.file, selection.entry, selection.index));
    },

    openAddEntry(selection: Selection | null): void {
      // With a group or nothing selected, the entry goes to a main file: MEMORY.md for the
      // `memory` group, USER.md in all other cases, also for `layered` and `apps`.
      const ofGroup = selection?.kind === 'group' && selection.id === 'memory' ? MAIN_FILES.memory : MAIN_FILES.user;
      const file = !selection || selection.kind === 'group' ? ofGroup : selection.file;
      dialog.value = { type: 'entry', file, text: '' };
      // The file is read ahead without holding up the dialog. `submitDialog` waits for it again
      // before checking the tag.
      if (!targetOf(file)) void library.ensureFile(file).catch(notifyFailure);
    },
    openAddFile(): void {
      dialog.value = { type: 'file', name: '', text: '' };
    },
    async submitDialog(): Promise<void> {
      const open = dialog.value;
      // An entry needs some text, but a new file may be created empty.
      if (!open || (open.type === 'entry' && !open.text.trim())) return;
      const done = await store(async () => {
        if (open.type === 'file') return createFile(open.name.trim(), open.text);
        if (!targetOf(open.file)) {
          await library.ensureFile(open.file);
          requireTag(open.file, open.text);
        }
        return library.addEntry(open.file, open.text.trim());
      });
      if (done) dialog.value = null;
    },
  };
}
