import { computed, type InjectionKey, type Ref, shallowRef, watch } from 'vue';
import type { Entry } from '../../../src/common/knowledge/entry.ts';
import { entryPreviewStyle, type PreviewStyle } from '../../../src/common/knowledge/official-doc.ts';
import type { MarkdownEditorHandle } from '../../../web/office/markdown/editor/contract.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { downloadBlob } from '../../../web/widgets/download-link.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { type Closable, settleUnsaved } from '../closing/settle-unsaved.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { hasOwnBody } from '../entries/kinds.ts';
import { createPaper } from '../paper/paper.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { BrowsePort } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { DocumentPage } from '../window/views.ts';
import { noteDownloadName } from './download-note.ts';
import { createFind } from './find.ts';
import { createPaperImport, type Paper as ImportedPaper } from './import-paper.ts';
import type { OnScreen } from './on-screen.ts';
import type { OpenDocuments } from './open-documents.ts';
import type { OpenedDocument } from './opened-document.ts';
import { createReading } from './reading.ts';
import { createRenaming } from './renaming.ts';
import { importAnew, saveAnew, saveDocument } from './saving.ts';
import type { Show } from './show.ts';
import { createSidePanel } from './side-panel.ts';

export type EditorApi = ReturnType<typeof createEditorApi>;
export const EDITOR: InjectionKey<EditorApi> = Symbol('editor controller');

/** How long the bar says that a document was saved. */
const SAVED_FLASH_MS = 2000;

/** What the documents need of browsing. */
export const BROWSE_OPERATIONS = [
  'refreshTree',
  'patchTreeEntry',
  'jumpTo',
  'findMeta',
  'showList',
  'openTagList',
] as const satisfies (keyof BrowsePort)[];

interface Context {
  os: Os;
  tr: Tr;
  state: Pick<WindowState, 'kbs' | 'kbId' | 'editing' | 'tab'>;
  onScreen: OnScreen;
  documents: OpenDocuments;
  show: Show;
  api: KnowledgeApi;
  browse: Pick<BrowsePort, (typeof BROWSE_OPERATIONS)[number]>;
  run: Running['run'];
}

