import { computed, ref } from 'vue';
import { asList, asRecord, asText, isRecord, parseJson } from '../../../src/common/json.ts';
import type { MentionItem } from '../../../src/common/mention.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import {
  type DraggedEntry,
  OSTREL_APP_MIME,
  OSTREL_ENTRIES_MIME,
  OSTREL_ENTRY_MIME,
  parseAppDragData,
  parseEntriesDragData,
} from '../../../web/chat/entry/drag-payloads.ts';
import { makeComposeFile } from '../../../web/chat/wire/compose-file.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import type { ChatWindowState } from '../window/session.ts';
import type { Attachments } from './attachments.ts';
import type { ComposerFields } from './fields.ts';

export const QUEUE_MIME = 'application/x-ostrel-queue';
const KNOWLEDGE_MIME = 'application/x-ostrel-kb';
const ENTRY_TYPES = [KNOWLEDGE_MIME, OSTREL_ENTRIES_MIME, OSTREL_ENTRY_MIME];

const DROP_HINTS = { app: 'dropToCiteApp', entry: 'dropToAsk', file: 'dropToUpload' } as const;

export function chatDropKind(types: readonly string[] = []): 'queue' | keyof typeof DROP_HINTS {
  if (types.includes(QUEUE_MIME)) return 'queue';
  if (types.includes(OSTREL_APP_MIME)) return 'app';
  return ENTRY_TYPES.some((type) => types.includes(type)) ? 'entry' : 'file';
}

/** The entries among what was dragged out of the knowledge app's tree. */
export function chatKnowledgeMentions(payload: string): MentionItem[] {
  const { items } = asRecord(parseJson(payload));
  return asList(items)
    .filter(isRecord)
    .flatMap((item) => {
      const id = asText(item.id).trim();
      if (item.kind !== 'entry' || !id) return [];
      const label = asText(item.title) || asText(item.label) || id;
      return { kind: 'entry', id, label, path: asText(item.path), kb: asText(item.kb), hint: '' };
    });
}

/** Makes the whole chat area a place to drop files, folders, apps and knowledge entries. */
export function createDrops({ t }: Shell, state: ChatWindowState, fields: ComposerFields, attachments: Attachments) {
  /** Counts the elements entered and not yet left, since each of them reports for itself. */
  const dragOver = ref(0);
  const dragKind = ref<keyof typeof DROP_HINTS>('file');
  const clearMask = () => void (dragOver.value = 0);
  const kindOf = (event: DragEvent) => chatDropKind(event.dataTransfer?.types);
  const isQueueDrag = (event: DragEvent) => kindOf(event) === 'queue';

  function onDragOver(event: DragEvent): void {
    const kind = kindOf(event);
    if (kind === 'queue') return;
    event.preventDefault();
    dragKind.value = kind;
    if (event.dataTransfer) event.dataTransfer.dropEffect = state.readonly ? 'none' : 'copy';
  }

  function onDragEnter(event: DragEvent): void {
    if (!isQueueDrag(event)) dragOver.value++;
    onDragOver(event);
  }

  function onDragLeave(event: DragEvent): void {
    if (!isQueueDrag(event)) dragOver.value = Math.max(0, dragOver.value - 1);
  }

  function mention(entries: readonly MentionItem[]): void {
    for (const entry of entries) {
      const known = fields.composerEl.value
        ?.getDocument()
        .mentions.some(({ kind, id }) => kind === entry.kind && id === entry.id);
      if (!known) fields.composerEl.value?.insertMention(entry);
    }
    fields.focusInputEnd();
  }

  /** Files that lie in the workspace already. */
  function ask(entries: readonly DraggedEntry[]): void {
    attachments.addPendingFiles(
      entries.map(({ path, dir }) => makeComposeFile(path, '', 0, 'ask', dir ? false : null)),
    );
    fields.focusInputEnd();
  }

  async function onDrop(event: DragEvent): Promise<void> {
    event.preventDefault();
    // The desktop underneath would take the same files again.
    event.stopPropagation();
    const transfer = event.dataTransfer;
    if (!transfer || isQueueDrag(event) || state.readonly) return;

    const app = parseAppDragData(transfer);
    if (app) return attachments.addPendingApp(app);
    if (kindOf(event) === 'entry') {
      const entries = chatKnowledgeMentions(transfer.getData(KNOWLEDGE_MIME) || transfer.getData('text/plain'));
      if (entries.length > 0) return mention(entries);
      const files = parseEntriesDragData(transfer);
      if (files.length > 0) return ask(files);
    }
    // Read now: the browser empties the transfer once the event has been handled.
    const files = [...transfer.files];
    if (!(await fields.composerEl.value?.ingestDrop(transfer)) && files.length > 0)
      await attachments.uploadFiles(files);
  }

  // A drag that ends outside the page, or by Escape, never leaves the elements that it entered.
  useListener(window, 'keydown', ({ key }) => key === 'Escape' && clearMask());
  useListener(window, 'dragleave', ({ relatedTarget, clientX: x, clientY: y }) => {
    if (!relatedTarget && (x <= 0 || y <= 0 || x >= innerWidth || y >= innerHeight)) clearMask();
  });

  return {
    /** Empty unless something is being dragged over the window. */
    dropHintText: computed(() => (dragOver.value > 0 && !state.readonly ? t(DROP_HINTS[dragKind.value]) : '')),
    onDragEnter,
    onDragOver,
    onDragLeave,
    onDrop,
    onDropCapture: clearMask,
  };
}
