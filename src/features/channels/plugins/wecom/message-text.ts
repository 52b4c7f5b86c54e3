import { asList, asRecord, asText, asTrimmed, isRecord, type JsonObject } from '../../../../common/json.ts';
import type { PluginContext } from '../../contract.ts';
import type { Replies } from '../shared/replies.ts';
import { downloadMedia, type MediaKind } from './media.ts';

/** The bot's name is not told, so every name at the start counts as its. */
export function stripLeadingMentions(text: string): string {
  return text.replace(/^\s*(?:@\S+\s*)+/, '').trim();
}

/** Any value as JSON of a bounded length. */
export function describeRawBody(value: unknown, { maxField = 512, maxTotal = 4096 } = {}): string {
  const text = JSON.stringify(value, (_key, field: unknown) =>
    typeof field === 'string' && field.length > maxField
      ? `${field.slice(0, 128)}…(${field.length} chars truncated)`
      : field,
  );
  return text.length > maxTotal ? `${text.slice(0, maxTotal)}…` : text;
}

const contentOf = (part: unknown) => asText(asRecord(part).content);
const isMedia = (type: string): type is MediaKind => type === 'image' || type === 'file' || type === 'video';

/** Turns messages into text for the agent, and saves the files that they bring. */
export function createMessageReader(ctx: PluginContext, replies: Replies) {
  const { t } = ctx;

  async function mediaNote(message: JsonObject, type: MediaKind): Promise<string> {
    const saved = await downloadMedia(ctx, asRecord(message[type]), type);
    if (type === 'image') return t('plugins.wecomImageReceived', { path: saved.path });
    return type === 'video' ? t('plugins.wecomVideoReceived', saved) : t('plugins.wecomFileReceived', saved);
  }

  const itemsOf = ({ mixed }: JsonObject) => asList(asRecord(mixed).msg_item).map(asRecord);

  /** The sender's own words; nothing for what has to be fetched. */
  function words(message: JsonObject, isGroup: boolean): string {
    const type = asText(message.msgtype) || 'text';
    if (type === 'voice') return contentOf(message.voice).trim();
    const parts = type === 'mixed' ? itemsOf(message).filter(({ msgtype }) => msgtype === 'text') : [message];
    return parts
      .map(({ text }, index) =>
        isGroup && index === 0 ? stripLeadingMentions(contentOf(text)) : contentOf(text).trim(),
      )
      .filter(Boolean)
      .join('\n');
  }

  async function mixedBody(message: JsonObject, isGroup: boolean): Promise<string> {
    const lines: string[] = [];
    let isFirst = isGroup;
    for (const item of itemsOf(message)) {
      if (item.msgtype === 'text') {
        lines.push(words(item, isFirst));
        isFirst = false;
      } else if (item.msgtype === 'image') lines.push(await mediaNote(item, 'image'));
    }
    return lines.filter(Boolean).join('\n');
  }

  return {
    words,

    /** Stands for what is not fetched. A text that only calls the bot brings nothing. */
    kind({ msgtype: type = 'text' }: JsonObject): string {
      return type === 'text' || type === 'voice' ? '' : `[${asText(type)}]`;
    },

    /** Fails when a file of the message cannot be fetched. */
    async body(message: JsonObject, isGroup: boolean): Promise<string> {
      const type = asText(message.msgtype) || 'text';
      if (type === 'text' || type === 'voice') return words(message, isGroup);
      if (type === 'mixed') return mixedBody(message, isGroup);
      if (isMedia(type)) return mediaNote(message, type);
      replies.report(new Error(`unknown msgtype: ${type}`));
      return t('plugins.wecomRawMessage', { type, json: describeRawBody(message[type] ?? message) });
    },

    /** The message that this one refers to. */
    async quote(given: unknown): Promise<string> {
      if (!isRecord(given)) return '';
      const type = asText(given.msgtype);
      if (!type) return '';
      if (type === 'text' || type === 'voice') return contentOf(given[type]).trim();
      if (isMedia(type)) return mediaNote(given, type).catch(() => `[${type}]`);
      if (type !== 'mixed') return `[${type}] ${describeRawBody(given[type] ?? given, { maxTotal: 512 })}`;
      return itemsOf(given)
        .map((item) =>
          item.msgtype === 'text' ? contentOf(item.text).trim() : `[${asTrimmed(item.msgtype) || 'media'}]`,
        )
        .filter(Boolean)
        .join('\n');
    },
  };
}
