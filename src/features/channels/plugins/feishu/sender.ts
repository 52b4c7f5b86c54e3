/*
 * Turns texts, questions and files into messages of the Feishu API. All of them end in `deliver`,
 * which either answers a given message or writes to the chat, and notes the id of what it sent in
 * one set that the chats of a sender share. Pieces go out one after another, each inside its own
 * retry, so that their order holds and a repeat doesn't send the earlier ones again.
 */
import { openAsBlob } from 'node:fs';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { asNumber, asRecord, asText, type JsonObject } from '../../../../common/json.ts';
import type { DeliveredFile } from '../../../../common/message/record.ts';
import type { PluginContext } from '../../contract.ts';
import { asPictureOrFile, isPicture } from '../shared/pictures.ts';
import type { Chat, Replies } from '../shared/replies.ts';
import { chunkText } from '../shared/text-pieces.ts';
import type { FeishuApi } from './api.ts';

/** A rich text may hold about 30 KB. */
const MAX_HARD_CHARS = 28_000;
const MOST_REMEMBERED = 200;

interface Target {
  chatId: string;
  /** The message to answer. */
  replyTo?: string;
  /** Whom to mention at the start. */
  atOpenId?: string;
}

/** Sends texts and files into chats, and remembers which messages were the bot's. */
export function createSender(ctx: PluginContext, api: FeishuApi, replies: Replies) {
  const sent = new Set<string>();

  // A failed call throws before an id is noted, so the set holds ids that the platform gave back.
  async function deliver({ chatId, replyTo }: Target, type: string, content: JsonObject): Promise<void> {
    const message = { msg_type: type, content: JSON.stringify(content) };
    const inThread = ctx.config.replyInThread === true ? { reply_in_thread: true } : {};
    const answer = replyTo
      ? await api.call(`/open-apis/im/v1/messages/${encodeURIComponent(replyTo)}/reply`, {
          method: 'POST',
          json: { ...message, ...inThread },
        })
      : await api.call('/open-apis/im/v1/messages?receive_id_type=chat_id', {
          method: 'POST',
          json: { receive_id: chatId, ...message },
        });
    const id = asText(answer.message_id);
    if (id) sent.add(id);
    // A set iterates in the order of insertion, so the first entry is the oldest. One call adds at
    // most one id, so dropping one is enough: the 201st pushes out the first.
    const [oldest] = sent;
    if (sent.size > MOST_REMEMBERED && oldest) sent.delete(oldest);
  }

  const post = (elements: JsonObject[]) => ({ zh_cn: { content: [elements] } });

  /** As Markdown, or as plain text where the platform refuses that. */
  async function deliverPiece(target: Target, text: string): Promise<void> {
    try {
      await deliver(target, 'post', post([{ tag: 'md', text }]));
    } catch (error) {
      // A passing failure goes up to `insist`, which tries the same piece again as Markdown.
      // Falling back here would lose the formatting for a mere rate limit.
      if (asRecord(error).retryable === true) throw error;
      await deliver(target, 'text', { text });
    }
  }

  function piecesOf(text: string): string[] {
    // A pair of surrogates stays whole.
    const kept = text.slice(0, MAX_HARD_CHARS).replace(/[\ud800-\udbff]$/, '');
    // Of 30,000 units the first 28,000 stay, or 27,999 if the cut would split a pair, and the note
    // follows on a line of its own.
    const bounded = text.length > MAX_HARD_CHARS ? `${kept}\n${ctx.t('plugins.truncated')}` : text;
    return chunkText(bounded, asNumber(ctx.config.textChunkLimit));
  }

  async function sendFile(target: Target, { path, name }: DeliveredFile): Promise<void> {
    const file = ctx.resolveFile(path);
    const maxMb = asNumber(ctx.config.mediaMaxMb) || 30;
    // Checked before anything is uploaded. A limit of 0 counts as 30 MB, which is 31,457,280
    // bytes; a file of exactly that size still passes.
    if ((await stat(file)).size > maxMb * 2 ** 20) throw new Error(`media exceeds ${maxMb}MB`);
    const shown = name || basename(file);

    async function upload(kind: 'image' | 'file', fields: Record<string, string>): Promise<void> {
      const form = new FormData();
      for (const [key, value] of Object.entries(fields)) form.append(key, value);
      form.append(kind, await openAsBlob(file), shown);
      // `kind` names the form field, the path and the key alike: `image` is posted to `images` and
      // gives `image_key`, which the message then refers to.
      const key = `${kind}_key`;
      const answer = await api.call(`/open-apis/im/v1/${kind}s`, { method: 'POST', form });
      await deliver(target, kind, { [key]: answer[key] });
    }
    const asFile = () => upload('file', { file_type: 'stream', file_name: shown });
    if (isPicture(shown)) await asPictureOrFile(() => upload('image', { image_type: 'message' }), asFile);
    else await asFile();
  }

  return {
    isOwn: (messageId: string) => sent.has(messageId),

    chat(target: Target, { repeat = true } = {}): Chat {
      const send = (work: () => Promise<void>) => (repeat ? replies.insist(work) : work());
      const { atOpenId } = target;
      return {
        async say(text) {
          const mention = atOpenId ? `<at user_id="${atOpenId}"></at> ` : '';
          // The mention is added before the cutting, so it counts towards the limit and stands in
          // the first piece. An empty text sends nothing, not even the mention.
          for (const piece of text ? piecesOf(mention + text) : []) await send(() => deliverPiece(target, piece));
        },
        async ask(question) {
          const mention = atOpenId ? [{ tag: 'at', user_id: atOpenId }] : [];
          for (const [index, text] of chunkText(question, asNumber(ctx.config.textChunkLimit)).entries()) {
            const elements = [...(index === 0 ? mention : []), { tag: 'text', text }];
            await send(() => deliver(target, 'post', post(elements)));
          }
        },
        sendFile: (file) => send(() => sendFile(target, file)),
      };
    },
  };
}
