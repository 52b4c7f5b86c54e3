/*
 * Connects the Feishu bot to the host. Events from the long connection pass `onEvent`, which drops
 * repeats and whatever no person sent, and are then queued by chat. `read` decides whether a
 * message deserves an answer, gathers its text, files, sender and quote, and returns the step that
 * answers. The ids already seen and the app's owner live in the plugin's saved state, and one
 * abort signal ends both the connection and the replies.
 */
import { asList, asRecord, asText, type JsonObject } from '../../../../common/json.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { PluginContext } from '../../contract.ts';
import type { Channel } from '../shared/channel-plugin.ts';
import { asQuotation } from '../shared/quotation.ts';
import { createReplies } from '../shared/replies.ts';
import { createSeenIds } from '../shared/seen-ids.ts';
import { createFeishuApi } from './api.ts';
import { openLongConnection } from './long-connection.ts';
import { answeredId, createMessageReader } from './message-reader.ts';
import { createSender } from './sender.ts';

const MESSAGE_EVENT = 'im.message.receive_v1';
const TYPING_EMOJI = 'OnIt';
const MOST_NAMES = 500;

/** People talk to the app's bot; a chat is the host's peer, be it with one person or with a group. */
export function openFeishu(ctx: PluginContext): Channel {
  const { appId, appSecret } = ctx.config;
  if (!appId || !appSecret) throw new Error('plugins.feishu.appId / appSecret are required');
  const stopping = new AbortController();
  const api = createFeishuApi(ctx);
  const replies = createReplies('feishu', ctx, stopping.signal);
  const reader = createMessageReader(ctx, api, replies);
  const sender = createSender(ctx, api, replies);
  const seen = createSeenIds(ctx.state.get().seen);
  const names = new Map<string, string>();

  /** Whoever made the app with the set-up wizard, which may run beside this. */
  const ownerId = () => asText(asRecord(ctx.state.get().owner).openId);

  // Gives an empty text when names are switched off or the lookup fails. That result is remembered
  // too, so a user whose name cannot be read costs one request and not one for each message.
  async function nameOf(openId: string): Promise<string> {
    if (!openId || ctx.config.resolveSenderNames === false) return '';
    const known = names.get(openId);
    if (known !== undefined) return known;
    const path = `/open-apis/contact/v3/users/${encodeURIComponent(openId)}?user_id_type=open_id`;
    const user = asRecord((await api.call(path).catch((): JsonObject => ({}))).user);
    const name = asText(user.name) || asText(user.en_name);
    names.set(openId, name);
    // A Map keeps the order of insertion, so its first key is the name learned longest ago. The
    // 501st name pushes it out.
    const [oldest] = names.keys();
    if (names.size > MOST_NAMES && oldest !== undefined) names.delete(oldest);
    return name;
  }

  /** Whether a group's message is meant for the bot: it mentions it, or answers one of its messages. */
  async function isForBot(message: JsonObject, chatId: string): Promise<boolean> {
    // A failure here is reported and not thrown, since a reply to one of the bot's messages can
    // still show that the message is meant for it.
    const bot = await api.botId().catch((error: unknown) => replies.report(error));
    const mentions = asList(message.mentions).map((mention) => asText(asRecord(asRecord(mention).id).open_id));
    if (ctx.config.requireMention === false || (bot && mentions.includes(bot))) return true;
    const answered = answeredId(message);
    // True for a reply to a message that this sender knows as its own, false when nothing is
    // answered.
    if (!answered || sender.isOwn(answered)) return answered !== '';
    // Looking up the answered message costs a request, which is spent only on paired chats.
    if (!ctx.isPaired(chatId)) return false;
    const [item] = await api.messages(answered).catch((): JsonObject[] => []);
    const { sender_type: type, id } = asRecord(item?.sender);
    return type === 'app' || type === 'bot' || (Boolean(bot) && id === bot);
  }

  /** Shows in the chat that the bot is busy, and gives the way to end that. */
  async function showTyping(messageId: string): Promise<() => Promise<void>> {
    const path = `/open-apis/im/v1/messages/${encodeURIComponent(messageId)}/reactions`;
    // The reaction is a courtesy: if it cannot be set, its id stays empty, the returned function
    // does nothing and the answer goes ahead.
    const reaction =
      messageId && ctx.config.typingIndicator !== false
        ? await api.call(path, { method: 'POST', json: { reaction_type: { emoji_type: TYPING_EMOJI } } }).then(
            (answer) => asText(answer.reaction_id),
            () => '',
          )
        : '';
    return async () => {
      if (reaction) await api.call(`${path}/${encodeURIComponent(reaction)}`, { method: 'DELETE' }).catch(() => {});
    };
  }

  /** Gives the way to the answer, if there is to be one. */
  async function read(chatId: string, message: JsonObject, openId: string): Promise<(() => Promise<void>) | undefined> {
    const isGroup = message.chat_type !== 'p2p';
    if (isGroup && !(await isForBot(message, chatId))) return undefined;
    const messageId = asText(message.message_id);
    const chat = sender.chat({ chatId, replyTo: messageId, atOpenId: isGroup ? openId : '' });

    // The owner's private chat is paired without a code. This must come before the check below,
    // which would otherwise ask the owner for one. Groups are left out, as others read them too.
    if (!isGroup && openId && openId === ownerId() && !ctx.isPaired(chatId)) ctx.pair(chatId);
    if (!ctx.isPaired(chatId)) {
      // An unpaired chat gets this far with its words alone, or the kind of message if it has
      // none. Nothing has been fetched for it: no file, name or quotation.
      const text = reader.words(message) || reader.kind(message);
      return () => replies.answer({ peer: chatId, text, isGroup }, chat);
    }

    let body: string;
    try {
      body = await reader.body(message);
    } catch (error) {
      return () => replies.tellFileFailure(error, sender.chat({ chatId, replyTo: messageId }).say);
    }
    if (!body) return undefined;
    const name = await nameOf(openId);
    const quote = await reader.quote(message);
    const text = [
      name
        ? ctx.t('plugins.feishuUserNamed', { openId, name })
        : ctx.t('plugins.feishuUser', { openId: openId || '-' }),
      ...(quote ? [ctx.t('plugins.feishuQuote', { content: asQuotation(quote) })] : []),
      ctx.t('plugins.feishuUserMsg', { content: body }),
    ].join('\n');
    ctx.logger?.info(EVENTS.plugin.message, { plugin: 'feishu', peer: chatId, chars: text.length });
    const endTyping = await showTyping(messageId);
    return async () => {
      await replies.answer({ peer: chatId, text, rawText: body, isGroup }, chat);
      await endTyping();
    };
  }

  function onEvent({ header, event }: JsonObject): void {
    const { event_type: type, event_id: eventId } = asRecord(header);
    if (type !== MESSAGE_EVENT) return;
    const [message, from] = [asRecord(asRecord(event).message), asRecord(asRecord(event).sender)];
    // One message can come as two events.
    const ids = [asText(eventId), asText(message.message_id)].filter(Boolean);
    // `map` takes each id, even after one has proved to be known. If a message comes again under a
    // new event id, the result is `[true, false]` and it is dropped. The ids are saved before the
    // answer begins, so that a restart does not answer the message twice.
    const isNew = ids.map((id) => seen.take(id));
    if (ids.length === 0 || isNew.includes(false)) return;
    // The wizard writes the owner beside the ids.
    ctx.state.set({ ...ctx.state.get(), seen: seen.list() });
    const openId = asText(asRecord(from.sender_id).open_id);
    // A missing sender type counts as a person. The bot's own id is excluded besides, or it could
    // answer itself.
    const isPerson = (asText(from.sender_type) || 'user') === 'user' && !(openId && openId === api.knownBot());
    const chatId = asText(message.chat_id);
    if (!isPerson || !chatId) return;
    replies.inOrder(chatId, () => read(chatId, message, openId)).catch((error: unknown) => replies.report(error));
  }

  // Asked early so that `knownBot` soon has an answer. A failure may be ignored, because
  // `isForBot` asks again.
  api.botId().catch(() => {});
  const connection = openLongConnection(ctx, { signal: stopping.signal, replies, onEvent });

  return {
    info: () => ({
      configured: Boolean(ctx.config.appId && ctx.config.appSecret),
      bot: api.knownBot(),
      ws: connection.state(),
      owner: ownerId(),
      advice: replies.advice(),
    }),
    stop: () => stopping.abort(),
    push: (peer, message) => replies.push(message, sender.chat({ chatId: peer }, { repeat: false })),
  };
}
