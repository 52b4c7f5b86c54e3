// The messages that have not been stored by the server yet. They outlive the window and the page.

import { asList, asRecord, asText, isRecord, parseJson } from '../../../src/common/json.ts';
import { type ComposedMessage, type MessageTexts, textMessage } from './message.ts';

/** A message on its way. The server stores it under the same id, and takes each id once. */
export interface Outgoing extends ComposedMessage, MessageTexts {
  id: string;
  /** It has been given to the connection, which may have lost it. */
  left?: boolean;
}

export interface Outbox {
  /** In the order in which they will go. */
  messages: readonly Outgoing[];
  /** The user has stopped the turn before, so nothing goes until they say something. */
  held: boolean;
}

type OutboxStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'key' | 'length'>;

const PREFIX = 'ostrel.chat.outbox:';
const EMPTY: Outbox = { messages: [], held: false };

export type OutboxStore = ReturnType<typeof createOutboxStore>;

/** One outbox for each session, by the session's id. */
export function createOutboxStore(storage: OutboxStorage) {
  /** What the storage has no room for lasts as long as the page. */
  const unsaved = new Map<string, Outbox>();

  function read(sid: string): Outbox {
    return unsaved.get(sid) ?? parseOutbox(storage.getItem(PREFIX + sid));
  }

  function write(sid: string, outbox: Outbox): void {
    unsaved.delete(sid);
    if (outbox.messages.length === 0) return storage.removeItem(PREFIX + sid);
    try {
      storage.setItem(PREFIX + sid, JSON.stringify(outbox));
    } catch {
      unsaved.set(sid, outbox);
    }
  }

  return {
    read,
    /** Reads afresh, since another window may have changed the outbox. */
    change(sid: string, edit: (outbox: Outbox) => Outbox): Outbox {
      const outbox = edit(read(sid));
      write(sid, outbox);
      return outbox;
    },
    move(from: string, to: string): void {
      const { messages, held } = read(from);
      if (messages.length === 0) return;
      write(to, { messages: [...messages, ...read(to).messages], held });
      write(from, EMPTY);
    },
    clear: (sid: string) => write(sid, EMPTY),
    /** The sessions for which something waits. */
    sids(): string[] {
      const keys = Array.from({ length: storage.length }, (_, index) => storage.key(index) ?? '');
      return keys.filter((key) => key.startsWith(PREFIX)).map((key) => key.slice(PREFIX.length));
    },
  };
}

function parseOutbox(stored: string | null): Outbox {
  const { messages, held } = asRecord(parseJson(stored ?? ''));
  return stored === null ? EMPTY : { messages: asList(messages).flatMap(toOutgoing), held: held === true };
}

function toOutgoing(stored: unknown): Outgoing[] {
  const { id, left, text, content, prompt, mentions, files, picks, apps, multiLead } = asRecord(stored);
  if (!asText(id)) return [];
  const lists = { mentions, files, picks, apps };
  // The program itself has written the records, so it is enough that there are records.
  const kept = Object.fromEntries(Object.entries(lists).map(([name, list]) => [name, asList(list).filter(isRecord)]));
  return [
    {
      ...textMessage(asText(text)),
      ...kept,
      multiLead: multiLead === true,
      id: asText(id),
      left: left === true,
      content: asText(content),
      prompt: asText(prompt),
    },
  ];
}
