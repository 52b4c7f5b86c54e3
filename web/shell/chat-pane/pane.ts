// A conversation with the agent inside an app's window. It lives exactly as long as the window does.

import { computed, inject, type InjectionKey, nextTick, provide, ref, shallowRef, watch } from 'vue';
import { isRecord } from '../../../src/common/json.ts';
import type { ComposerHandle, SubmittedMessage } from '../../chat/composer/contract.ts';
import { pickLead } from '../../chat/picks.ts';
import { runGuarded } from '../../core/guarded.ts';
import { t } from '../../core/i18n/translate.ts';
import { deliverSelectionQuote } from '../../core/quotes/delivery.ts';
import type { ChatContextInput, WindowRecord } from '../../core/records/window.ts';
import { findApp, store } from '../../core/store.ts';
import { holdLayout } from '../../core/windows/layout-hold.ts';
import { notify } from '../../services/notices/notify.ts';
import { storageFor } from '../../services/storage.ts';
import type { Frame } from '../frame/frame.ts';
import { revealWinPick } from '../picking/inspection.ts';
import { usePaneCompose, useStoredDraft } from './compose.ts';
import { isQuote, toContextItem, withContextItem } from './context-items.ts';
import { clampPickChatWidth, usePaneGeometry } from './geometry.ts';
import { usePaneIntake } from './intake.ts';
import { usePaneModel } from './model.ts';
import { elementsOf, hasMessage, outgoingMessage } from './outgoing.ts';
import { usePaneTabs } from './tabs.ts';
import { asksItself } from './window-fields.ts';

export type Pane = ReturnType<typeof createPane>;

const PANE: InjectionKey<Pane> = Symbol('chat pane');

/** Gives the window its `addToChat`, and a pane when its app asks for one. Call it in the window's set-up. */
export function providePane(frame: Frame): Pane | null {
  const { win } = frame;
  const pane = win.appId !== 'chat' && findApp(win.appId)?.pickChat ? createPane(frame) : null;
  if (pane) provide(PANE, pane);

  win.addToChat = (given, options) => {
    const input: ChatContextInput = isRecord(given) ? given : { text: String(given ?? '') };
    return offerToChatWindow(win, input) || !!pane?.addToChat(input, options);
  };
  return pane;
}

export function usePane(): Pane {
  const pane = inject(PANE);
  if (!pane) throw new Error('A part of the chat pane was used in a window without one');
  return pane;
}

/** What is quoted in a chat or a preview belongs in a chat window. */
function offerToChatWindow({ id, appId, options }: WindowRecord, input: ChatContextInput): boolean {
  if (!isQuote(input) || (appId !== 'chat' && appId !== 'preview')) return false;
  return deliverSelectionQuote(String(input.text ?? ''), { currentWinId: id, fromChatWinId: options.fromChatWinId }).ok;
}

/** The window stays hidden until then, so whatever waits for it delays nothing. */
function mounted(win: WindowRecord): Promise<unknown> {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  watch(
    () => win.cleanup,
    (cleanup) => cleanup && resolve(cleanup),
    { immediate: true },
  );
  return promise;
}

function createPane({ win, body }: Frame) {
  const storage = storageFor(win.appId);
  const composer = shallowRef<ComposerHandle | null>(null);
  const questionsOpen = ref(false);

  const geometry = usePaneGeometry(win, body);
  const compose = usePaneCompose(win);
  const tabs = usePaneTabs(win, compose, () => win.pickChatWide || setOpen(false));
  const model = usePaneModel(win, tabs);
  const intake = usePaneIntake(win, compose, tabs, composer);
  const { restorePickDraft } = useStoredDraft(win, compose);

  /** A preference that is not stored only costs the user a click the next time. */
  const remember = (key: string, value: unknown) => void storage.set(key, value).catch(() => {});
  const focusComposer = () => void nextTick(() => composer.value?.focus());

  function setOpen(open: boolean): void {
    win.pickChatOpen = open;
    remember('pickChatOpen', open);
    if (open) tabs.ensurePickChat();
    if (open) focusComposer();
  }

  /** An app may hold the pane open, or leave no room for it. */
  const canToggle = computed(() => !win.dashOn && !(win.pickChatWide && win.pickChatOpen));

  function togglePickChat(): void {
    if (!canToggle.value) return;
    if (!win.pickChatOpen) runGuarded('[kbFocusAsk]', win.kbFocusAsk);
    setOpen(!win.pickChatOpen);
  }

  /** Gives way to what the conversation has opened in this window, where the pane would cover it. */
  function makeWay(): void {
    if (!asksItself(win)) return;
    geometry.full.value = false;
    if (geometry.floats.value) win.pickChatOpen = false;
  }

  function addToChat(input: ChatContextInput, { open = true } = {}): boolean {
    const item = toContextItem(input);
    if (!item) return false;
    // First, since a new tab begins with an empty composer.
    if (open) setOpen(true);
    compose.context.value = withContextItem(compose.context.value, item);
    return true;
  }

  const composition = computed(() => {
    const { draft, mentions, pending } = compose.live.value;
    return { text: draft.trim(), mentions, files: pending, context: compose.context.value };
  });
  const canSend = computed(() => !intake.uploading.value && hasMessage(composition.value));

  function sendPickChat(message: SubmittedMessage): void {
    const { session } = tabs.ensurePickChat();
    if (session.busy) return;
    // The message stays in the composer, to be sent when the connection is back.
    if (!store.connected) return void notify(t('connectionLost'), '', { type: 'warn' });
    revealWinPick(win, null);

    if (win.kbSendAsk) {
      const lead = pickLead(elementsOf(compose.context.value));
      compose.context.value = compose.context.value.filter(({ kind }) => kind !== 'element');
      runGuarded('[kbSendAsk]', win.kbSendAsk, { ...message, lead, chat: session, model: model.value || undefined });
      return;
    }
    const { prompt, display } = outgoingMessage(composition.value, win.pickContext);
    compose.writePickCompose();
    // The session shows the failure in the conversation.
    session.ask(prompt, { echo: display }).catch((error: unknown) => console.warn('[chat pane]', error));
  }

  async function loadPreferences(): Promise<void> {
    const read = (key: string) => storage.get(key).catch(() => null);
    const [open, width, side] = await Promise.all([read('pickChatOpen'), read('pickChatWidth'), read('pickChatSide')]);
    geometry.wantedWidth.value = clampPickChatWidth(width, win.w);
    win.pickChatSide ??= side === 'mid' ? side : 'end';
    if (open !== true) return;
    // An app that asks itself also opens the pane itself, once its own columns have settled.
    await mounted(win);
    if (!asksItself(win)) win.pickChatOpen = true;
  }
  void loadPreferences().finally(holdLayout(win));

  watch(
    () => win.pickChatOpen,
    (open) => {
      if (open) restorePickDraft();
      questionsOpen.value = win.pickHistOpen = false;
    },
  );

  return {
    win,
    composer,
    questionsOpen,
    geometry,
    compose,
    tabs,
    model,
    intake,
    canToggle,
    canSend,
    togglePickChat,
    makeWay,
    addToChat,
    sendPickChat,
    focusComposer,
    remember,
  };
}
