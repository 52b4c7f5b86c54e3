import { computed, ref, shallowRef, watch } from 'vue';
import { collectComposeRefs, type ComposeFile, composeDisplayText } from '../../../src/common/compose-refs.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { ComposeDoc } from '../../../web/chat/composer/contract.ts';
import { type ChatItem, lastQuestion, type UserItem } from '../../../web/chat/turn/items.ts';
import { makeComposeFile } from '../../../web/chat/wire/compose-file.ts';
import type { UserMessage } from '../../../web/chat/wire/parse.ts';
import type { MessageTexts } from '../../../web/chat/conversation/message.ts';
import { createUploader } from '../composer/uploads.ts';
import type { Session } from '../window/session.ts';
import { userMsgView } from './user-view.ts';

/** The server may wait a minute for a running turn to stop. */
const EDIT_RPC_MS = 70_000;

/** Empty while the last question is an echo without an id. */
export function lastUserMessageId(items: readonly ChatItem[]): string {
  return lastQuestion(items)?.id ?? '';
}

export function userAskEditable({ text, apps, files }: UserMessage): boolean {
  return apps.length === 0 && !files.some((file) => file.kind === 'ask') && !!text.trim();
}

/** An older message gains markers merely by passing through the edit box, which is no change. */
function userEditUnchanged(next: string, stored: string, restored: string): boolean {
  return next === stored.trim() || next === restored.trim();
}

type OpenEdit = ComposeDoc & { files: ComposeFile[] };

/** Keeps what is being edited, by the question's id, over a look at another chat and a reload of the page. */
const keptEdits = {
  key: (id: string) => `ostrel.edit:${id}`,
  get(id: string): OpenEdit | null {
    const kept = sessionStorage.getItem(this.key(id));
    return kept === null ? null : (JSON.parse(kept) as OpenEdit);
  },
  set(id: string, edit: OpenEdit): void {
    sessionStorage.setItem(this.key(id), JSON.stringify(edit));
  },
  drop(id: string): void {
    sessionStorage.removeItem(this.key(id));
  },
};

export type QuestionEdit = ReturnType<typeof createQuestionEdit>;

/** Lets the user rewrite their last question; the server then runs the session again from there. */
export function createQuestionEdit(shell: Shell, session: Session) {
  const { os, t } = shell;
  const { state, items } = session;
  /** The id of the question that is open for editing, or empty. */
  const editId = ref('');
  const editDraft = ref('');
  const editMentions = shallowRef<ComposeDoc['mentions']>([]);
  const editFiles = shallowRef<ComposeFile[]>([]);
  const committing = ref(false);
  const uploader = createUploader(shell, session, (file) => (editFiles.value = [...editFiles.value, file]));

  const lastId = computed(() => lastUserMessageId(items));
  const editCanSend = computed(
    () =>
      editId.value === lastId.value && !committing.value && (!!editDraft.value.trim() || editFiles.value.length > 0),
  );

  function canEditItem(item: UserItem): boolean {
    return !!item.id && item.id === lastId.value && !state.readonly && userAskEditable(userMsgView(os, item));
  }

  /** The question as the edit box first shows it. With markers, its text says everything. */
  function restored(item: UserItem): OpenEdit {
    const { inline, text, mentions, files } = userMsgView(os, item);
    if (inline) return { text: item.content, mentions: [], files: [] };
    const uploads = files.map(({ path, name, size, isImage }) => makeComposeFile(path, name, size, 'upload', isImage));
    return { text, mentions: [...mentions], files: uploads };
  }

  function startUserEdit(item: UserItem): void {
    if (!canEditItem(item)) return;
    openEdit(item.id, restored(item));
  }

  function openEdit(id: string, { text, mentions, files }: OpenEdit): void {
    editDraft.value = text;
    editMentions.value = mentions;
    editFiles.value = files;
    editId.value = id;
  }

  function closeBox(): void {
    editId.value = editDraft.value = '';
    editFiles.value = [];
  }

  function cancelUserEdit(): void {
    keptEdits.drop(editId.value);
    closeBox();
  }

  watch([editId, editDraft, editMentions, editFiles], ([id, text, mentions, files]) => {
    if (id) keptEdits.set(id, { text, mentions, files });
  });
  session.onLeave(closeBox);
  watch(lastId, (id) => {
    const edit = keptEdits.get(id);
    if (edit && !editId.value) openEdit(id, edit);
  });

  const restoredEditDisplay = (item: UserItem) => composeDisplayText(restored(item));

  function editPayload({ text, mentions }: ComposeDoc): MessageTexts {
    const message = { text, mentions, files: editFiles.value };
    const wire = os.composeWireText({ ...message, multiLead: message.files.length > 1 }).trim();
    const prompt = os.prependDirDraft(wire, collectComposeRefs(message).files).trim();
    return { content: composeDisplayText(message).trim(), prompt };
  }

  /** After a failure the box stays open, so that its text is not lost. */
  async function commitUserEdit(item: UserItem, doc: ComposeDoc): Promise<void> {
    if (item.id !== editId.value || committing.value) return;
    if (state.readonly) return cancelUserEdit();
    if (!canEditItem(item)) return shell.notifyFailure(t('msgEditStale'));

    const { content, prompt } = editPayload(doc);
    if (!content) return;
    if (userEditUnchanged(content, item.content, restoredEditDisplay(item))) return cancelUserEdit();

    committing.value = true;
    await shell.attempt(async () => {
      const question = { sid: state.sid, content, prompt, messageId: item.id };
      await shell.request('session_edit', question, { timeoutMs: EDIT_RPC_MS, fallback: t('msgEditFailed') });
      keptEdits.drop(item.id);
      if (editId.value === item.id) closeBox();
    });
    committing.value = false;
  }

  return {
    editId,
    editDraft,
    editMentions,
    editFiles,
    editCanSend,
    canEditItem,
    startUserEdit,
    cancelUserEdit,
    commitUserEdit,
    editUploading: uploader.uploading,
    uploadEditFiles: uploader.uploadFiles,
  };
}
