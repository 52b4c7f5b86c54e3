/*
 * Connects Slack conversations to the host. Events from the socket reach `onEvent`, which drops
 * repeats, the bot's own messages and whatever isn't meant for it; `read` then cleans the text and
 * downloads the files, one message at a time per conversation, and gives back the step that asks
 * the host and posts the answer. Sends go through `chatWith`, where refused credentials become
 * advice in the settings. One abort signal ends the socket and the waits between repeats.
 */
import { openAsBlob } from 'node:fs';
import { basename, join } from 'node:path';
import { errorMessage } from '../../../../common/errors.ts';
import { asList, asRecord, asText, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import { EVENTS } from '../../../../platform/foundation/log/events.ts';
import type { PluginContext } from '../../contract.ts';
import type { Channel } from '../shared/channel-plugin.ts';
import { isPicture } from '../shared/pictures.ts';
import { receiveFile } from '../shared/received-files.ts';
import { type Chat, createReplies } from '../shared/replies.ts';
import { fetchWithin, TRANSFER_MS } from '../shared/requests.ts';
import { createSeenIds } from '../shared/seen-ids.ts';
import { evenPieces } from '../shared/text-pieces.ts';
import { createSlackApi } from './api.ts';
import { openSocketMode } from './connection.ts';
import { escapeText, unescapeText } from './markup.ts';

/**
 * Counted before `escapeText` runs, so the text sent can be longer than this.
 */
const MAX_REPLY_CHARS = 3800;
/**
 * An answer of 30,000 units makes eight pieces: five are sent whole, and the sixth is shortened to
 * end with the note. Questions have no such bound.
 */
const MAX_SEGMENTS = 6;
const MAX_FILE_MB = 1024;

interface Inbound {
  peer: string;
  thread: string;
  isGroup: boolean;
  text: string;
  files: JsonObject[];
}

const isImage = ({ mimetype }: JsonObject, name: string) => asText(mimetype).startsWith('image/') || isPicture(name);

/** People talk to the app's bot, in direct messages and where it is mentioned. A conversation is the host's peer. */
export function openSlack(ctx: PluginContext): Channel {
  const isConfigured = () => Boolean(asText(ctx.config.appToken).trim() && asText(ctx.config.botToken).trim());
  if (!isConfigured()) throw new Error('plugins.slack.appToken / botToken are required');
  const stopping = new AbortController();
  const api = createSlackApi(ctx);
  const replies = createReplies('slack', ctx, stopping.signal);
  // Restored from the stored state, so that an event delivered again after a restart is still
  // recognized.
  const seen = createSeenIds(ctx.state.get().seen);
  /** A message that mentions the bot can come as two events. */
  const taken = createSeenIds([]);

  /** The app's token can hold the connection while the bot's is refused, and with it every answer. */
  function noteRefusal(error: unknown): void {
    if (asRecord(error).fatal !== true) return;
    replies.giveUp(error, ctx.t('plugins.slackTitle'), ctx.t('plugins.slackWsFatal', { message: errorMessage(error) }));
  }

  // Takes three steps: ask for an address, post the bytes there, then publish the file in the
  // conversation. A repeat by `insist` starts again at the first, with a new address.
  async function upload({ path, name }: DeliveredFile, place: JsonObject): Promise<void> {
    const file = ctx.resolveFile(path);
    const shown = name || basename(file);
    const bytes = await openAsBlob(file);
    const fields = new URLSearchParams({ filename: shown, length: String(bytes.size) });
    const { upload_url: url, file_id: id } = await api.call('files.getUploadURLExternal', fields);
    if (!asText(url) || !asText(id)) throw new Error('getUploadURLExternal: empty url');
    const { ok, status } = await fetchWithin({ ms: 120_000 }, 'upload', asText(url), { method: 'POST', body: bytes });
    // This error carries no `retryable` mark, so a refused upload isn't repeated, while a network
    // failure in the line above is.
    if (!ok) throw new Error(`upload: ${status}`);
    // The last step calls the conversation `channel_id`, not `channel`; what remains is
    // `thread_ts`, or nothing outside a thread.
    const { channel, ...thread } = place;
    await api.call('files.completeUploadExternal', { files: [{ id, title: shown }], channel_id: channel, ...thread });
  }

  // Without `repeat`, a send is tried again only if the wait is at most 15 seconds. The usual
  // minute is longer than that, so such a failure goes straight to the host.
  function chatWith(peer: string, thread = '', repeat = true): Chat {
    const place = { channel: peer, ...(thread && { thread_ts: thread }) };
    const send = (work: () => Promise<unknown>) =>
      (repeat ? replies.insist(work) : replies.sendInAMoment(work)).catch((error: unknown) => {
        // The refusal is noted and the error still thrown, since the callers need to know that
        // nothing was sent.
        noteRefusal(error);
        throw error;
      });
    async function post(text: string, most: number, more: JsonObject = {}): Promise<void> {
      for (const piece of evenPieces(text, MAX_REPLY_CHARS, most, ctx.t('plugins.truncated')))
        await send(() => api.call('chat.postMessage', { ...place, text: escapeText(piece), ...more }));
    }
    return {
      say: (text) => post(text, MAX_SEGMENTS),
      ask: (question) => post(question, Infinity, { mrkdwn: false }),
      sendFile: (file) => send(() => upload(file, place)),
    };
  }

  async function noteOf(file: JsonObject): Promise<string> {
    const [name, link] = [asText(file.name), asText(file.url_private)];
    const url = asText(file.url_private_download) || link;
    if (!url) throw new Error('file has no url');
    // A file kept elsewhere is passed on as a link and not fetched: the request below carries the
    // bot's token.
    if (!api.isOwnAddress(url)) return ctx.t('plugins.linkReceived', { name: name || asText(file.title), url });
    const headers = { authorization: `Bearer ${api.botToken()}` };
    const response = await fetchWithin({ ms: TRANSFER_MS }, 'download', url, { headers });
    if (!response.ok) throw new Error(`download: ${response.status}`);
    // A page to log in at, instead of a refusal.
    if (response.headers.get('content-type')?.includes('text/html') && file.mimetype !== 'text/html') {
      throw new Error('download unauthorized (missing files:read?)');
    }
    // A file without a name gets one from its id and type, such as `F12.pdf`, or `file.bin` when
    // both are missing.
    const path = await receiveFile(response.body, {
      folder: join(ctx.paths.ostrelRoot, 'uploads', 'slack'),
      maxMb: MAX_FILE_MB,
      name: name || `${asText(file.id) || 'file'}.${asText(file.filetype) || 'bin'}`,
    });
    return isImage(file, path)
      ? ctx.t('plugins.imageReceived', { path })
      : ctx.t('plugins.fileReceived', { name: name || basename(path), path });
  }

  /** Gives the way to the answer, unless the message says nothing. */
  async function read({ peer, thread, isGroup, text, files }: Inbound): Promise<(() => Promise<void>) | undefined> {
    const chat = chatWith(peer, thread);
    // The bot's id is needed to take its mention out of the text. If it can't be had, the message
    // is still read, with the mention left in.
    if (isGroup) await api.bot().catch((error: unknown) => replies.report(error));
    const { userId } = api.knownBot() ?? {};
    const words = unescapeText(userId ? text.replaceAll(`<@${userId}>`, '') : text).trim();
    // For a conversation that isn't paired nothing is downloaded. A message of just a picture is
    // handed on as `[image]`, so that the host still gets a text.
    if (!ctx.isPaired(peer)) {
      const kind = files[0] && `[${isImage(files[0], '') ? 'image' : 'file'}]`;
      return () => replies.answer({ peer, text: words || kind || '', isGroup }, chat);
    }
    const notes: string[] = [];
    // One after another, so that the notes stand in the order of the files. A file that fails
    // leaves no note, and the others go on.
    for (const file of files) {
      await noteOf(file).then(
        (note) => notes.push(note),
        // Not waited for, since the next messages wait for this one.
        (error: unknown) => void replies.tellFileFailure(error, chat.say),
      );
    }
    const whole = [words, ...notes].filter(Boolean).join('\n');
    if (!whole) return undefined;
    ctx.logger?.info(EVENTS.plugin.message, { plugin: 'slack', peer, chars: whole.length, files: notes.length });
    // Returned rather than run here: `inOrder` calls it once the queue is free again, so a long
    // answer doesn't hold up the reading of the next message.
    return () => replies.answer({ peer, text: whole, isGroup }, chat);
  }

  function onEvent(payload: JsonObject): void {
    if (payload.type !== 'event_callback') return;
    const id = asText(payload.event_id);
    if (id) {
      // Taken and stored before the filters below and before any answer, so an event delivered
      // again is dropped even if handling the first one failed.
      if (!seen.take(id)) return;
      ctx.state.set({ seen: seen.list() });
    }
    const event = asRecord(payload.event);
    const { type, subtype, channel, ts } = event;
    // The check for `undefined` matters while the bot is unknown: an event without a user would
    // otherwise equal the missing id and count as the bot's own.
    const isOwn = asText(event.bot_id) !== '' || (event.user !== undefined && event.user === api.knownBot()?.userId);
    const isMention = type === 'app_mention';
    if (isOwn || !(isMention || type === 'message') || (subtype && subtype !== 'file_share')) return;
    const isGroup = isMention || event.channel_type !== 'im';
    // A plain message in a group is dropped unless `requireMention` is exactly `false`. This must
    // come before `taken`, or the plain event would use up the key and its twin, the mention,
    // would be lost.
    if (isGroup && !isMention && ctx.config.requireMention !== false) return;
    const peer = asText(channel);
    // The twins have different event ids but the same conversation and `ts`, so those two make the
    // key.
    if (!peer || (ts && !taken.take(`${peer} ${asText(ts)}`))) return;
    const inbound = {
      peer,
      thread: asText(event.thread_ts),
      isGroup,
      text: asText(event.text),
      files: asList(event.files).map(asRecord),
    };
    // Not awaited, so the socket's handler returns at once. The queue is per conversation, which
    // its threads share.
    replies.inOrder(peer, () => read(inbound)).catch((error: unknown) => replies.report(error));
  }

  // Asked early so that `onEvent` can tell the bot's own messages. A failure that isn't fatal is
  // passed over here, and the next group message asks again.
  api.bot().catch(noteRefusal);
  const connection = openSocketMode(ctx, { api, signal: stopping.signal, replies, onEvent });

  return {
    info() {
      const user = api.knownBot()?.user;
      return {
        configured: isConfigured(),
        bot: user ? `@${user}` : '',
        ws: replies.advice() ? 'failed' : connection.state(),
        advice: replies.advice(),
      };
    },
    stop: () => stopping.abort(),
    // What the host sends by itself belongs to no thread, and repeating it is mostly left to the
    // host.
    push: (peer, message) => replies.push(message, chatWith(peer, '', false)),
  };
}
