import { escapeHtml, unescapeHtml } from '../../../src/common/escape-html.ts';
import { findLinks } from './links.ts';
import { type ImageResolver, safeHref, safeImgSrc } from './safe-urls.ts';

// These run on escaped text.
const BARE_ADDRESS = /(?<=^|[\s(（])https?:\/\/(?:(?!&[lg]t;)[^\s<>)）])+/g;
/**
 * The single-star rule wants no word character outside, so `2*3*4` stays as it is. Chinese
 * characters are not `\w`, so `中*文*字` is emphasised.
 */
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
    // `push` returns the new length, so the first piece becomes `<0>`.
    hold: (html: string, plain = '') => `<${held.push({ html, plain }) - 1}>`,
    asHtml: (text: string) => restore(text, 'html'),
    /** For attribute values, where markup has no place. */
    asPlain: (text: string) => restore(text, 'plain'),
  };
}

/** Renders one line of inline Markdown. */
export function inline(source: string, resolveImageUrl?: ImageResolver): string {
  const { hold, asHtml, asPlain } = createShelf();
  // Undoes the escaping, so that the URL checks and the resolver see `x&y` and not `x&amp;y`.
  const written = (address: string) => unescapeHtml(asPlain(address));
  // Only the tags are shelved. The label stays in the text, where emphasis still applies to it.
  const anchor = (href: string, label: string) =>
    hold(`<a href="${escapeHtml(href)}" target="_blank" rel="noopener">`) + label + hold('</a>');

  const coded = escapeHtml(source).replace(/`([^`]+)`/g, (_, code: string) => hold(`<code>${code}</code>`, code));
  // Images go before links, since the search for `[` would also find the bracket in `![`.
  const pictured = replaceLinks(coded, '![', (description, address) => {
    const src = safeImgSrc(written(address), resolveImageUrl);
    if (!src) return description || address;
    return hold(`<img alt="${asPlain(description)}" src="${escapeHtml(src)}" loading="lazy">`);
  });
  const linked = replaceLinks(pictured, '[', (label, address) => {
    const href = safeHref(written(address));
    return href ? anchor(href, label) : label;
  }).replace(BARE_ADDRESS, (address) => anchor(written(address), address));

  // Emphasis runs before the shelf is emptied, which keeps asterisks in code and in `href` values
  // literal.
  return asHtml(EMPHASIS.reduce((text, [pattern, markup]) => text.replace(pattern, markup), linked));
}

function replaceLinks(escaped: string, opener: '[' | '![', render: (label: string, address: string) => string): string {
  let result = '';
  let done = 0;
  for (const { start, end, label, address } of findLinks(escaped, opener, 'escaped')) {
    result += escaped.slice(done, start) + render(label, address);
    done = end;
  }
  return result + escaped.slice(done);
}
