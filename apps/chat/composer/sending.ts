import { onScopeDispose } from 'vue';
import { genId } from '../../../src/common/ids.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import { plainRefText } from '../../../src/common/ref-markers.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { type ComposedMessage, messageTexts, textMessage } from '../../../web/chat/conversation/message.ts';
import { createOutboxStore, type Outgoing } from '../../../web/chat/conversation/outbox-store.ts';
import { chatFrame, createSendLine, joinedFrom } from '../../../web/chat/conversation/outbox.ts';
import type { Scrolling } from '../log/scrolling.ts';
import type { Binding } from '../window/binding.ts';
import type { Session } from '../window/session.ts';
import type { SidebarPort } from '../window/sidebar-port.ts';
import type { ComposerFields } from './fields.ts';

const STUB_TITLE_MAX = 120;

export interface SendingParts {
  scrolling: Pick<Scrolling, 'scroll'>;
  sidebar: Pick<SidebarPort, 'stubOf' | 'touchSideStub'>;
  binding: Pick<Binding, 'phase' | 'attach'>;
  interrupt: () => void;
}

export type Sending = ReturnType<typeof createSending>;

/** From the composer to the line of messages that go one for each turn, and back again. */
export function createSending(
  { os, win, t }: Shell,
  session: Session,
  fields: ComposerFields,
  quoteText: Readonly<Record<string, string>>,
  { scrolling, sidebar, binding, interrupt }: SendingParts,
) {
  const { state, reducer } = session;
  const line = createSendLine(createOutboxStore(localStorage), transmit);
  line.point(state.sid);
  /** The composer's content goes out as soon as the window has joined its session. */
  let sendOnJoin = win.options.autoSend === true;

  /** Shows the message as sent, although the server has yet to confirm it. */
  function transmit(sid: string, message: Outgoing): boolean {
    if (!os.ws.send(chatFrame(sid, message))) return false;
    const { content } = message;
    state.busy = true;
    reducer.pushUser(content, nowIso(), 'web');
    scrolling.scroll(true);

    const stub = sidebar.stubOf(sid);
    const lastUserMessage = plainRefText(content) || content;
    const displayTitle = stub?.displayTitle || lastUserMessage.split('\n', 1).join('').slice(0, STUB_TITLE_MAX);
    const messageCount = (stub?.messageCount ?? 0) + 1;
    sidebar.touchSideStub(sid, { busy: true, lastTime: nowIso(), lastUserMessage, displayTitle, messageCount });
    return true;
  }

  /** Null when the message holds nothing that the model could read. */
  function compose(message: ComposedMessage): Outgoing | null {
    const texts = messageTexts(os, message, quoteText);
    return texts && { ...message, ...texts, id: genId('msg') };
  }

  function sendMessage(): void {
    const message = state.readonly ? null : compose(fields.snapshotComposer());
    if (!message) return;
    if (!os.state.connected) return void os.notify(t('sendOffline'), '', { type: 'warn' });
    if (line.phase.value.at === 'joining') {
      sendOnJoin = true;
      if (binding.phase.value === 'failed') void binding.attach();
      return;
    }
    line.submit(message);
    fields.clearComposer();
    fields.focusInputEnd();
  }

  /** Follows `binding`: the window shows the session, and the server takes its messages. */
  function joined(snapshot: SessionSnapshot): void {
    line.joined(snapshot.sid, joinedFrom(snapshot));
    if (sendOnJoin) {
      sendOnJoin = false;
      delete win.options.autoSend;
      sendMessage();
    } else if (fields.hasContent.value && os.state.keyFocusId === win.id) {
      // A reconnection must not take the keyboard from the window that the user is typing in.
      fields.focusInputEnd();
    }
  }

  /** What has no content any more is never sent. */
  function rewrite({ id, left, ...before }: Outgoing, changes: Partial<ComposedMessage>): void {
    const message = { ...before, ...changes };
    const texts = messageTexts(os, message, quoteText) ?? { content: '', prompt: '' };
    // The server may have got the old text after all, and takes each id once.
    line.replace(id, { ...message, ...texts, id: left ? genId('msg') : id });
  }

  /** The composer's content, if it has any, takes the waiting message's place. */
  function swapWithComposer(message: Outgoing): void {
    const typed = compose(fields.snapshotComposer());
    fields.applyComposer(message);
    if (typed) line.replace(message.id, typed);
    else line.remove(message.id);
    fields.focusInputEnd();
  }

  onScopeDispose(os.bus.on('ws:close', line.lost));
  session.onLeave(() => (sendOnJoin = false));

  return {
    line,
    joined,
    sendMessage,
    rewrite,
    swapWithComposer,

    sendNow({ id, content }: Outgoing): void {
      if (!state.readonly && content && line.sendNow(id)) interrupt();
    },

    /** Sends words of the app's own as the user's message. */
    sendText(text: string): void {
      const message = compose(textMessage(text));
      if (message && line.phase.value.at !== 'joining') line.submit(message);
      else os.notify(t('connectionLost'), '', { type: 'warn' });
    },
  };
}
