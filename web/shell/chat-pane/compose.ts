// The unsent message. One is live, in the composer; every other tab keeps a snapshot of its own.

import { computed, onBeforeUnmount, reactive, watch } from 'vue';
import { formatRefMarker, MENTION_MARKER_KINDS, parseRefMarkers } from '../../../src/common/ref-markers.ts';
import type { ComposerPin } from '../../chat/composer/contract.ts';
import { readComposerDraft, writeComposerDraft } from '../../chat/drafts.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { contextPin, samePin, scopePin } from './context-items.ts';
import type { ChatContextItem, ComposeRecord } from './window-fields.ts';

const DRAFT_SAVE_MS = 400;

export type ComposeSnapshot = ComposeRecord & { context: ChatContextItem[] };

interface Owner {
  bucket: string;
  compose?: ComposeSnapshot;
}

const emptyRecord = (): ComposeRecord => ({ draft: '', mentions: [], pending: [], scope: null });

/** The words and mentions of a draft, whose text also holds the markers of its files and pins. */
function withoutAttachments(draft: string): string {
  const kept = parseRefMarkers(draft).parts.filter(
    (part) => part.type === 'text' || MENTION_MARKER_KINDS.has(part.kind),
  );
  return kept.map((part) => (part.type === 'text' ? part.text : formatRefMarker(part))).join('');
}

export type PaneCompose = ReturnType<typeof usePaneCompose>;

export function usePaneCompose(win: WindowRecord) {
  const own = reactive(emptyRecord());
  const live = computed(() => win.kbCompose ?? own);
  const context = computed({ get: () => win.chatContext ?? [], set: (items) => (win.chatContext = items) });
  let owner: Owner | undefined;

  /** Writing takes away the context items, and the scope, whose chips are gone. */
  const pickPins = computed({
    get(): ComposerPin[] {
      const pins = [scopePin(live.value.scope), ...context.value.map(contextPin)].filter((pin) => pin !== null);
      return pins.filter((pin, index) => pins.findIndex((other) => samePin(other, pin)) === index);
    },
    set(pins) {
      const isKept = (pin: ComposerPin | null) => pins.some((kept) => samePin(pin, kept));
      if (!isKept(scopePin(live.value.scope))) live.value.scope = null;
      context.value = context.value.filter((item) => isKept(contextPin(item)));
    },
  });

  function readPickCompose(): ComposeSnapshot {
    const { draft, mentions, pending, scope } = live.value;
    return { draft, mentions: [...mentions], pending: [...pending], scope, context: [...context.value] };
  }

  function writePickCompose(snapshot: Partial<ComposeSnapshot> = {}): void {
    const { context: items = [], ...record } = snapshot;
    Object.assign(live.value, emptyRecord(), record);
    context.value = items;
  }

  /** A new tab starts empty, but words typed for one knowledge base are carried over to the next. */
  function bindPickCompose(tab: Owner, { fresh = false } = {}): void {
    const previous = owner;
    owner = tab;
    if (!previous || previous === tab) return;
    const { draft, mentions } = (previous.compose = readPickCompose());
    writePickCompose(
      tab.compose ?? (fresh || tab.bucket === previous.bucket ? {} : { draft: withoutAttachments(draft), mentions }),
    );
  }

  /** The last tab has gone, and its unsent message with it. */
  function release(): void {
    owner = undefined;
    writePickCompose();
  }

  return { live, context, release, pickPins, writePickCompose, bindPickCompose };
}

/** Keeps the live draft across a reload. The windows of one app share the place. */
export function useStoredDraft(win: WindowRecord, { live }: PaneCompose) {
  const key = `pane:${win.appId}`;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush(): void {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    writeComposerDraft(localStorage, key, live.value.draft);
  }

  watch(
    () => live.value.draft,
    () => {
      clearTimeout(timer);
      timer = setTimeout(flush, DRAFT_SAVE_MS);
    },
  );
  addEventListener('pagehide', flush);
  onBeforeUnmount(() => {
    removeEventListener('pagehide', flush);
    flush();
  });

  return { restorePickDraft: () => void (live.value.draft ||= readComposerDraft(localStorage, key)) };
}
