import { onScopeDispose, shallowReactive, watch } from 'vue';
import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import type { ChatItem } from '../../../../web/chat/turn/items.ts';
import type { ChatSession } from '../../../../web/chat/turn/session.ts';
import type { Os } from '../../../../web/shell/api/app-api.ts';
import type { BoardSession } from '../session/board-session.ts';
import { type CardPlace, cardKey, type CardPlaces } from '../session/card-place.ts';
import { until } from './until.ts';

/** Their calls name the file that they write. */
const GEN_WRITE_TOOLS = ['write_file', 'edit_file'];

export interface Answer {
  text: string;
  /** The files that the agent wrote or sent. */
  paths: string[];
}

interface Context {
  os: Pick<Os, 'chat'>;
  places: CardPlaces;
}

/** The conversations of the ask cards. One that still runs outlasts its board. */
export function createAskChats({ os, places }: Context) {
  const chats = shallowReactive(new Map<string, ChatSession>());

  function open(place: CardPlace, sid = ''): ChatSession {
    const chat = os.chat.createSession({ sid });
    chats.set(cardKey(place), chat);
    return chat;
  }

  function release(key: string): void {
    chats.get(key)?.dispose();
    chats.delete(key);
  }

  /** As soon as the server has named the session: the page may be gone before the turn ends. */
  const keepSid = (place: CardPlace, chat: ChatSession) =>
    watch(
      () => chat.sid,
      (sid) => {
        if (!sid) return;
        const withSid = (card: CanvasNode) =>
          card.gen && card.gen.sid !== sid ? { ...card, gen: { ...card.gen, sid } } : card;
        // Without it the card still gets its answer, and only the next question begins a new conversation.
        places.change(place, withSid).catch(() => {});
      },
      { immediate: true },
    );

  return {
    of: (place: CardPlace): ChatSession | undefined => chats.get(cardKey(place)),
    stop: (place: CardPlace) => chats.get(cardKey(place))?.stop(),
    release: (place: CardPlace) => release(cardKey(place)),

    /** Goes on with the card's conversation, or begins one. Null when the user has interrupted the turn. */
    async ask(place: CardPlace, prompt: string): Promise<Answer | null> {
      const chat = chats.get(cardKey(place)) ?? open(place);
      const stopKeeping = keepSid(place, chat);
      try {
        const { text, aborted } = await chat.ask(prompt);
        return aborted ? null : { text: text.trim(), paths: outputPaths(chat.items) };
      } finally {
        stopKeeping();
        if (!places.sessionOf(place)) release(cardKey(place));
      }
    },

    /** Takes up the conversation of a card whose board was opened. Null when it is gone. */
    async resume(place: CardPlace, sid: string): Promise<{ paths(): Promise<string[]> } | null> {
      const chat = open(place, sid);
      const snapshot = await chat.loadHistory({ attach: true }).catch(() => null);
      if (!snapshot) {
        release(cardKey(place));
        return null;
      }
      return {
        /** The files of the last turn, once it has ended. */
        async paths() {
          await until(() => !chat.busy || chat.disposed);
          const paths = outputPaths(chat.items);
          if (!places.sessionOf(place)) release(cardKey(place));
          return paths;
        },
      };
    },

    /** Ends what nobody sees any more: a deleted card's turn, and all that rests when the board closes. */
    accompany(board: BoardSession, placeOf: (card: string) => CardPlace): void {
      const own = () => [...chats].filter(([key]) => key.startsWith(cardKey(placeOf(''))));
      watch(board.settled, ({ nodes }) => {
        for (const [key, chat] of own()) {
          if (chat.busy && !nodes.some(({ id }) => cardKey(placeOf(id)) === key)) chat.stop();
        }
      });
      onScopeDispose(() => {
        for (const [key, chat] of own()) if (!chat.busy) release(key);
      });
    },
  };
}

/** The files of the last turn, each once. */
function outputPaths(items: readonly ChatItem[]): string[] {
  const turn = items.slice(items.findLastIndex((item) => item.kind === 'user' && !item.source) + 1);
  const paths = turn.flatMap((item) => {
    if (item.kind === 'file') return item.file.path;
    return item.kind === 'tool' && item.ok && GEN_WRITE_TOOLS.includes(item.name) ? item.path : [];
  });
  return [...new Set(paths.filter(Boolean))];
}
