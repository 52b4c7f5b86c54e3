/*
 * Turns a Feishu message into text for the agent, by way of what `words` gives at once and what
 * `body` and `quote` must fetch. Content arrives as a JSON string, is parsed and then handled by
 * message type. Media is downloaded into the uploads folder and named by its path in a note, and
 * forwarded conversations are looked up and summarised. `body` lets a failed download through to
 * its caller, while `quote` reports the failure and goes on without it.
 */
import { basename, join } from 'node:path';
import { errorMessage } from '../../../../common/errors.ts';
import { asList, asNumber, asRecord, asText, isRecord, type JsonObject, parseJson } from '../../../../common/json.ts';
import type { PluginContext } from '../../contract.ts';
import { asQuotation } from '../shared/quotation.ts';
import { receiveFile } from '../shared/received-files.ts';
import type { Replies } from '../shared/replies.ts';
import type { FeishuApi } from './api.ts';
import {
  expandMentionPlaceholders,
  filesInPost,
  forwardedLines,
  type IsBot,
  parsePostToText,
  typeOf,
} from './message-text.ts';

const MEDIA_TYPES = new Set(['image', 'file', 'audio', 'media', 'sticker']);
const LONGEST_EXTRACT = 1500;

/**
 * The quoted message comes before the parent; empty when the message refers to neither.
 */
export const answeredId = (message: JsonObject): string =>
  asText(asRecord(message.quote).message_id) || asText(message.parent_id);

function imageExtension(contentType: string): string {
  // The first kind found in the content type wins, so `image/webp` gives `webp`. A missing or
  // different type counts as `jpg`.
  return ['png', 'gif', 'webp'].find((kind) => contentType.includes(kind)) ?? 'jpg';
}

