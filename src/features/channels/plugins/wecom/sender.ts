import { createHash, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { asNumber, asRecord, asText, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import type { PluginContext } from '../../contract.ts';
import { asPictureOrFile } from '../shared/pictures.ts';
import type { Chat, Replies } from '../shared/replies.ts';
import { chunkByBytes } from '../shared/text-pieces.ts';
import type { WecomConnection } from './connection.ts';
import { mediaLimitMb } from './media.ts';

/** The platform closes a reply's stream after ten minutes. */
const STREAM_WINDOW_MS = 570_000;
/** How long a message that is not to be repeated waits for a lost connection. */
const RECONNECT_MS = 15_000;
const MAX_TEXT_BYTES = 4096;
const MAX_SEGMENTS = 8;
const UPLOAD_CHUNK_BYTES = 512_000;
const MAX_CHUNKS = 100;

type SentKind = 'image' | 'video' | 'voice' | 'file';

const KINDS: Readonly<Record<string, SentKind>> = {
  '.png': 'image',
  '.jpg': 'image',
  '.jpeg': 'image',
  '.gif': 'image',
  '.mp4': 'video',
  '.mov': 'video',
  '.m4v': 'video',
  '.amr': 'voice',
};

interface Deps {
  connection: WecomConnection;
  replies: Replies;
  /** 1 for one person, 2 for a group, 0 for a chat that never wrote. */
  kindOf: (peer: string) => number;
}

/** Blocks in which nothing is taken for Markdown. */
function toTheLetter(text: string, maxBytes: number): string[] {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((run) => run.length));
  const fence = '`'.repeat(longest + 1);
  return chunkByBytes(text, maxBytes - 2 * (fence.length + 1)).map((piece) => `${fence}\n${piece}\n${fence}`);
}

export function createSender(ctx: PluginContext, { connection, replies, kindOf }: Deps) {
  const { t } = ctx;

  function piecesOf(text: string): string[] {
    const pieces = chunkByBytes(text, asNumber(ctx.config.textChunkLimit));
    const last = pieces[MAX_SEGMENTS - 1];
    if (pieces.length <= MAX_SEGMENTS || last === undefined) return pieces;
    return [...pieces.slice(0, MAX_SEGMENTS - 1), `${last}\n${t('plugins.truncated')}`];
  }

  const sendMessage = (peer: string, msgtype: string, content: JsonObject) =>
    connection.call('aibot_send_msg', { chatid: peer, chat_type: kindOf(peer), msgtype, [msgtype]: content });

  async function uploadMedia(file: FileHandle, path: string, type: SentKind, filename: string): Promise<string> {
    const { size } = await file.stat();
    const chunks = Math.max(1, Math.ceil(size / UPLOAD_CHUNK_BYTES));
    if (chunks > MAX_CHUNKS) throw new Error(`file too large (over ${MAX_CHUNKS} chunks)`);
    const md5 = createHash('md5');
    await pipeline(createReadStream(path), md5);
    const begun = await connection.call('aibot_upload_media_init', {
      type,
      filename,
      total_size: size,
      total_chunks: chunks,
      md5: md5.digest('hex'),
    });
    const uploadId = asText(asRecord(begun.body).upload_id);
    if (!uploadId) throw new Error('upload init: empty upload_id');
    for (let index = 0; index < chunks; index++) {
      const { buffer, bytesRead } = await file.read(
        Buffer.alloc(UPLOAD_CHUNK_BYTES),
        0,
        UPLOAD_CHUNK_BYTES,
        index * UPLOAD_CHUNK_BYTES,
      );
      const data = buffer.toString('base64', 0, bytesRead);
      await connection.call('aibot_upload_media_chunk', { upload_id: uploadId, chunk_index: index, base64_data: data });
    }
    const ended = await connection.call('aibot_upload_media_finish', { upload_id: uploadId });
    const mediaId = asText(asRecord(ended.body).media_id);
    if (!mediaId) throw new Error('upload finish: empty media_id');
    return mediaId;
  }

  async function sendFile(peer: string, { path, name }: DeliveredFile): Promise<void> {
    const absolute = ctx.resolveFile(path);
    const shown = name || basename(absolute);
    await using file = await open(absolute);
    if ((await file.stat()).size > mediaLimitMb(ctx) * 2 ** 20) {
      throw new Error(`media exceeds ${mediaLimitMb(ctx)}MB`);
    }
    async function sendAs(kind: SentKind): Promise<void> {
      const mediaId = await uploadMedia(file, absolute, kind, shown);
      await sendMessage(peer, kind, { media_id: mediaId, ...(kind === 'video' && { title: shown }) });
    }
    const kind = KINDS[extname(shown).toLowerCase()] ?? 'file';
    if (kind === 'image')
      await asPictureOrFile(
        () => sendAs('image'),
        () => sendAs('file'),
      );
    else await sendAs(kind);
  }

  /** Messages of the bot's own accord. */
  function chatWith(peer: string, { repeat = true } = {}): Chat {
    const send = (work: () => Promise<unknown>) =>
      repeat ? replies.insist(() => connection.whenReady().then(work)) : connection.whenReady(RECONNECT_MS).then(work);
    const sendAll = async (pieces: readonly string[]) => {
      for (const content of pieces) await send(() => sendMessage(peer, 'markdown', { content }));
    };
    return {
      say: (text) => sendAll(piecesOf(text)),
      ask: (question) => sendAll(toTheLetter(question, asNumber(ctx.config.textChunkLimit) || MAX_TEXT_BYTES)),
      sendFile: (file) => send(() => sendFile(peer, file)),
    };
  }

  return {
    chatWith,

    /**
     * The chat of a message that is to be answered. Its answer first shows as a placeholder, if so wished, which the
     * answer's beginning then replaces.
     */
    async answerTo(reqId: string, peer: string, withPlaceholder: boolean): Promise<Chat> {
      const startedAt = Date.now();
      const id = randomUUID();
      const respond = (content: string, finish: boolean) =>
        connection.call('aibot_respond_msg', { msgtype: 'stream', stream: { id, finish, content } }, { reqId }).then(
          () => true,
          () => false,
        );
      const isShown = withPlaceholder && (await respond(t('plugins.wecomThinking'), false));
      const chat = chatWith(peer);
      let isAnswered = false;

      async function say(text: string): Promise<void> {
        if (isAnswered) return chat.say(text).then(() => {});
        isAnswered = true;
        await connection.whenReady();
        const pieces = piecesOf(text);
        const first = pieces[0] ?? (isShown ? t('plugins.noReply') : '');
        const isDone = first !== '' && Date.now() - startedAt < STREAM_WINDOW_MS && (await respond(first, true));
        for (const content of pieces.slice(isDone ? 1 : 0)) {
          await replies.insist(() => connection.whenReady().then(() => sendMessage(peer, 'markdown', { content })));
        }
      }
      return { ...chat, say };
    },
  };
}
