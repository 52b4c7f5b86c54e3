/*
 * Escapes plain text and makes its Markdown links and bare web addresses clickable. Text between
 * accepted links is gathered in `plain` and searched for bare addresses only when it is written
 * out, so nothing is escaped twice.
 */
import { escapeHtml } from '../../../src/common/escape-html.ts';
import { findLinks } from './links.ts';
import { safeHref } from './safe-urls.ts';

/**
 * The capture group makes `split` keep the addresses: even pieces are ordinary text, odd ones
 * addresses.
 */
const BARE_ADDRESS = /(https?:\/\/[^\s<>"']+)/;
const TRAILING_PUNCTUATION = new Set('.,;:!?)。，；：！？、）');

/** A link that opens elsewhere and tells the target nothing about this page; `label` is HTML. */
export function externalLinkHtml(href: string, label: string, title?: string | null): string {
  const titled = title ? ` title="${escapeHtml(title)}"` : '';
  return `<a href="${escapeHtml(href)}"${titled} target="_blank" rel="noopener noreferrer">${label}</a>`;
}

/** Plain text as HTML in which Markdown links and bare web addresses can be followed. */
export function linkifyPlainText(source?: string | null): string {
  const text = source ?? '';
  let html = '';
  let plain = '';
  let done = 0;
  for (const { start, end, label, address } of findLinks(text, '[', 'plain')) {
    plain += text.slice(done, start);
    done = end;
    if (safeHref(address)) {
      html += linkBareAddresses(plain) + externalLinkHtml(address, escapeHtml(label));
      plain = '';
    } else {
      plain += `[${label}](${address})`;
    }
  }
  return html + linkBareAddresses(plain + text.slice(done));
}

function linkBareAddresses(text: string): string {
  const pieces = text.split(BARE_ADDRESS).map((piece, index) => {
    if (index % 2 === 0) return escapeHtml(piece);
    const address = trimUrlTail(piece);
    return externalLinkHtml(address, escapeHtml(address)) + piece.slice(address.length);
  });
  return pieces.join('');
}

function trimUrlTail(address: string): string {
  let end = address.length;
  while (TRAILING_PUNCTUATION.has(address.charAt(end - 1))) end--;
  return address.slice(0, end);
}
