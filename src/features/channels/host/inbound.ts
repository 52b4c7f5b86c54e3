import { errorMessage } from '../../../common/errors.ts';
import { asText } from '../../../common/json.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { redactLoggedText } from '../../../platform/foundation/log/redaction.ts';
import { formatImTurnError } from '../../../platform/llm/errors/im-error.ts';
import type {
  ChannelPlugin,
  ImInboundMessage,
  ImReply,
  InboundHooks,
  PluginTurnRequest,
  PluginTurnResult,
} from '../contract.ts';
import type { Approvals, Chat } from './approvals.ts';
import { type HostState, mainKey, peerKey } from './host-state.ts';
import type { Pairing } from './pairing.ts';
import { createSerialQueues } from './serial-queues.ts';
import type { HostServices } from './services.ts';

const MAX_QUEUE = 5;

export type RunTurn = (request: PluginTurnRequest) => Promise<PluginTurnResult>;

export type Handle = (plugin: ChannelPlugin, message: ImInboundMessage, hooks?: InboundHooks) => Promise<ImReply>;

export interface Inbound {
  handle: Handle;
  takeUnanswered(plugin: string): string[];
}

export const textReply = (text: string): ImReply => ({ text, files: [] });

interface InboundDeps {
  state: HostState;
  approvals: Approvals;
  pairing: Pairing;
  runTurn: RunTurn;
  /** Whether the host is being stopped, and turns are broken off. */
  isStopped: () => boolean;
}

/** The road of a chat message: the pairing gate, then an open approval, else a turn in its session's queue. */
export function createInbound(
  services: HostServices,
  { state, approvals, pairing, runTurn, isStopped }: InboundDeps,
): Inbound {
  const { logger, t, getConfig, configOf } = services;
  const turns = createSerialQueues();
  /** How many messages of each peer are being worked on. */
  const waiting = new Map<string, number>();

  function replyText(pluginName: string, result: PluginTurnResult): string {
    const { text, error, errorScene, suppressEmptyReply, aborted } = result;
    if (aborted && !error) return text ? `${text}\n\n${t('plugins.turnStopped')}` : t('plugins.turnStopped');
    if (!error) return text || (suppressEmptyReply ? '' : t('plugins.noReply'));
    // Some servers repeat the key that they refuse, and a chat may have many readers.
    const message = redactLoggedText(error);
    return errorScene || error.includes('\n- ')
      ? formatImTurnError({ message, scene: errorScene, pluginName, t })
      : t('plugins.turnError', { message });
  }

  /** Gives nothing when the host stops first. A chat whose pairing is taken back meanwhile gets nothing done, or told. */
  async function takeTurn(chat: Chat, sessionKey: string, content: string): Promise<ImReply | undefined> {
    const { plugin, peer } = chat;
    const isPaired = () => state.contactsOf(plugin).includes(peer);
    if (isStopped()) return undefined;
    if (!isPaired()) return textReply('');
    try {
      if (sessionKey === mainKey(plugin)) state.noteMainPeer(plugin, peer);
      const sid = state.sessionOf(sessionKey);
      const confirm = approvals.confirmIn(chat, sid);
      const model = configOf(plugin).model || undefined;
      const result = await runTurn({ plugin, peer, sid: sid || undefined, content, confirm, model });
      if (result.sid) state.bindSession(sessionKey, result.sid);
      if (result.aborted && isStopped()) return undefined;
      if (!isPaired()) return textReply('');
      return { text: replyText(plugin, result), files: result.files, sid: result.sid };
    } catch (error) {
      const message = errorMessage(error);
      logger?.error(EVENTS.plugin.error, { plugin, error: message });
      return textReply(t('plugins.turnError', { message: redactLoggedText(message) }));
    }
  }

  /** A chat whose messages are cut off by the end of this process is told so by the next one. */
  async function answerOrOwe({ plugin, peer }: Chat, turn: () => Promise<ImReply | undefined>): Promise<ImReply> {
    const key = peerKey(plugin, peer);
    waiting.set(key, (waiting.get(key) ?? 0) + 1);
    state.noteUnanswered(plugin, peer, true);
    const reply = await turn();
    const left = (waiting.get(key) ?? 1) - 1;
    if (left > 0) waiting.set(key, left);
    else waiting.delete(key);
    if (reply && left === 0) state.noteUnanswered(plugin, peer, false);
    return reply ?? textReply('');
  }

  /** The chats that an earlier process has left without an answer. Each is given once. */
  function takeUnanswered(plugin: string): string[] {
    const peers = state.unansweredPeers(plugin).filter((peer) => !waiting.has(peerKey(plugin, peer)));
    for (const peer of peers) state.noteUnanswered(plugin, peer, false);
    return peers;
  }

  const handle: Handle = async (instance, message, hooks) => {
    const plugin = instance.name;
    const peer = asText(message.peer).trim();
    const text = asText(message.text).trim();
    if (!peer) throw new Error('plugin message requires peer');
    if (!text) return textReply('');
    logger?.info(EVENTS.plugin.message, { plugin, peer, chars: text.length });

    const ownWords = asText(message.rawText ?? text).trim();
    const answer = pairing.gate(plugin, peer, ownWords) ?? approvals.answer(plugin, peer, ownWords);
    if (answer !== undefined) return textReply(answer);

    const ownSession = message.isGroup || getConfig().session.dmScope === 'peer';
    const sessionKey = ownSession ? peerKey(plugin, peer) : mainKey(plugin);
    if (turns.size(sessionKey) >= MAX_QUEUE) return textReply(t('plugins.queueFull'));
    const say = hooks?.onConfirmRequest ?? (instance.push && ((said: string) => instance.push?.(peer, { text: said })));
    const needsMention = message.isGroup === true && configOf(plugin).requireMention !== false;
    const chat = { plugin, peer, say, needsMention };
    return answerOrOwe(chat, () => turns.run(sessionKey, () => takeTurn(chat, sessionKey, text)));
  };

  return { handle, takeUnanswered };
}