/** Turns messages into text for the agent, and saves the files that they bring. */
export function createMessageReader(ctx: PluginContext, api: FeishuApi, replies: Replies) {
  const { t } = ctx;

  // A picture is named after the last eight characters of its key, and `name` is ignored for it.
  // Other files keep `name`, or become `file.bin` without one.
  async function download(id: string, key: string, type: 'image' | 'file', name = ''): Promise<string> {
    const response = await api.resource(id, key, type);
    const extension = imageExtension(response.headers.get('content-type') ?? '');
    return receiveFile(response.body, {
      folder: join(ctx.paths.ostrelRoot, 'uploads', 'feishu'),
      maxMb: asNumber(ctx.config.mediaMaxMb) || 30,
      name: type === 'image' ? `${key.slice(-8)}.${extension}` : name || 'file.bin',
    });
  }

  // Gives an empty string for a picture or file without a key, and rejects when a needed download
  // fails. `id` must be the message that holds the file, since `api.resource` is asked with both.
  async function mediaNote(id: string, type: string, content: JsonObject): Promise<string> {
    const [key, imageKey, name] = [content.file_key, content.image_key, content.file_name].map(asText) as [
      string,
      string,
      string,
    ];
    const words = asText(content.text).trim();
    // Nobody may download those.
    if (type === 'sticker') return t('plugins.feishuStickerReceived', { path: '(no file)' });
    if (type === 'image') {
      return imageKey && t('plugins.feishuImageReceived', { path: await download(id, imageKey, 'image') });
    }
    // When the voice message brings its words as text, they are enough: a failed download only
    // drops the path. Without words the download below has to succeed.
    if (type === 'audio' && words) {
      const path = key && (await download(id, key, 'file', 'voice.ogg').catch(() => ''));
      return path ? `${words}\n${t('plugins.feishuVoiceReceived', { path })}` : words;
    }
    if (!key) return type === 'file' ? '' : t('plugins.feishuUnsupported', { type });
    if (type === 'audio') {
      return t('plugins.feishuVoiceReceived', { path: await download(id, key, 'file', 'voice.ogg') });
    }
    // A video without a name becomes `video.mp4`; a nameless file passes an empty name, for which
    // `download` has its own. The note then shows the name under which it was saved.
    const path = await download(id, key, 'file', name || (type === 'media' ? 'video.mp4' : ''));
    const file = { name: name || basename(path), path };
    return type === 'media' ? t('plugins.feishuVideoReceived', file) : t('plugins.feishuFileReceived', file);
  }

  /** Whoever sends a picture with some words sends a rich text. The words count also when a picture is gone. */
  async function notesOfPost(id: string, post: JsonObject): Promise<string[]> {
    const notes: string[] = [];
    for (const { type, content } of filesInPost(post)) {
      // Caught for each file, so that one failure is reported and the other files still get their
      // notes.
      try {
        notes.push(await mediaNote(id, type, content));
      } catch (error) {
        replies.report(error, 'media: ');
      }
    }
    return notes;
  }

  async function forwardNote(id: string, content: JsonObject): Promise<string> {
    const title = asText(content.title) || asText(content.file_name);
    let summary: string;
    try {
      // The first item is taken as the forwarding message itself and the rest as what it holds. An
      // empty answer leaves an empty message, and the summary becomes `(empty)`.
      const [message = {}, ...inside] = await api.messages(id);
      const body = asRecord(message.body);
      const raw = asText(body.content) || asText(body.content_v2);
      const parsed = parseJson(raw);
      const listed = asRecord(parsed).messages;
      // A list inside the body goes before the items that came with it. With neither, the body is
      // read as rich text, or cut to its first 1500 characters.
      if (inside.length > 0 || Array.isArray(listed)) summary = forwardedLines(Array.isArray(listed) ? listed : inside);
      else summary = (isRecord(parsed) && parsePostToText(parsed)) || raw.slice(0, LONGEST_EXTRACT);
    } catch {
      return t('plugins.feishuMergeForward', { content: asQuotation(title || id) });
    }
    return t('plugins.feishuMergeForward', { content: asQuotation(`${title}\n${summary || '(empty)'}`.trim()) });
  }

  /** Knows the bot by its open id, and by the key that stands for it in this message. */
  function botIn(mentions: unknown): IsBot {
    const bot = api.knownBot();
    const keys = asList(mentions)
      .map(asRecord)
      .filter(({ id }) => bot !== '' && asRecord(id).open_id === bot);
    // The bot's id may be unknown and empty, so an empty mention must be ruled out first or it
    // would match.
    return (mention) => mention !== '' && (mention === bot || keys.some(({ key }) => key === mention));
  }

  /** The sender's own words; nothing for what has to be fetched. */
  function words({ message_type: type = 'text', content: raw, mentions }: JsonObject): string {
    const content = asRecord(parseJson(asText(raw)));
    if (type === 'text') return expandMentionPlaceholders(asText(content.text), mentions, api.knownBot(), t);
    if (type !== 'post') return '';
    // Content that is not JSON gives nothing the first time; handed over as a string, it comes
    // back as plain trimmed text.
    return parsePostToText(content, botIn(mentions)) || parsePostToText(asText(raw), botIn(mentions));
  }

  return {
    words,

    /** Stands for what is not fetched. A text that only calls the bot brings nothing. */
    kind({ message_type: type = 'text' }: JsonObject): string {
      return type === 'text' || type === 'post' ? '' : `[${asText(type)}]`;
    },

    /** Fails when a file of the message cannot be fetched. */
    async body(message: JsonObject): Promise<string> {
      const type = asText(message.message_type) || 'text';
      const [id, content] = [asText(message.message_id), asRecord(parseJson(asText(message.content)))];
      if (type === 'text') return words(message);
      // The words come first, then the notes in the order of the files; empty ones leave no blank
      // line.
      if (type === 'post') return [words(message), ...(await notesOfPost(id, content))].filter(Boolean).join('\n');
      if (MEDIA_TYPES.has(type)) return mediaNote(id, type, content);
      return type === 'merge_forward' ? forwardNote(id, content) : t('plugins.feishuUnsupported', { type });
    },

    /** The message that this one refers to. */
    async quote(message: JsonObject): Promise<string> {
      const id = answeredId(message);
      if (!id) return '';
      // A quotation is only an addition, so a failure in here gives an empty string and the
      // message itself can still go on.
      try {
        const [item] = await api.messages(id);
        if (!item) return '';
        const type = typeOf(item, 'text');
        const body = asRecord(item.body);
        const raw = asText(body.content_v2) || asText(body.content);
        const parsed = parseJson(raw);
        // Text that is no JSON object is wrapped, so that the cases below can read it like any
        // other content.
        const content = isRecord(parsed) ? parsed : { text: raw };
        const text = asText(content.text);
        if (type === 'text') return expandMentionPlaceholders(text || raw, item.mentions, api.knownBot(), t);
        if (type === 'post') return parsePostToText(content) || parsePostToText(raw);
        if (MEDIA_TYPES.has(type)) return await mediaNote(id, type, content).catch(() => `[${type}]`);
        // The `await` keeps a rejection inside this `try`; a bare return would pass it to the
        // caller.
        if (type === 'merge_forward') return await forwardNote(id, content);
        return (text || raw || type).slice(0, LONGEST_EXTRACT);
      } catch (error) {
        replies.report(new Error(`quote: ${errorMessage(error)}`));
        return '';
      }
    },
  };
}
