import { computed, onScopeDispose } from 'vue';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import { plainRefText } from '../../../src/common/ref-markers.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { lastQuestion, type UserItem } from '../../../web/chat/turn/items.ts';
import type { Scrolling } from '../log/scrolling.ts';
import type { Binding } from '../window/binding.ts';
import type { Session } from '../window/session.ts';
import type { SidebarPort } from '../window/sidebar-port.ts';
import type { ComposerFields } from './fields.ts';
import { type ComposedMessage, type MessageTexts, messageTexts, textMessage } from './message.ts';
import { createSendQueue, type QueuedMessage } from './send-queue.ts';

const STUB_TITLE_MAX = 120;

export interface SendingParts {
  scrolling: Pick<Scrolling, 'scroll'>;
  sidebar: Pick<SidebarPort, 'stubOf' | 'touchSideStub'>;
  binding: Pick<Binding, 'phase' | 'attach'>;
  interrupt: () => void;
}

/** A message that is shown as sent although the server has not confirmed it. */
interface Dispatch {
  message: ComposedMessage;
  echo: UserItem;
  /** The id of the question before it. */
  follows: string | undefined;
}

export type Sending = ReturnType<typeof createSending>;

/** Sends the composer's messages, one for each turn. A message leaves the window only once the socket has taken it. */
export function createSending(
  { os, win, t }: Shell,
  session: Session,
  fields: ComposerFields,
  quoteText: Readonly<Record<string, string>>,
  { scrolling, sidebar, binding, interrupt }: SendingParts,
) {
  const { state, items, reducer } = session;
  const queue = createSendQueue();
  let lastDispatched: Dispatch | undefined;
  /** Goes out when the turn that it has stopped ends. */
  let pendingSendNow: QueuedMessage | undefined;
  /** The composer's content goes out once the window has joined its session, if that is idle. */
  let autoSend = win.options.autoSend === true;
  /** The user pressed send before the window had joined. */
  let submittedEarly = false;
  /** The turn that the queue waited for may have ended while the window was not listening. */
  let resumeQueueOnIdle = false;

  const composerReady = computed(() => !state.readonly && fields.hasContent.value);
  const textsOf = (message: ComposedMessage) => messageTexts(os, message, quoteText);

  function dispatchChat(message: ComposedMessage, { content, prompt }: MessageTexts): boolean {
    if (binding.phase.value !== 'shown') return false;
    if (!os.ws.send({ op: WS_OPS.chat, sid: state.sid, content, ...(prompt !== content && { prompt }) })) return false;
    state.busy = state.pendingDispatch = reducer.localEcho = true;
    const follows = lastQuestion(items)?.id;
    lastDispatched = { message, follows, echo: reducer.pushUser(content, nowIso(), 'web') };
    scrolling.scroll(true);

    const stub = sidebar.stubOf(state.sid);
    const lastUserMessage = plainRefText(content) || content;
    const displayTitle = stub?.displayTitle || lastUserMessage.split('\n', 1).join('').slice(0, STUB_TITLE_MAX);
    const messageCount = (stub?.messageCount ?? 0) + 1;
    sidebar.touchSideStub(state.sid, { busy: true, lastTime: nowIso(), lastUserMessage, displayTitle, messageCount });
    return true;
  }

  function sendMessage(): void {
    const message = fields.snapshotComposer();
    const texts = !state.readonly && textsOf(message);
    if (!texts) return;
    if (!os.state.connected) return void os.notify(t('sendOffline'), '', { type: 'warn' });
    if (binding.phase.value !== 'shown') {
      submittedEarly = true;
      if (binding.phase.value === 'failed') void binding.attach();
      return;
    }
    if (state.busy) queue.append(message);
    else if (!dispatchChat(message, texts)) return;
    fields.clearComposer();
    fields.focusInputEnd();
  }

  /** A message that has been edited down to nothing is dropped; one that cannot be sent goes back. */
  function dispatchQueued(message: QueuedMessage): void {
    const texts = textsOf(message);
    if (!texts || dispatchChat(message, texts)) return;
    queue.putFirst(message);
    resumeQueueOnIdle = true;
  }

  function flushSendQueue(): void {
    const next = !state.busy && !state.pendingDispatch && !state.readonly && queue.messages.shift();
    if (next) dispatchQueued(next);
  }

  /** A turn that the user stopped leaves the queue where it is. */
  function finishTurnQueue(aborted: boolean): void {
    const urgent = pendingSendNow;
    pendingSendNow = undefined;
    resumeQueueOnIdle = false;
    if (urgent) dispatchQueued(urgent);
    else if (!aborted) flushSendQueue();
  }

  function requeueSendNow(): void {
    if (pendingSendNow) queue.putFirst(pendingSendNow);
    pendingSendNow = undefined;
  }

  function sendNowQueued(index: number): void {
    const message = queue.messages[index];
    if (!message || state.readonly || !textsOf(message)) return;
    queue.removeQueued(index);
    if (!state.busy) return dispatchQueued(message);
    requeueSendNow();
    pendingSendNow = message;
    interrupt();
  }

  /** The composer's content, if it has any, takes the queued message's place. */
  function swapQueuedToComposer(index: number): void {
    const message = queue.messages[index];
    if (!message) return;
    const typed = fields.snapshotComposer();
    fields.applyComposer(message);
    if (textsOf(typed)) queue.messages[index] = { ...typed, id: message.id };
    else queue.removeQueued(index);
    fields.focusInputEnd();
  }

  function noteTurnStarted(): void {
    state.pendingDispatch = false;
    lastDispatched = undefined;
  }

  /** Not sent again at once: a server that is still busy would refuse the whole queue, one message after another. */
  function noteRefused(): void {
    const refused = lastDispatched;
    noteTurnStarted();
    state.busy = reducer.localEcho = false;
    if (!refused) return finishTurnQueue(false);
    if (items.includes(refused.echo)) items.splice(items.lastIndexOf(refused.echo), 1);
    queue.putFirst(refused.message);
  }

  /** A fresh snapshot tells whether a message that was on its way when the connection broke has arrived. */
  function settleDispatch({ history, busy }: SessionSnapshot): void {
    const lastStored = history.findLast((row) => row.role === 'user' && !row.source);
    if (lastDispatched && !busy && lastStored?.id === lastDispatched.follows) queue.putFirst(lastDispatched.message);
    noteTurnStarted();
    reducer.localEcho = false;
    if (!busy) requeueSendNow();
  }

  /** Does what was waiting for the window to join its session. */
  function carryOn(): void {
    if (submittedEarly || (autoSend && composerReady.value && !state.busy)) {
      autoSend = submittedEarly = false;
      delete win.options.autoSend;
      sendMessage();
    } else if (fields.content.input || fields.content.pendingFiles.length > 0) {
      // A reconnection must not take the keyboard from the window that the user is typing in.
      if (os.state.keyFocusId === win.id) fields.focusInputEnd();
    } else if (resumeQueueOnIdle && !state.busy) {
      resumeQueueOnIdle = false;
      flushSendQueue();
    }
  }

  function dropAll(): void {
    queue.replaceAll([]);
    noteTurnStarted();
    pendingSendNow = undefined;
    resumeQueueOnIdle = reducer.localEcho = false;
  }

  session.onLeave(() => {
    dropAll();
    autoSend = submittedEarly = false;
  });
  onScopeDispose(os.bus.on('ws:close', () => (resumeQueueOnIdle ||= state.busy)));

  return {
    queue,
    composerReady,
    sendMessage,
    sendNowQueued,
    swapQueuedToComposer,
    finishTurnQueue,
    noteTurnStarted,
    noteRefused,
    settleDispatch,
    carryOn,
    dropAll,

    /** Sends words of the app's own as the user's message. */
    sendText(text: string): void {
      if (!dispatchChat(textMessage(text), { content: text, prompt: text })) {
        os.notify(t('connectionLost'), '', { type: 'warn' });
      }
    },

    /** The queue as it is to come back when the window returns to this session. */
    saveQueue() {
      requeueSendNow();
      return { sendQueue: [...queue.messages], resumeQueueOnIdle: state.busy && queue.messages.length > 0 };
    },

    restoreQueue(saved: { sendQueue: readonly QueuedMessage[]; resumeQueueOnIdle: boolean }): void {
      queue.replaceAll(saved.sendQueue);
      ({ resumeQueueOnIdle } = saved);
    },
  };
}
