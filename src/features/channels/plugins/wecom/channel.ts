/*
 * Connects a WeCom bot to the host: messages from the connection become turns, and answers go back
 * through the sender. A message is first checked for repeats and its peer remembered, then the
 * state is saved, and only then is it read and answered in the order kept for that peer. The map
 * of peers tells direct chats from groups, both for reading and for the sender. One abort signal
 * ends the connection and the replies together.
 */
import { asNumber, asRecord, asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { PluginContext } from '../../contract.ts';
import type { Channel } from '../shared/channel-plugin.ts';
import { asQuotation } from '../shared/quotation.ts';
import { createReplies } from '../shared/replies.ts';
import { createSeenIds } from '../shared/seen-ids.ts';
import { openWecomConnection } from './connection.ts';
import { createMessageReader } from './message-text.ts';
import { createSender } from './sender.ts';

const CHAT_SINGLE = 1;
const CHAT_GROUP = 2;
/**
 * Above 500 peers, the 300 added last are kept. Dropping many at once means that this is seldom
 * needed.
 */
const MOST_PEERS = 500;
const KEPT_PEERS = 300;

/** People talk to an AI bot of their company, alone or in groups, which the platform relays only when it is mentioned. */
export function openWecom(ctx: PluginContext): Channel {
  const isConfigured = () => asTrimmed(ctx.config.botId) !== '' && asTrimmed(ctx.config.secret) !== '';
  if (!isConfigured()) throw new Error('plugins.wecom.botId / secret are required');
  const stopping = new AbortController();
  const replies = createReplies('wecom', ctx, stopping.signal);
  const reader = createMessageReader(ctx, replies);
  const stored = ctx.state.get();
  const seen = createSeenIds(stored.seen);
  let peers = new Map(Object.entries(asRecord(stored.peers)).map(([peer, kind]) => [peer, asNumber(kind)]));
  const connection = openWecomConnection(ctx, { signal: stopping.signal, replies, onMessage });
  // Looks the peer up at each call because onMessage may replace the whole map. A peer that isn't
  // remembered gives 0, which is neither kind of chat.
  const sender = createSender(ctx, { connection, replies, kindOf: (peer) => peers.get(peer) ?? 0 });

  /** Gives the way to the answer, unless the message says nothing. */
  async function read(reqId: string, peer: string, message: JsonObject): Promise<(() => Promise<void>) | undefined> {
    const isGroup = peers.get(peer) === CHAT_GROUP;
    // Until a peer is paired, neither the full body nor the quotation is read. If there are no
    // words, the kind of the message stands in for them.
    if (!ctx.isPaired(peer)) {
      const text = reader.words(message, isGroup) || reader.kind(message);
      const chat = await sender.answerTo(reqId, peer, false);
      return () => replies.answer({ peer, text, isGroup }, chat);
    }
    let body: string;
    try {
      body = await reader.body(message, isGroup);
    } catch (error) {
      // A body that can't be read still gets an answer, so the sender learns why nothing else
      // happens.
      const { say } = await sender.answerTo(reqId, peer, false);
      return () => replies.tellFileFailure(error, say);
    }
    if (!body) return undefined;
    const quote = await reader.quote(message.quote);
    // The turn's text names the sender first, since several people can write in one group, then
    // the quotation if there is one, then the message. rawText below carries the message alone.
    const text = [
      ctx.t('plugins.wecomUser', { userId: asText(asRecord(message.from).userid) || '-' }),
      ...(quote ? [ctx.t('plugins.wecomQuote', { content: asQuotation(quote) })] : []),
      ctx.t('plugins.wecomUserMsg', { content: body }),
    ].join('\n');
    ctx.logger?.info(EVENTS.plugin.message, { plugin: 'wecom', peer, chars: text.length });
    const chat = await sender.answerTo(reqId, peer, ctx.config.typingIndicator !== false);
    return () => replies.answer({ peer, text, rawText: body, isGroup }, chat);
  }

  function onMessage(reqId: string, message: JsonObject): void {
    const id = asText(message.msgid);
    // take also records the id, so a message delivered twice is handled once.
    if (!id || !seen.take(id)) return;
    const isGroup = message.chattype === 'group';
    // A group is one peer, whoever writes in it. In a direct chat the peer is the user.
    const peer = asText(isGroup ? message.chatid : asRecord(message.from).userid);
    if (!peer) return;
    peers.set(peer, isGroup ? CHAT_GROUP : CHAT_SINGLE);
    // The size grows only with a new peer, which stands last in the map, so the one writing now
    // isn't dropped.
    if (peers.size > MOST_PEERS) peers = new Map([...peers].slice(-KEPT_PEERS));
    // Saved before the answer begins, so the id is known after a restart even if the answer was
    // cut short.
    ctx.state.set({ seen: seen.list(), peers: Object.fromEntries(peers) });
    // The connection doesn't wait for this, so an error has to be caught here.
    replies.inOrder(peer, () => read(reqId, peer, message)).catch((error: unknown) => replies.report(error));
  }

  return {
    info: () => ({ configured: isConfigured(), ws: connection.state(), advice: replies.advice() }),
    stop: () => stopping.abort(),
    push: (peer, message) => replies.push(message, sender.chatWith(peer, { repeat: false })),
  };
}
