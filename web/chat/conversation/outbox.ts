import { computed, shallowRef } from 'vue';
import type { OpFrame } from '../../../src/common/protocol/frames.ts';
import { WS_OPS } from '../../../src/common/protocol/names.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { Outbox, Outgoing, OutboxStore } from './outbox-store.ts';

/** What the session is doing, as far as the next message is concerned. */
export type Phase =
  /** The conversation has not joined its session, or has lost the connection. */
  | { at: 'joining' }
  | { at: 'idle' }
  /** That message has left, and the server has not stored it yet. */
  | { at: 'sent'; id: string }
  | { at: 'running' }
  /** The user has stopped the turn, so that this message goes at once. */
  | { at: 'stopping'; next: string };

/** What a snapshot of the session tells about messages that were on their way. */
export interface Joined {
  busy: boolean;
  /** The user has stopped the last turn. */
  stopped?: boolean;
  /** The ids of the questions that the server has stored. */
  stored: ReadonlySet<string>;
}

/** Reads from a snapshot what a line has to know. */
export function joinedFrom({ busy, stopped, history, userNav }: SessionSnapshot): Joined {
  return { busy, stopped, stored: new Set([...history, ...userNav].map(({ id }) => id)) };
}

export function chatFrame(sid: string, { id: messageId, content, prompt }: Outgoing): OpFrame<'chat'> {
  return { op: WS_OPS.chat, sid, messageId, content, ...(prompt !== content && { prompt }) };
}

export type SendLine = ReturnType<typeof createSendLine>;

/**
 * The way of one conversation's messages to the server, one for each turn. A message stays in the stored outbox until
 * the server is known to have it, so that neither a lost connection nor a reload loses it or sends it twice.
 * `transmit` gives false when the message could not leave.
 */
export function createSendLine(store: OutboxStore, transmit: (sid: string, message: Outgoing) => boolean) {
  const phase = shallowRef<Phase>({ at: 'joining' });
  const outbox = shallowRef<Outbox>({ messages: [], held: false });
  let sid = '';
  /** The message that the user is rewriting. */
  let rewritten = '';

  /** What the user sees waiting. */
  const waiting = computed(() => {
    const { value } = phase;
    return outbox.value.messages.filter(({ id }) => value.at !== 'sent' || id !== value.id);
  });

  function change(edit: (messages: readonly Outgoing[]) => readonly Outgoing[], held?: boolean): void {
    outbox.value = store.change(sid, (before) => ({ messages: edit(before.messages), held: held ?? before.held }));
  }

  const without = (id: string) => (messages: readonly Outgoing[]) => messages.filter((message) => message.id !== id);

  function send(id: string): void {
    phase.value = { at: 'idle' };
    const message = store.read(sid).messages.find((candidate) => candidate.id === id);
    // Another window may have sent or removed it, and it may have been edited down to nothing.
    if (!message?.content) {
      change(without(id));
      return sendNext();
    }
    change((messages) => [{ ...message, left: true }, ...without(id)(messages)], false);
    if (transmit(sid, message)) phase.value = { at: 'sent', id };
  }

  /** A message that is being rewritten waits for its new text, and the line waits behind it. */
  function sendNext(): void {
    const [next] = store.read(sid).messages;
    if (next && next.id !== rewritten) send(next.id);
  }

  /** The user has the last word on when what waits goes. */
  function hold(): void {
    change((messages) => messages, true);
  }

  /** What waited for the turn goes, unless the user has stopped it. */
  function turnEnded(aborted: boolean): void {
    const { value } = phase;
    if (value.at === 'stopping') return send(value.next);
    if (value.at !== 'running') return;
    phase.value = { at: 'idle' };
    if (aborted) hold();
    else sendNext();
  }

  /** The message takes the position of the one with the id `to`, by default the first. */
  function move(id: string, to = waiting.value[0]?.id): void {
    change((messages) => {
      const moved = messages.find((message) => message.id === id);
      const index = messages.findIndex((message) => message.id === to);
      return moved && index >= 0 ? without(id)(messages).toSpliced(index, 0, moved) : messages;
    });
  }

  return {
    phase,
    waiting,
    turnEnded,
    move,
    remove: (id: string) => change(without(id)),

    /** Leaves the session for another, whose messages come out of the store. */
    point(to: string): void {
      sid = to;
      rewritten = '';
      phase.value = { at: 'joining' };
      outbox.value = store.read(sid);
    },

    /** The server may have begun a new session in the place of one that it had forgotten. */
    joined(to: string, { busy, stopped = false, stored }: Joined): void {
      if (to !== sid) store.move(sid, to);
      sid = to;
      change((messages) => messages.filter(({ id }) => !stored.has(id)));
      if (!busy && stopped) hold();
      phase.value = { at: busy ? 'running' : 'idle' };
      if (!busy && (outbox.value.messages[0]?.left || !outbox.value.held)) sendNext();
    },

    lost(): void {
      phase.value = { at: 'joining' };
    },

    /** Sends the message, or lines it up while a turn runs. */
    submit(message: Outgoing): void {
      const now = phase.value.at === 'idle';
      change((messages) => (now ? [message, ...messages] : [...messages, message]));
      if (now) send(message.id);
    },

    /** A turn runs, whoever has started it. */
    turnStarted(): void {
      if (phase.value.at === 'idle') phase.value = { at: 'running' };
    },

    /** The server has stored this question. */
    stored(id: string): void {
      change(without(id));
      if (phase.value.at === 'sent' && phase.value.id === id) phase.value = { at: 'running' };
    },

    /** The message goes back to the head of the line, and leaves it when the next turn ends. */
    refused(): void {
      if (phase.value.at !== 'sent') return;
      phase.value = { at: 'idle' };
      change((messages) => messages.map((message) => ({ ...message, left: false })));
      hold();
    },

    /** The session is at rest, after a turn whose end has been seen already or after other work. */
    rested(): void {
      if (phase.value.at === 'running') turnEnded(false);
    },

    /** Puts a waiting message first. True when the running turn has to be stopped for it. */
    sendNow(id: string): boolean {
      move(id);
      if (phase.value.at === 'idle') send(id);
      if (phase.value.at === 'running') phase.value = { at: 'stopping', next: id };
      return phase.value.at === 'stopping';
    },

    replace(id: string, by: Outgoing): void {
      change((messages) => messages.map((message) => (message.id === id ? by : message)));
    },

    rewriting(id: string): void {
      rewritten = id;
    },

    /** The user is done with the message. If its turn has come meanwhile, it goes, unless they are about to `decide`. */
    rewriteEnded(decide: boolean): void {
      if (!rewritten) return;
      rewritten = '';
      if (phase.value.at !== 'idle' || outbox.value.held) return;
      if (decide) hold();
      else sendNext();
    },
  };
}