/** Reading and editing the open document. */
export function createEditorApi({ os, tr, state, onScreen, documents, show, api, browse, run }: Context) {
  const { document } = onScreen;
  /** The one Markdown editor of the window, once it is there. */
  const bodyEditor = shallowRef<MarkdownEditorHandle | null>(null);
  const reading = createReading({ document, kbs: state.kbs });
  const paper = createPaper(os.storage);
  const panel = createSidePanel(os.storage);
  const find = createFind({ document, editor: bodyEditor, canEdit: reading.canEdit });
  const renaming = createRenaming({ api, documents, browse });

  const commitTitle = (renamed: OpenedDocument) => run(() => renaming.commitTitle(renamed));
  // It was typed when the page went away, or while there was no connection.
  watch(document, (shown) => {
    if (shown && reading.canEdit.value && shown.form.title.trim() !== shown.entry.title) void commitTitle(shown);
  });

  /** A note shows its text, which can be typed in. */
  const isWriting = computed(() => reading.canEdit.value && !reading.file.value && state.tab.value === 'content');
  watch(isWriting, (writing) => (state.editing.value = writing), { immediate: true });

  /** Where the text of a deleted document is saved: in its base, or in another when that is gone, too. */
  function refugeOf({ kb }: OpenedDocument): string {
    const { value: kbs } = state.kbs;
    return kbs.some(({ id }) => id === kb) ? kb : (kbs[0]?.id ?? kb);
  }

  /** Asks anew for files, as one can be saved at its address, and would be lost there, before the window hears of it. */
  async function isDeleted(saved: OpenedDocument): Promise<boolean> {
    if (!saved.isGone && !hasOwnBody(saved.entry)) {
      const found = await api.entryMetas(saved.kb, [saved.id]).catch(() => null);
      if (found?.length === 0) saved.isGone = true;
    }
    return saved.isGone;
  }

  /** Saves text, properties and what an editor of its own holds. A failure rejects. */
  async function store(saved: OpenedDocument, { keepsVersion = false } = {}): Promise<boolean> {
    const { ownEditor } = saved;
    if (await isDeleted(saved)) return (await saveAnew(saved, { api, os, into: refugeOf(saved) })) !== null;
    if (ownEditor?.dirty && !(await ownEditor.save())) return false;
    const isClean = !saved.dirty || (await saveDocument(saved, { api, os, tr, keepsVersion }));
    if (isClean) flashSaved(saved);
    void run(browse.refreshTree);
    return isClean;
  }

  const justSaved = shallowRef<OpenedDocument | null>(null);
  const flash = createTimer(SAVED_FLASH_MS);
  function flashSaved(saved: OpenedDocument): void {
    justSaved.value = saved;
    flash.restart(() => (justSaved.value = null));
  }

  const save = async (saved: OpenedDocument): Promise<boolean> => (await run(() => store(saved))) ?? false;

  /** Shows the new document that takes the place of a deleted one. */
  async function goOnAnew(saved: OpenedDocument, make: typeof saveAnew): Promise<boolean> {
    const into = refugeOf(saved);
    const successor = await run(() => make(saved, { api, os, into }));
    if (successor) await browse.jumpTo(into, successor.id);
    return !!successor;
  }

  const closableOf = (closing: OpenedDocument): Closable => ({
    key: closing.key,
    title: closing.form.title || closing.entry.title,
    unsaved: isUnsaved(closing),
    isGone: closing.isGone,
    save: () => store(closing),
    async discard() {
      await closing.ownEditor?.discard();
      closing.revert();
    },
  });

  function settle(leaving: readonly OpenedDocument[]): Promise<boolean> {
    // A title that is being typed is not reported yet.
    for (const { reportTyping } of leaving) reportTyping?.();
    return settleUnsaved(leaving.map(closableOf), { os, tr });
  }

  /** Turns to another page of the document. The others show and change what is stored, so nothing may be unsaved. */
  async function openPage(next: DocumentPage): Promise<boolean> {
    const turned = document.value;
    if (!turned || (next !== 'content' && !(await settle([turned])))) return false;
    return show(async () => (document.value === turned ? { document: turned, page: next } : null));
  }
  /** From where the page on show was opened. */
  let pageBefore: DocumentPage = 'content';

  /** Puts the keyboard into the text; false when there is none to be typed in. */
  function write(): boolean {
    if (!isWriting.value || !bodyEditor.value) return false;
    bodyEditor.value.focus();
    return true;
  }

  /** The new note that is to get the keyboard, while its editor isn't there yet. */
  const begun = shallowRef<OpenedDocument | null>(null);
  watch(
    [begun, document, isWriting, bodyEditor],
    () => {
      if (begun.value && (begun.value !== document.value || write())) begun.value = null;
    },
    { flush: 'post' },
  );

  /** Shows a document in a layout of its own. When that can't be stored, it goes back to the one that it had. */
  async function setEntryPreviewStyle(picked: OpenedDocument, layout: string): Promise<void> {
    const { kb, id } = picked;
    const before = entryPreviewStyle(picked.entry.previewStyle);
    const previewStyle = entryPreviewStyle(layout);
    if (previewStyle === before) return;
    picked.take(withStyle(picked.entry, previewStyle));
    if (picked.isNew || !reading.canEditProps.value) return;
    const call = { action: 'update', target: 'entry', kb, id, previewStyle } as const;
    const send = async () => {
      try {
        await api.inv(call);
      } catch (error) {
        // Another may have been picked meanwhile.
        if (picked.entry.previewStyle === previewStyle) picked.take(withStyle(picked.entry, before));
        throw error;
      }
    };
    await run(() => picked.exchange(send));
  }

  const applyImportedPaper = createPaperImport({ os, tr, api, browse, store });

  return {
    ...onScreen,
    ...renaming,
    /** Stores the title that stands in a document's form. */
    commitTitle,
    setEntryPreviewStyle,
    api,
    browse,
    /** The present title of an entry, as far as the window knows it. */
    titleOf: (id: string) => browse.findMeta(id)?.title,
    page: state.tab,
    reading,
    paper,
    panel,
    find,
    write,
    /** Puts the keyboard into the document on screen, which has just been made, as soon as it can be written in. */
    begin: () => void (begun.value = document.value),
    bodyEditor,
    isWriting,
    documents,
    justSaved: justSaved as Readonly<Ref<OpenedDocument | null>>,
    save,

    /** Saves the document on screen. True as well when there is nothing to save. */
    async saveEntry(): Promise<boolean> {
      const saved = document.value;
      // A title that is being typed is not reported yet.
      saved?.reportTyping?.();
      if (!saved || !isUnsaved(saved)) return true;
      return (await isDeleted(saved)) ? goOnAnew(saved, saveAnew) : save(saved);
    },

    /** The same for a file that was saved in its own editor: when its document was deleted, a new one is made of it. */
    async afterOwnSave(saved: OpenedDocument): Promise<void> {
      if (await isDeleted(saved)) await goOnAnew(saved, importAnew);
    },

    /**
     * Asks what is to become of the unsaved work in these documents, and sees to it. False when they have to stay open.
     * Whoever closes them calls `documents.close` afterwards.
     */
    settleUnsaved: settle,

    /** Drops what is unsaved in a base that the user has deleted. */
    async dropUnsaved(kb: string): Promise<void> {
      const lost = documents.all().filter((document) => document.kb === kb && isUnsaved(document));
      for (const document of lost) await closableOf(document).discard();
    },

    openPage,

    /** Opens a page beside the content. Asked for again, it gives back the one before. */
    togglePage(asked: DocumentPage): Promise<boolean> {
      const { value: shown } = state.tab;
      if (shown === asked) return openPage(pageBefore === asked ? 'content' : pageBefore);
      pageBefore = shown;
      return openPage(asked);
    },

    /** Puts a text from a chat into the open note, or makes a new one of it. False when the user cancelled. */
    importPaper: (imported: ImportedPaper, kb = state.kbId.value, target = document.value) =>
      applyImportedPaper(imported, kb, target),

    async revertEdit(): Promise<void> {
      const reverted = document.value;
      if (reverted?.dirty && (await os.confirm(tr('discardConfirm')))) reverted.revert();
    },

    downloadNote(): void {
      const { title = '', body = '' } = document.value?.entry ?? {};
      downloadBlob(new Blob([body], { type: 'text/markdown;charset=utf-8' }), noteDownloadName(title));
    },

    /** What a writing assistant has to know of the document that a passage belongs to. */
    writingContext: computed(() => {
      const { title, summary, tags } = onScreen.form;
      const { issuer, docNumber, recipients } = reading.official.value;
      const official = Object.fromEntries(
        Object.entries({ issuer, docNumber, recipients }).filter(([, value]) => value !== ''),
      );
      return { style: reading.style.value, title, summary, tags, ...official };
    }),

    restore: () => Promise.all([paper.restore(), panel.restore()]),
  };
}

/** Without a style of its own, a document follows its base. */
const withStyle = ({ previewStyle: _, ...entry }: Entry, previewStyle: PreviewStyle | ''): Entry => ({
  ...entry,
  ...(previewStyle && { previewStyle }),
});

/** For the dot in the document's tab, and for all that asks before it goes. */
export const isUnsaved = ({ dirty, ownEditor }: OpenedDocument) => dirty || (ownEditor?.dirty ?? false);
