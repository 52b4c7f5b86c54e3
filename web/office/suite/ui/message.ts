/*
 * Shows a message beside a drawn sign and waits for a button. The text is translated, laid out
 * line by line and handed to the dialog, whose result is narrowed to a button's index or null.
 */
import type { MessageIcon, MessageOptions } from '../contract.ts';
import { h } from '../core/dom.ts';
import { APP_NAME } from '../core/page-identity.ts';
import { replaceable } from '../core/replaceable.ts';
import { t } from '../page/i18n.ts';
import { dialog } from './dialog.ts';

const sign = (shape: string, text: string) =>
  `<svg width="32" height="32" viewBox="0 0 32 32" aria-hidden="true">${shape}${text}</svg>`;
const letter = (text: string, fill: string, y = 23) =>
  `<text x="16" y="${y}" text-anchor="middle" font-family="Georgia,serif" font-weight="700" font-size="20" fill="${fill}">${text}</text>`;
const blue = '<circle cx="16" cy="16" r="14" fill="#2c64c8" stroke="#163b84"/>';

const ICONS: Record<MessageIcon, string> = {
  info: sign(blue, letter('i', '#fff')),
  question: sign(blue, letter('?', '#fff')),
  warn: sign(
    '<path d="M16 3 30.5 28.5h-29z" fill="#f6cf3b" stroke="#a07c08" stroke-linejoin="round"/>',
    letter('!', '#333', 26),
  ),
  error: sign(
    '<circle cx="16" cy="16" r="14" fill="#d33a2c" stroke="#8a1a10"/>',
    '<path d="m11 11 10 10M21 11 11 21" stroke="#fff" stroke-width="3" stroke-linecap="round"/>',
  ),
};

/** Tells or asks the user something. Gives the index of the pressed button, or null. */
export const msg = replaceable(async (text: string, options: MessageOptions = {}): Promise<number | null> => {
  const { icon = 'info', buttons = ['OK'], def = 0 } = options;
  // Translated before it is split, so the dictionary is asked for the whole text, line breaks
  // included.
  const lines = t(text).split('\n');
  const words = h('div', { class: 'msg-text', translate: 'no' });
  // Lines are appended as strings and become text nodes, so markup in a message shows as typed.
  for (const [i, line] of lines.entries()) words.append(...(i > 0 ? [document.createElement('br'), line] : [line]));
  const body = h('div', { class: 'msgbox' }, h('span', { class: 'msg-icon', html: ICONS[icon] }), words);
  window.dispatchEvent(new CustomEvent('mo-message', { detail: { icon } }));
  // The cancel button is found by its label as passed in: one containing "cancel", else one that
  // is exactly "no". "&Yes" and "&No" give index 1, while a lone "OK" gives -1 and no button is
  // marked.
  const bare = buttons.map((label) => label.replaceAll('&', '').toLowerCase());
  const named = bare.findIndex((label) => label.includes('cancel'));
  const cancel = named >= 0 ? named : bare.indexOf('no');
  const result = await dialog({
    title: options.title ?? APP_NAME,
    width: options.width ?? 380,
    body,
    buttons: buttons.map((label, i) => ({ label, primary: i === def, cancel: i === cancel })),
  }).done;
  return typeof result === 'number' ? result : null;
});
