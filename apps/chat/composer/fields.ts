/*
 * Holds the message being written as one reactive object that the other composer parts read and
 * change. Snapshots take it out as a `ComposedMessage`, and applying such a message puts it back,
 * which is how drafts and waiting messages return to the composer. The handle of the input
 * component is kept beside it and may be null, so calls to it are optional.
 */
import { computed, nextTick, reactive, shallowRef } from 'vue';
import type { AppRef, ComposeFile } from '../../../src/common/compose-refs.ts';
import type { MentionItem } from '../../../src/common/mention.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { ComposerHandle } from '../../../web/chat/composer/contract.ts';
import { type ComposedMessage, type PendingPick, textMessage } from '../../../web/chat/conversation/message.ts';

export type ComposerFields = ReturnType<typeof createComposerFields>;

/** What the user is about to send. */
export function createComposerFields({ os }: Pick<Shell, 'os'>) {
  const composerEl = shallowRef<ComposerHandle | null>(null);
  const content = reactive({
    input: '',
    mentions: [] as MentionItem[],
    pendingFiles: [] as ComposeFile[],
    pendingPicks: [] as PendingPick[],
    pendingApps: [] as AppRef[],
    /** Takes the placeholder's place. */
    composeHint: '',
    multiLead: false,
  });

  const hasContent = computed(() => {
    const { input, mentions, pendingFiles, pendingApps, pendingPicks } = content;
    const attached = mentions.length + pendingFiles.length + pendingApps.length > 0;
    // Blanks do not count as text, and a pick counts only with a text or a path, not by its label
    // alone.
    return attached || !!input.trim() || pendingPicks.some((pick) => pick.text || pick.path);
  });

  // The lists are copied, so later changes to the composer's lists leave the snapshot as it was.
  // The hint is not part of it and must be saved separately.
  function snapshotComposer(): ComposedMessage {
    return {
      text: content.input,
      mentions: [...content.mentions],
      files: [...content.pendingFiles],
      picks: [...content.pendingPicks],
      apps: [...content.pendingApps],
      multiLead: content.multiLead,
    };
  }

  // Replaces everything, the hint included: a caller that passes none clears the old one.
  function applyComposer({ text, mentions, files, picks, apps, multiLead }: ComposedMessage, composeHint = ''): void {
    const lists = { pendingFiles: [...files], pendingPicks: [...picks], pendingApps: [...apps] };
    Object.assign(content, { input: text, mentions: [...mentions], composeHint, multiLead }, lists);
    // The component takes a new text by itself, but only a whole document keeps what the mentions know.
    if (mentions.length > 0) void nextTick(() => composerEl.value?.setDocument({ text, mentions }));
  }

  function clearComposer(): void {
    os.pick.reveal(null);
    composerEl.value?.closeMenu();
    applyComposer(textMessage());
  }

  // Waits for the next tick, so that a text set just before has been rendered when the focus
  // moves.
  function focusInputEnd(): void {
    void nextTick(() => composerEl.value?.focus());
  }

  return { composerEl, content, hasContent, snapshotComposer, applyComposer, clearComposer, focusInputEnd };
}
