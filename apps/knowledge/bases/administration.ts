/*
 * Creates, changes and removes bases through `api.inv`, and passes each stored summary on to the
 * shared list. The calls run inside `run`, where an empty result stands for a failure and ends the
 * method before any state is touched. Creating a base also selects it, and deleting one ends with
 * leaving it. The two refs made here tell the settings whether the form for a new base is open and
 * which base was just saved.
 */
import { shallowRef } from 'vue';
import type { KbSummary } from '../../../src/common/knowledge/base.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import type { Bases } from '../browsing/bases.ts';
import type { Summaries } from '../browsing/stores/summaries.ts';
import { type KnowledgeApi, LONG_CALL } from '../data/knowledge-api.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { KbPatch } from './base-form.ts';

/** How long the settings say that a change was saved. */
const SAVED_FLASH_MS = 2000;

interface Context {
  os: Pick<Os, 'confirm'>;
  tr: Tr;
  state: Pick<WindowState, 'kbId' | 'kbMeta' | 'kbs'>;
  api: Pick<KnowledgeApi, 'inv'>;
  run: Running['run'];
  summaries: Pick<Summaries, 'take' | 'refreshKbs'>;
  bases: Pick<Bases, 'selectKb' | 'leaveKb'>;
  editor: Pick<EditorApi, 'dropUnsaved'>;
}

/** Makes, changes and deletes knowledge bases. */
export function createAdministration({ os, tr, state, api, run, summaries, bases, editor }: Context) {
  const { kbId, kbMeta, kbs } = state;
  const newKbOpen = shallowRef(false);
  /** The base whose settings have just been stored. */
  const kbSaved = shallowRef('');
  const flash = createTimer(SAVED_FLASH_MS);

  // Lays the stored summary over what the list already knows of the base. Later spreads win, so a
  // summary without `isDefault` keeps the known flag, and a base that is new to the list gets
  // false.
  function take(summary: KbSummary): void {
    const known = kbs.value.find(({ id }) => id === summary.id);
    summaries.take({ isDefault: false, ...known, ...summary });
  }

  return {
    newKbOpen,
    kbSaved,

    openNewKb: () => void (newKbOpen.value = true),
    closeNewKb: () => void (newKbOpen.value = false),

    /** True once it is there. */
    async createKb(title: string, description = ''): Promise<boolean> {
      // A title of blanks only counts as none: "  " becomes the translated default title.
      const named = { title: title.trim() || tr('newKbDefaultTitle'), description: description.trim() };
      const made = await run(() => api.inv({ action: 'create', target: 'kb', ...named }));
      if (!made) return false;
      take(made.kb);
      newKbOpen.value = false;
      await bases.selectKb(made.kb.id);
      return true;
    },

    /** Undefined after a failure, of which the user has been told. */
    async saveKbPatch(kb: string, patch: KbPatch): Promise<KbSummary | undefined> {
      // The mark in `kbSaved` holds a single id, so saving a second base moves it there.
      const stored = await run(() => api.inv({ action: 'update', target: 'kb', kb, ...patch }));
      if (!stored) return undefined;
      take(stored.kb);
      kbSaved.value = kb;
      flash.restart(() => void (kbSaved.value = ''));
      return stored.kb;
    },

    /** What is unsaved in its documents goes with them, and not before. */
    async deleteKb(): Promise<void> {
      // Read before the question is put, so the base that is named in the dialog is the one
      // removed, even if another is selected while it is open.
      const { value: kb } = kbId;
      const { title = '', entries = 0 } = kbMeta.value ?? {};
      if (!kb || !(await os.confirm(tr('deleteKbConfirm', { title: title || kb, n: entries })))) return;
      // The order matters: when the removal throws, the steps after it are skipped, and unsaved
      // text, list and selection stay as they were.
      await run(async () => {
        await api.inv({ action: 'remove', target: 'kb', kb }, LONG_CALL);
        await editor.dropUnsaved(kb);
        await summaries.refreshKbs();
        await bases.leaveKb(kb);
      });
    },
  };
}
