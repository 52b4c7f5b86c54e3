import { type ShallowRef, watch } from 'vue';
import type { ChatSession } from '../../../web/chat/turn/session.ts';
import type { WindowRecord } from '../../../web/core/records/window.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

interface Context {
  os: Pick<Os, 'chat'>;
  win: WindowRecord;
  kbId: Readonly<ShallowRef<string>>;
  /** The questions are about all bases, so that the conversation goes on in the next one. */
  isAboutAll(): boolean;
}

/**
 * The conversation that the window's chat pane begins with, in `win.kbSession`. Each base has one of its own, which is
 * still there when the user comes back.
 */
export function createAskSessions({ os, win, kbId, isAboutAll }: Context) {
  const byBase = new Map<string, ChatSession>();
  let owner = kbId.value;

  function publish(chat: ChatSession): ChatSession {
    byBase.set(kbId.value, chat);
    win.kbSession = chat;
    return chat;
  }

  function current(): ChatSession {
    const { kbSession } = win;
    return kbSession && !kbSession.disposed ? kbSession : publish(os.chat.createSession());
  }
  publish(current());

  // At once, as the pane looks for the session when it hears of the new base.
  watch(
    kbId,
    (kb) => {
      const before = current();
      const known = byBase.get(kb);
      const isKept = !owner || isAboutAll();
      owner = kb;
      publish(isKept ? before : known && known !== before && !known.disposed ? known : os.chat.createSession());
    },
    { flush: 'sync' },
  );
  // The pane clears it when the user deletes the conversation.
  watch(() => win.kbSession, current, { flush: 'sync' });

  return {
    current,

    /** A turn that still runs goes on in the old conversation, which the history has. */
    renew(): void {
      const before = current();
      publish(os.chat.createSession());
      before.dispose();
    },
  };
}
