import { errorMessage } from '../../../common/errors.ts';
import { asText } from '../../../common/json.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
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

export const textReply = (text: string): ImReply => ({ text, files: [] });

interface InboundDeps {
  state: HostState;
  approvals: Approvals;
  pairing: Pairing;
  runTurn: RunTurn;
}

/** The road of a chat message: an open approval, else the pairing gate, else a turn in its session's queue. */
export function createInbound(services: HostServices, { state, approvals, pairing, runTurn }: InboundDeps): Handle {
  const { logger, t, getConfig, configOf } = services;
  const turns = createSerialQueues();

  function replyText(pluginName: string, { text, error, errorScene, suppressEmptyReply }: PluginTurnResult): string {
    if (!error) return text || (suppressEmptyReply ? '' : t('plugins.noReply'));
    return errorScene || error.includes('\n- ')
      ? formatImTurnError({ message: error, scene: errorScene, pluginName, t })
      : t('plugins.turnError', { message: error });
  }

  async function takeTurn(chat: Chat, sessionKey: string, content: string): Promise<ImReply> {
    const { plugin, peer } = chat;
    try {
      if (sessionKey === mainKey(plugin)) state.noteMainPeer(plugin, peer);
      const sid = state.sessionOf(sessionKey);
      const confirm = approvals.confirmIn(chat, sid);
      const model = configOf(plugin).model || undefined;
      const result = await runTurn({ plugin, peer, sid: sid || undefined, content, confirm, model });
      if (result.sid) state.bindSession(sessionKey, result.sid);
      return { text: replyText(plugin, result), files: result.files, sid: result.sid };
    } catch (error) {
      const message = errorMessage(error);
      logger?.error(EVENTS.plugin.error, { plugin, error: message });
      return textReply(t('plugins.turnError', { message }));
    }
  }

  return async function handle(instance, message, hooks) {
    const plugin = instance.name;
    const peer = asText(message.peer).trim();
    const text = asText(message.text).trim();
    if (!peer) throw new Error('plugin message requires peer');
    if (!text) return textReply('');
    logger?.info(EVENTS.plugin.message, { plugin, peer, chars: text.length });

    const ownWords = asText(message.rawText ?? text).trim();
    const answer = approvals.answer(plugin, peer, ownWords) ?? pairing.gate(plugin, peer, ownWords);
    if (answer !== undefined) return textReply(answer);

    const ownSession = message.isGroup || getConfig().session.dmScope === 'peer';
    const sessionKey = ownSession ? peerKey(plugin, peer) : mainKey(plugin);
    if (turns.size(sessionKey) >= MAX_QUEUE) return textReply(t('plugins.queueFull'));
    const say = hooks?.onConfirmRequest ?? (instance.push && ((said: string) => instance.push?.(peer, { text: said })));
    const needsMention = message.isGroup === true && configOf(plugin).requireMention !== false;
    return turns.run(sessionKey, () => takeTurn({ plugin, peer, say, needsMention }, sessionKey, text));
  };
}
