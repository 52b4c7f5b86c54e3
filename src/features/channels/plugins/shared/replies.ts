import { errorMessage } from '../../../../common/errors.ts';
import { asNumber, asRecord, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { ImInboundMessage, ImMessage, PluginContext } from '../../contract.ts';
import { createSerialQueues } from '../../host/serial-queues.ts';
import { pause } from './connection-loop.ts';
import { RETRY_AFTER_MS } from './requests.ts';

const MOST_REPEATS = 3;
const MOMENT_MS = 15_000;

export type Say = (text: string) => Promise<unknown>;

/** The ways into one chat. */
export interface Chat {
  /** Sends nothing for an empty text. */
  say: Say;
  /** Shows an approval question to the letter, and whole: nobody can agree to what was cut off. */
  ask: Say;
  /** Fails when the file cannot be sent. */
  sendFile: (file: DeliveredFile) => Promise<unknown>;
}

export type Replies = ReturnType<typeof createReplies>;

/** What every channel does around the host's `handle`, in the name of `plugin`. */
export function createReplies(plugin: string, ctx: PluginContext, stopped: AbortSignal) {
  function report(error: unknown, about = '', more: JsonObject = {}): void {
    ctx.logger?.warn(EVENTS.plugin.error, { plugin, error: about + errorMessage(error), ...more });
  }

  async function sendFile({ say, sendFile: send }: Pick<Chat, 'say' | 'sendFile'>, file: DeliveredFile): Promise<void> {
    try {
      await send(file);
    } catch (error) {
      report(error, 'file: ');
      const { name, path } = file;
      await say(ctx.t('plugins.fileFailed', { name, path, message: errorMessage(error) })).catch(() => {});
    }
  }

  /** Sends again after a failure that passes within `longestMs`. */
  async function repeat<T>(send: () => Promise<T>, longestMs: number): Promise<T> {
    for (let repeats = 0; ; repeats++) {
      try {
        return await send();
      } catch (error) {
        const { retryable, retryAfterMs } = asRecord(error);
        const waitMs = asNumber(retryAfterMs) || RETRY_AFTER_MS;
        if (retryable !== true || waitMs > longestMs || repeats === MOST_REPEATS || stopped.aborted) throw error;
        report(error, 'sending again after: ');
        await pause(waitMs, stopped);
        if (stopped.aborted) throw error;
      }
    }
  }

  let advice = '';
  const reading = createSerialQueues();
  /** The chats with an open approval question: their next message may be the answer, and must not wait. */
  const asking = new Set<string>();

  return {
    report,

    /** What the user has to correct, for the settings; nothing while the connection is kept up. */
    advice: () => advice,

    logStep: (step: string, more: JsonObject = {}) => ctx.logger?.info(EVENTS.plugin.login, { plugin, step, ...more }),

    /** Nothing gets through until the user corrects something, which they are told once. */
    giveUp(error: unknown, title: string, body: string): void {
      report(error, '', { fatal: true });
      if (advice) return;
      advice = body;
      ctx.notify(title, body, 'error');
    },

    /** Repeats a send that fails for a passing reason, so that the rest of an answer isn't lost. */
    insist: <T>(send: () => Promise<T>) => repeat(send, Infinity),

    /** Only waits the moment for which a busy platform asks: what the host sends by itself is its own to repeat. */
    sendInAMoment: <T>(send: () => Promise<T>) => repeat(send, MOMENT_MS),

    /**
     * Reads a message once those before it in its chat have been read, and then does what `read` gives, which the next
     * one doesn't wait for. A question would otherwise overtake the picture that it is about.
     */
    async inOrder(peer: string, read: () => Promise<(() => unknown) | undefined>): Promise<void> {
      const answer = await (asking.has(peer) ? read() : reading.run(peer, read));
      await answer?.();
    },

    isAsking: (peer: string) => asking.has(peer),

    /** Hands a message to the agent, and its answer to the chat. Never fails. */
    async answer(message: ImInboundMessage, chat: Chat): Promise<void> {
      let hasAsked = false;
      function ask(question: string): Promise<unknown> {
        hasAsked = true;
        asking.add(message.peer);
        return chat.ask(question);
      }
      try {
        const { text, files, sid } = await ctx.handle(message, { onConfirmRequest: ask });
        // A message without a turn has answered the question.
        if (hasAsked || !sid) asking.delete(message.peer);
        await chat.say(text);
        for (const file of files) await sendFile(chat, file);
      } catch (error) {
        report(error);
        // Where the program is closing, the host notes that this message is still to be answered.
        if (stopped.aborted) await ctx.handle(message);
      }
    },

    /** A message that the host sends by itself. A text that cannot be sent fails, for the host to repeat. */
    async push({ text = '', files = [] }: ImMessage, chat: Pick<Chat, 'say' | 'sendFile'>): Promise<void> {
      if (text) await chat.say(text);
      for (const file of files) await sendFile(chat, file);
    },

    async tellFileFailure(error: unknown, say: Say): Promise<void> {
      report(error, 'media: ');
      await say(ctx.t('plugins.mediaRecvFailed', { message: errorMessage(error) })).catch(() => {});
    },
  };
}
