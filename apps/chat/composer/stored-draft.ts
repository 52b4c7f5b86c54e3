import { onScopeDispose, watch } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { chatDraftId, draftTextAfterVoice, newChatDraftId } from '../../../web/chat/drafts.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import type { ChatWindowState } from '../window/session.ts';
import type { ComposerFields } from './fields.ts';
import { isPrefilled } from './prefill.ts';

const WRITE_DELAY_MS = 200;

/** The dictation that is running, as one window sees it. */
interface Dictation {
  draftId: string;
  /** The composer's text from before it began. */
  base: string;
  /** What has been recognised so far, if it is spoken into this composer. */
  heard: string;
}

export type StoredDraft = ReturnType<typeof createStoredDraft>;

/** Keeps the composer's text in the browser's storage, where it outlives the window and the page. */
export function createStoredDraft(
  { os, win }: Pick<Shell, 'os' | 'win'>,
  state: Pick<ChatWindowState, 'sid' | 'readonly'>,
  { content, composerEl }: Pick<ComposerFields, 'content' | 'composerEl'>,
  /** Nothing has been said in the window's chat yet. */
  isNew: () => boolean,
) {
  const { read, write } = os.composerDraft;
  const timer = createTimer(WRITE_DELAY_MS);
  const draftId = () => (isNew() ? asText(win.options.newDraft) : chatDraftId(state.sid));
  let dictation: Dictation | undefined;
  let muted = false;

  /**
   * A chat without a word is in no list, so a draft kept under its id could not be found again. Instead, what a
   * closed window has left goes to the next new chat.
   */
  function takePlace(purpose: 'go on' | 'begin'): void {
    const others = os.state.windows.filter(({ id }) => id !== win.id);
    win.options.newDraft = newChatDraftId(others, read, purpose);
  }
  if (isNew()) takePlace(isPrefilled(win.options) ? 'begin' : 'go on');
  watch(
    isNew,
    (begins) => {
      if (begins) takePlace(content.input ? 'begin' : 'go on');
      else delete win.options.newDraft;
    },
    { flush: 'sync' },
  );

  /** The draft as this window has last read or stored it. Others may have gone on writing it since, or have sent it. */
  let known = read(draftId());

  function writeChatDraft(id: string, text: string): void {
    if (id === draftId()) known = text;
    write(id, text);
  }

  function writeNow(): void {
    timer.cancel();
    if (dictation) writeChatDraft(dictation.draftId, dictation.base + dictation.heard);
    if (dictation?.draftId !== draftId() && !state.readonly) writeChatDraft(draftId(), content.input);
  }

  /** That a composer was emptied has been stored at once, and what is there by now comes from another window. */
  function leaveDraft(): void {
    if (dictation || (content.input && content.input !== known)) writeNow();
  }

  function scheduleChatDraft(): void {
    timer.restart(writeNow);
  }

  function flushChatDraft(): void {
    if (timer.pending()) writeNow();
  }

  // Synchronous, so that both see `muted` for exactly the changes that were made under it.
  watch(
    () => content.input,
    (input) => {
      if (muted || dictation?.draftId === draftId() || (input === known && !timer.pending())) return;
      if (input) scheduleChatDraft();
      else writeNow();
    },
    { flush: 'sync' },
  );
  watch(
    draftId,
    (id, before) => {
      known = read(id);
      if (muted) return;
      if (dictation?.draftId === before) dictation.draftId = id;
      const left = content.input ? '' : read(id);
      writeChatDraft(before, '');
      if (left) content.input = left;
      else writeNow();
    },
    { flush: 'sync' },
  );

  function followDictation(heard: string | null): void {
    if (heard === null) return endDictation();
    if (!dictation && !state.readonly) dictation = { draftId: draftId(), base: content.input, heard: '' };
    if (!dictation) return;
    if (os.voice.targets(composerEl.value?.el())) dictation.heard = heard;
    if (heard) scheduleChatDraft();
    else writeNow();
  }

  /** A cancelled dictation leaves the stored draft as it was before, though its words stay in the composer. */
  function endDictation(): void {
    if (!dictation) return;
    const { draftId: id, base, heard } = dictation;
    dictation = undefined;
    if (id !== draftId()) flushChatDraft();
    timer.cancel();
    const spoken = id === draftId() ? content.input : base + heard;
    writeChatDraft(id, draftTextAfterVoice(base, spoken, os.state.voiceClose));
  }

  watch(() => os.state.voice && os.state.voice.text + os.state.voice.partial, followDictation);
  useListener(window, 'pagehide', flushChatDraft);
  // The timer is cancelled by a disposal that was registered earlier, so it no longer tells what is unsaved.
  onScopeDispose(leaveDraft);

  return {
    draftId,
    readChatDraft: (): string => read(draftId()),
    knownDraft: (): string => known,

    /** Stores the text of the session that is left, and nothing of what `move` then does to the composer. */
    mutedDuring(move: () => void): void {
      if (dictation?.draftId === draftId()) content.input = dictation.base + dictation.heard;
      leaveDraft();
      muted = true;
      try {
        move();
      } finally {
        muted = false;
      }
    },
  };
}
