import { setImmediate as nextTurn } from 'node:timers/promises';
import { asNumber } from '../../../common/json.ts';
import { timerDelay } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { auditedConfirm } from '../../../platform/foundation/turn/approval-audit.ts';
import { peerKey } from './host-state.ts';
import { createSerialQueues } from './serial-queues.ts';
import type { HostServices } from './services.ts';

const DEFAULT_ASK_TIMEOUT_SEC = 120;
/** How long a chat is asked nothing after a question has lapsed: an answer may be on its way, and must meet no other. */
const LATE_ANSWER_MS = 15_000;
const ALLOW_WORDS = new Set(['允许', '同意', '确认', 'yes', 'y', 'allow', 'ok', '好']);

export interface Chat {
  plugin: string;
  peer: string;
  /** Absent when the plugin has no way of writing in the middle of a turn. */
  say?: (text: string) => unknown;
  /** Only messages that mention the bot arrive from there, so a bare answer would be lost. */
  needsMention?: boolean;
}

type AskableChat = Chat & Required<Pick<Chat, 'say'>>;

export type Approvals = ReturnType<typeof createApprovals>;

/** Answers tool approvals while nobody sits at the desktop. A chat is asked one question at a time. */
export function createApprovals({ logger, t, configOf }: HostServices, isStopped: () => boolean) {
  const asked = new Map<string, (allow: boolean) => void>();
  const questions = createSerialQueues();
  /** The chats whose last question has just lapsed. */
  const pauses = new Map<string, { over: Promise<void>; end: () => void }>();

  function pause(key: string): void {
    const { promise: over, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(end, LATE_ANSWER_MS);
    function end(): void {
      clearTimeout(timer);
      pauses.delete(key);
      resolve();
    }
    pauses.set(key, { over, end });
  }

  async function ask(
    { plugin, peer, say, needsMention }: AskableChat,
    question: string,
    signal: AbortSignal | undefined,
  ): Promise<boolean | null> {
    const key = peerKey(plugin, peer);
    await pauses.get(key)?.over;
    // The reply to the answer before this question goes out first.
    await nextTurn();
    if (isStopped() || signal?.aborted) return false;
    const configured = asNumber(configOf(plugin).askTimeoutSec);
    const seconds = configured > 0 ? configured : DEFAULT_ASK_TIMEOUT_SEC;
    const { promise: answered, resolve } = Promise.withResolvers<boolean | null>();
    // A question that never arrives times out like one that nobody answers.
    const tell = (text: string) => void (async () => say(text))().catch(() => {});

    function settle(allow: boolean | null): void {
      clearTimeout(timer);
      signal?.removeEventListener('abort', lapse);
      asked.delete(key);
      resolve(allow);
    }
    /** What the chat says next is no answer any more. */
    function lapse(): void {
      settle(null);
      pause(key);
    }
    function timeOut(): void {
      lapse();
      tell(t('plugins.askTimeout'));
    }
    const timer = setTimeout(timeOut, timerDelay(seconds * 1000));
    signal?.addEventListener('abort', lapse);
    asked.set(key, settle);
    tell(t(needsMention ? 'plugins.askPromptInGroup' : 'plugins.askPrompt', { text: question, seconds }));
    return answered;
  }

  function enqueue(
    { plugin, peer, say, needsMention }: Chat,
    question: string,
    signal: AbortSignal | undefined,
  ): false | Promise<boolean | null> {
    if (say)
      return questions.run(peerKey(plugin, peer), () => ask({ plugin, peer, say, needsMention }, question, signal));
    logger?.warn(EVENTS.plugin.error, { plugin, error: t('plugins.pushUnavailable', { name: plugin }) });
    return false;
  }

  return {
    /** The approval callback for one turn. */
    confirmIn: (chat: Chat, sessionId: string) => (text: string, signal?: AbortSignal) => {
      const mode = configOf(chat.plugin).approval || 'deny';
      const audit = { sessionId, channel: 'plugin', principal: chat.plugin, text };
      return mode === 'allow' || mode === 'deny'
        ? auditedConfirm(logger, { ...audit, reason: `policy-${mode}` }, () => mode === 'allow')
        : auditedConfirm(logger, { ...audit, reason: 'answered' }, () => enqueue(chat, text, signal));
    },

    /** Takes the text as the answer to the chat's open question and gives the reply; nothing when none is open. */
    answer(plugin: string, peer: string, text: string): string | undefined {
      const settle = asked.get(peerKey(plugin, peer));
      if (!settle) return undefined;
      const allow = ALLOW_WORDS.has(text.toLowerCase());
      settle(allow);
      return t(allow ? 'plugins.askAllowed' : 'plugins.askDenied');
    },

    denyAll(): void {
      for (const settle of asked.values()) settle(false);
      for (const { end } of pauses.values()) end();
    },
  };
}
