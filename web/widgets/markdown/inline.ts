import { escapeHtml, unescapeHtml } from '../../../src/common/escape-html.ts';
import { type ImageResolver, safeHref, safeImgSrc } from './safe-urls.ts';

// All of these run on escaped text.
const TARGET = String.raw`\(([^)\s]+)(?:\s+&quot;(?:(?!&quot;).)*&quot;)?\)`;
const IMAGE = new RegExp(String.raw`!\[([^\]]*)\]${TARGET}`, 'gs');
const LINK = new RegExp(String.raw`\[([^\]]+)\]${TARGET}`, 'gs');
const BARE_ADDRESS = /(?<=^|[\s(（])https?:\/\/(?:(?!&[lg]t;)[^\s<>)）])+/g;
const EMPHASIS: readonly (readonly [RegExp, string])[] = [
  [/\*\*\*([^*]+)\*\*\*/g, '<strong><em>$1</em></strong>'],
  [/\*\*([^*]+)\*\*/g, '<strong>$1</strong>'],
  [/(?<![*\w])\*([^*]+)\*(?!\w)/g, '<em>$1</em>'],
  [/~~([^~]+)~~/g, '<del>$1</del>'],
];

/**
 * Keeps finished markup out of the way of later rules. Its stand-in is a number in angle brackets,
 * which escaped text cannot hold.
 */
function createShelf() {
  const held: { html: string; plain: string }[] = [];
  const restore = (text: string, form: 'html' | 'plain') =>
    text.replace(/<(\d+)>/g, (_, index: string) => held[Number(index)]?.[form] ?? '');
  return {
    hold: (html: string, plain = '') => `<${held.push({ html, plain }) - 1}>`,
    asHtml: (text: string) => restore(text, 'html'),
    /** For attribute values, where markup has no place. */
    asPlain: (text: string) => restore(text, 'plain'),
  };
}

/** Renders one line of inline Markdown. */
export function inline(source: string, resolveImageUrl?: ImageResolver): string {
  const { hold, asHtml, asPlain } = createShelf();
  const written = (address: string) => unescapeHtml(asPlain(address));
  const anchor = (href: string, label: string) =>
    hold(`<a href="${escapeHtml(href)}" target="_blank" rel="noopener">`) + label + hold('</a>');

  const linked = escapeHtml(source)
    .replace(/`([^`]+)`/g, (_, code: string) => hold(`<code>${code}</code>`, code))
    .replace(IMAGE, (_, description: string, address: string) => {
      const src = safeImgSrc(written(address), resolveImageUrl);
      if (!src) return description || address;
      return hold(`<img alt="${asPlain(description)}" src="${escapeHtml(src)}" loading="lazy">`);
    })
    .replace(LINK, (_, label: string, address: string) => {
      const href = safeHref(written(address));
      return href ? anchor(href, label) : label;
    })
    .replace(BARE_ADDRESS, (address) => anchor(written(address), address));

  return asHtml(EMPHASIS.reduce((text, [pattern, markup]) => text.replace(pattern, markup), linked));
}
