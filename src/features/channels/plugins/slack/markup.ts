// Slack's texts mark up links and mentions with angle brackets, and escape those that are only characters.

const ENTITIES: Readonly<Record<string, string>> = { '&amp;': '&', '&lt;': '<', '&gt;': '>' };
const ESCAPES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' };

export const unescapeText = (text: string): string =>
  text.replace(/&(?:amp|lt|gt);/g, (entity) => ENTITIES[entity] ?? '');

const escapeAll = (text: string) => text.replace(/[&<>]/g, (character) => ESCAPES[character] ?? '');

/** Links and mentions of one person stay; nothing in the text can call a whole channel. */
export function escapeText(text: string): string {
  return text
    .split(/(<(?:@[UW][A-Z0-9]+|https?:\/\/[^<>\s|]+(?:\|[^<>\n]*)?)>)/)
    .map((part, index) => (index % 2 === 1 ? `<${escapeAll(part.slice(1, -1))}>` : escapeAll(part)))
    .join('');
}
