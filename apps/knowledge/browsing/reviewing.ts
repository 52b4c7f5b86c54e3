/*
 * Reads the drafts stored for the current base and compares them with the entries that still exist
 * there. Drafts that still belong somewhere mark their open tab as unsaved or get a new tab. The
 * others are dropped, or offered to the user when an edited entry is gone. The base is noted once
 * at the start, and every later step uses that same id.
 */
import { genId } from '../../../src/common/ids.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import type { DraftStore } from '../drafts/draft-store.ts';
import type { DraftRecord } from '../drafts/draft-record.ts';
import { isBlankDraft, splitDraftOrphans } from '../drafts/worth-keeping.ts';
import { normTags } from '../entries/tags.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { WindowState } from '../window/state.ts';
import type { OtherWindows } from './keepers/windows.ts';
import { entryTab, newBoardTab } from './rules/tabs.ts';
import type { Tabs } from './stores/tabs.ts';

/** What can hold the text of a note. Older versions wrote such drafts for files too. */
const NOTE_DRAFT_MODALITIES: readonly string[] = ['text', 'gongwen'];

interface Context {
  state: Pick<WindowState, 'kbId'>;
  api: Pick<KnowledgeApi, 'entryMetas' | 'inv'>;
  drafts: DraftStore;
  tabs: Tabs;
  windows: Pick<OtherWindows, 'isElsewhere'>;
  os: Pick<Os, 'notify' | 'choose' | 'upload'>;
  tr: Tr;
}

/** Brings back the documents whose unsaved work outlived the page, each in a tab with its dot. */
export function createDraftReview({ state: { kbId }, api, drafts, tabs, windows, os, tr }: Context) {
  async function saveAnew(kb: string, draft: DraftRecord): Promise<void> {
    const title = draft.title || tr('untitledDoc');
    if (draft.type === 'office') {
      const bytes = await drafts.files.read(draft.file);
      if (!bytes) throw new Error(`There is no draft of "${title}"`);
      // A fresh id in the path keeps two drafts with the same file name apart.
      const place = `uploads/${genId('saved')}/${draft.name}`;
      const { path } = await os.upload(new File([bytes], draft.name), place, { silent: true });
      const { results } = await api.inv({ action: 'ingest', kb, path, title });
      // Throwing here matters: the caller removes the draft only after this function returns, so a
      // failed import leaves it stored.
      if (!results[0]?.id) throw new Error(results[0]?.error);
      return;
    }
    const { type, body, tags = '', summary = '', official = {} } = draft;
    const fields = { title, content: body, tags: normTags(tags), summary, official };
    // For anything but a canvas this is false, and spreading false adds no fields. A canvas titled
    // "Plan" gets the source "Plan.canvas".
    const board = type === 'canvas' && { modality: 'canvas', source: `${title}.canvas` };
    await api.inv({ action: 'create', target: 'entry', kb, ...fields, ...board });
  }

  /** The document was deleted while something in it was unsaved. */
  async function offerLost(kb: string, draft: DraftRecord): Promise<void> {
    const buttons = [
      { id: 'discard', label: tr('dontSave') },
      { id: 'cancel', label: tr('cancel') },
      { id: 'save', label: tr('save'), primary: true },
    ];
    const name = draft.title || tr('untitledDoc');
    const choice = await os.choose(tr('saveChangesGone', { name }), buttons);
    if (choice === 'save') await saveAnew(kb, draft);
    // Runs after the save, never before it. Any other answer keeps the draft, so a later review
    // can ask again.
    if (choice === 'save' || choice === 'discard') await drafts.remove(kb, draft);
  }

  return async function reviewDrafts(): Promise<void> {
    const kb = kbId.value;
    const stored = await drafts.readAll(kb);
    if (stored.length === 0) return;
    // A failure ends the review: what can't be looked up is not gone.
    const found = new Map(
      (
        await api.entryMetas(
          kb,
          stored.map(({ id }) => id),
        )
      ).map((meta) => [meta.id, meta]),
    );
    // The user may have switched bases during the look-up, and these tabs would then land in the
    // wrong one.
    if (kb !== kbId.value) return;
    const { live, orphans } = splitDraftOrphans(stored, ({ id, type }) => {
      const meta = found.get(id);
      // A note draft whose entry is now, say, an image does not count as live. An entry without a
      // modality counts as text.
      return !!meta && (type !== 'note' || NOTE_DRAFT_MODALITIES.includes(meta.modality || 'text'));
    });

    const isUnsaved = new Set(live.map(({ id }) => id));
    tabs.patch((tab) => isUnsaved.has(tab.id) && !tab.unsaved && { unsaved: true });
    const back = live.flatMap(({ id, title }) => {
      const meta = found.get(id);
      if (tabs.of(kb, id) || windows.isElsewhere(kb, id)) return [];
      // A live draft without an entry is opened as a board that has yet to be stored, under the id
      // it will get.
      if (!meta) return newBoardTab(kb, id, { title, unsaved: true });
      const board = meta.modality === 'canvas' ? ({ kind: 'canvas' } as const) : {};
      return entryTab(kb, id, { title: meta.title, path: meta.path, unsaved: true, ...board });
    });
    if (back.length > 0) {
      tabs.put([...tabs.openTabs.value, ...back]);
      os.notify(tr('draftRestored', { n: back.length }), '', { type: 'info' });
    }

    for (const draft of orphans) {
      // An orphan whose entry still exists, or that is blank, is removed without asking.
      const isLost = draft.state === 'edit' && !found.has(draft.id) && !isBlankDraft(draft);
      // Awaiting each one shows a single question at a time. If a save throws, the loop ends and
      // the remaining orphans stay stored.
      if (isLost) await offerLost(kb, draft);
      else await drafts.remove(kb, draft);
    }
  };
}
