import { openAsBlob } from 'node:fs';
import { basename, extname, join } from 'node:path';
import { errorMessage } from '../../../../common/errors.ts';
import { asList, asNumber, asRecord, asText, asTrimmed, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { PluginContext } from '../../contract.ts';
import type { Channel } from '../shared/channel-plugin.ts';
import { keepTrying, pause } from '../shared/connection-loop.ts';
import { asPictureOrFile, isPicture } from '../shared/pictures.ts';
import { asQuotation } from '../shared/quotation.ts';
import { receiveFile, safeFileName } from '../shared/received-files.ts';
import { type Chat, createReplies } from '../shared/replies.ts';
import { evenPieces } from '../shared/text-pieces.ts';
import { createTelegramApi } from './api.ts';
import { type Inbound, isForBot, isForwarded, resolveInbound } from './inbound.ts';

const POLL_TIMEOUT = 30;
/** When a poll without an answer is given up. */
const POLL_LIMIT_MS = 45_000;
const MAX_REPLY_CHARS = 4096;
const MAX_SEGMENTS = 4;
const MAX_FILE_MB = 2048;
/** How long after its last picture an album counts as complete. */
const ALBUM_PAUSE_MS = 1000;
const EXTENSIONS: Readonly<Record<string, string>> = { video: '.mp4', sticker: '.webp', image: '.jpg' };

type Media = Extract<Inbound, { fileId: string }>;

/** People talk to the bot in private chats, and in groups where they mention or answer it. */
export function openTelegram(ctx: PluginContext): Channel {
  if (!asTrimmed(ctx.config.botToken)) throw new Error('plugins.telegram.botToken is required');
  const { t } = ctx;
  const stopping = new AbortController();
  const { signal } = stopping;
  const api = createTelegramApi(ctx);
  const replies = createReplies('telegram', ctx, signal);
  let offset = asNumber(ctx.state.get().offset);
  let state: 'idle' | 'ok' | 'failed' = 'idle';
  /** Where in a group with topics the bot was last addressed. What names no topic shows in the general one. */
  const topics = new Map<string, number>();
  /** Where the messages came from that the agent has in hand. It takes those of a group one after another. */
  const answering = new Set<JsonObject>();
  /** What has come of each album so far. */
  const albums = new Map<string, string[]>();
  let isReading = false;

  async function sendFile(place: JsonObject, { path, name }: DeliveredFile): Promise<void> {
    const file = ctx.resolveFile(path);
    const shown = name || basename(file);
    const bytes = await openAsBlob(file);
    function upload(method: string, field: string): Promise<unknown> {
      const form = new FormData();
      for (const [key, value] of Object.entries(place)) form.append(key, asText(value));
      form.append(field, bytes, shown);
      return api.call(method, { form });
    }
    const asFile = () => upload('sendDocument', 'document');
    if (isPicture(shown)) await asPictureOrFile(() => upload('sendPhoto', 'photo'), asFile);
    else await asFile();
  }

  function placeOf(peer: string): JsonObject {
    const topic = topics.get(peer);
    return { chat_id: peer, ...(topic && { message_thread_id: topic }) };
  }

  /** What was meant for a topic that has been closed or deleted since comes in the general one. */
  async function inPlace(place: JsonObject, send: (place: JsonObject) => Promise<unknown>): Promise<unknown> {
    try {
      return await send(place);
    } catch (error) {
      const { message_thread_id: topic, ...chat } = place;
      if (!topic || !/thread not found|topic_/i.test(errorMessage(error))) throw error;
      return send(chat);
    }
  }

  function chatIn(place: JsonObject, send: (work: () => Promise<unknown>) => Promise<unknown> = replies.insist): Chat {
    async function sayWithin(most: number, text: string): Promise<void> {
      for (const piece of evenPieces(text, MAX_REPLY_CHARS, most, t('plugins.truncated')))
        await send(() => inPlace(place, (at) => api.call('sendMessage', { json: { ...at, text: piece } })));
    }
    return {
      say: (text) => sayWithin(MAX_SEGMENTS, text),
      ask: (question) => sayWithin(Infinity, question),
      sendFile: (file) => send(() => inPlace(place, (at) => sendFile(at, file))),
    };
  }

  async function noteOf({ kind, fileId, fileName }: Media): Promise<string> {
    const { path: remote, body } = await api.file(fileId);
    const extension = kind === 'voice' ? '.ogg' : extname(remote) || (EXTENSIONS[kind] ?? '.bin');
    const path = await receiveFile(body, {
      folder: join(ctx.paths.ostrelRoot, 'uploads', 'telegram'),
      maxMb: MAX_FILE_MB,
      name: extname(safeFileName(fileName)) ? fileName : `${kind}-${fileId.slice(-8)}${extension}`,
    });
    const name = fileName || basename(path);
    switch (kind) {
      case 'image':
        return t('plugins.imageReceived', { path });
      case 'voice':
        return t('plugins.voiceReceived', { path });
      case 'sticker':
        return t('plugins.stickerReceived', { path });
      case 'video':
      case 'animation':
        return t('plugins.videoReceived', { name, path });
      case 'audio':
        return t('plugins.audioReceived', { name, path });
      case 'file':
        return t('plugins.fileReceived', { name, path });
    }
  }

  function dispatch(peer: string, said: string | Promise<string>, isGroup: boolean, isQuoted = false): Promise<void> {
    const place = placeOf(peer);
    return replies.inOrder(peer, async () => {
      const words = await said;
      const message = isQuoted
        ? { text: t('plugins.telegramForwarded', { content: asQuotation(words) }), rawText: '' }
        : { text: words };
      await api.call('sendChatAction', { json: { ...place, action: 'typing' } }).catch(() => {});
      return async () => {
        answering.add(place);
        await replies.answer({ peer, isGroup, ...message }, chatIn(place));
        answering.delete(place);
      };
    });
  }

  /** The pictures of an album are messages of their own, and only one has the caption. They make one turn. */
  async function gather(album: string, part: string): Promise<string> {
    const parts = [part];
    albums.set(album, parts);
    for (let seen = 0; isReading || parts.length > seen;) {
      seen = parts.length;
      await pause(ALBUM_PAUSE_MS, signal);
    }
    albums.delete(album);
    return parts.join('\n');
  }

  /** Completes when the message has been read; its turn goes on apart. */
  async function receive(message: JsonObject): Promise<void> {
    const { id, type } = asRecord(message.chat);
    const peer = asText(id);
    if (!peer) return;
    const isGroup = type === 'group' || type === 'supergroup';
    const album = message.media_group_id ? `${peer} ${asText(message.media_group_id)}` : '';
    if (isGroup) {
      const bot = await api.bot();
      if (ctx.config.requireMention !== false && !isForBot(message, bot) && !albums.has(album)) return;
    }
    const inbound = resolveInbound(message, api.knownBot(), t);
    if (!inbound) return;
    topics.set(peer, message.is_topic_message === true ? asNumber(message.message_thread_id) : 0);
    // Not repeated, since the next messages wait for it.
    const { say } = chatIn(placeOf(peer), (work) => work());
    if (inbound.kind === 'unsupported') {
      await say(t('plugins.telegramUnsupported')).catch(() => {});
      return;
    }

    let text = inbound.kind === 'note' ? inbound.note : '';
    if (inbound.kind !== 'note') {
      if (!ctx.isPaired(peer)) return void dispatch(peer, inbound.caption || `[${inbound.kind}]`, isGroup);
      try {
        text = await noteOf(inbound);
      } catch (error) {
        return replies.tellFileFailure(error, say);
      }
    }
    const whole = [text, inbound.caption].filter(Boolean).join('\n');
    ctx.logger?.info(EVENTS.plugin.message, { plugin: 'telegram', peer, chars: whole.length });
    const known = albums.get(album);
    if (known) known.push(whole);
    else void dispatch(peer, album ? gather(album, whole) : whole, isGroup, isForwarded(message));
  }

  async function poll(): Promise<void> {
    state = 'ok';
    const query = { offset: String(offset), timeout: String(POLL_TIMEOUT), allowed_updates: '["message"]' };
    for (const each of asList(await api.call('getUpdates', { query, ms: POLL_LIMIT_MS, signal }))) {
      if (signal.aborted) return;
      const update = asRecord(each);
      const id = asNumber(update.update_id);
      if (id >= offset) {
        // Before it is handled, so that nothing is ever answered twice.
        ctx.state.set({ offset: id + 1 });
        offset = id + 1;
      }
      isReading = true;
      await receive(asRecord(update.message)).catch((error: unknown) => replies.report(error));
      isReading = false;
    }
  }

  async function run(): Promise<void> {
    const fatal = await keepTrying(poll, { signal, baseMs: 1000, onFailure: (error) => replies.report(error) });
    state = fatal ? 'failed' : 'idle';
    if (!fatal) return;
    const body = t('plugins.telegramTokenFatal', { message: errorMessage(fatal) });
    replies.giveUp(fatal, t('plugins.telegramTitle'), body);
  }

  api.bot().catch(() => {});
  void run();

  return {
    info() {
      const name = api.knownBot()?.username;
      const configured = asTrimmed(ctx.config.botToken) !== '';
      return { configured, bot: name ? `@${name}` : '', polling: state, advice: replies.advice() };
    },
    stop: () => stopping.abort(),
    push(peer, message) {
      const place = answering.values().find(({ chat_id: id }) => id === peer) ?? placeOf(peer);
      return replies.push(message, chatIn(place, replies.sendInAMoment));
    },
  };
}
