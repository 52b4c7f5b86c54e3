import { asList, asRecord, asText, asTrimmed, isRecord, type JsonObject, parseJson } from '../../../../common/json.ts';
import { createI18n, type Translate } from '../../../../platform/foundation/i18n/i18n.ts';

const IN_PLAIN: Translate = createI18n('en').t;

/** Tells the bot's own mention by its key or its open id. */
export type IsBot = (mention: string) => boolean;

function elementText(element: unknown, isBot: IsBot): string {
  if (!isRecord(element)) return '';
  const [text, href] = [asText(element.text), asText(element.href)];
  switch (element.tag) {
    case 'a':
      return href ? `[${text || href}](${href})` : text;
    case 'at': {
      const user = asText(element.user_id);
      return isBot(user) ? '' : `@${asText(element.user_name) || user}`;
    }
    case 'img':
      return `[image:${asText(element.image_key)}]`;
    case 'media':
      return `[media:${asText(element.file_key)}]`;
    default:
      return text;
  }
}

interface PostParts {
  title: string;
  rows: unknown[][];
}

function partsOf(post: JsonObject): PostParts {
  const block = asRecord(post.zh_cn ?? post.en_us ?? post);
  const rows = asList(block.content ?? post.content).filter(Array.isArray);
  return { title: asText(block.title) || asText(post.title), rows };
}

/** The pictures and videos in a rich text, as the content of a message of their own would name them. */
export function filesInPost(post: JsonObject): { type: 'image' | 'media'; content: JsonObject }[] {
  const elements = partsOf(post).rows.flat().map(asRecord);
  return elements.flatMap((content) => {
    if (content.tag !== 'img' && content.tag !== 'media') return [];
    return { type: content.tag === 'img' ? 'image' : 'media', content };
  });
}

/** A rich text, or its JSON, as lines of Markdown. The bot's own mention is only what called it, and falls away. */
export function parsePostToText(content: unknown, isBot: IsBot = () => false): string {
  const post = typeof content === 'string' ? parseJson(content) : content;
  if (post === undefined) return asTrimmed(content);
  if (!isRecord(post)) return '';
  const { title, rows } = partsOf(post);
  const lines = rows.map((row) => row.map((element) => elementText(element, isBot)).join(''));
  return [title, ...lines].filter(Boolean).join('\n').trim();
}

/** Puts names in the place of a text's `@_user_1`, and nothing in the place of the bot's. */
export function expandMentionPlaceholders(
  text: string,
  mentions: unknown,
  botOpenId = '',
  t: Translate = IN_PLAIN,
): string {
  const byKey = new Map(asList(mentions).map((mention) => [asRecord(mention).key, asRecord(mention)]));
  const named = text.replace(/@_all|@_user_\d+/g, (key) => {
    const mention = byKey.get(key) ?? {};
    const { open_id: id, user_id: userId } = asRecord(mention.id);
    const [openId, name] = [asText(id), asTrimmed(mention.name)];
    if (botOpenId && openId === botOpenId) return '';
    if (key === '@_all' || userId === 'all' || openId === 'all') return t('plugins.feishuMentionAll');
    if (name) return openId ? t('plugins.feishuMention', { name, openId }) : `@${name}`;
    return openId ? t('plugins.feishuMentionId', { openId }) : key;
  });
  return named.replace(/[ \t]{2,}/g, ' ').trim();
}

/** What a forwarded conversation holds: its first 20 messages, a line each. */
export function forwardedLines(messages: readonly unknown[]): string {
  return messages
    .slice(0, 20)
    .map((each, index) => {
      const message = asRecord(each);
      const { content } = asRecord(message.body);
      const raw = typeof content === 'string' ? content : JSON.stringify(message.content ?? message.body ?? {});
      const parsed = parseJson(raw);
      const text = asText(asRecord(parsed).text) || (isRecord(parsed) && parsePostToText(parsed)) || raw;
      return `${index + 1}. [${typeOf(message, '')}] ${text.slice(0, 200)}`;
    })
    .join('\n');
}

export const typeOf = (message: JsonObject, usual: string): string =>
  asText(message.msg_type) || asText(message.message_type) || usual;
