import { esc } from '../core/text.ts';
import { isMac } from '../core/platform.ts';
import { plainText, t } from '../page/i18n.ts';

/** A label without access key and context suffix; "&&" is an ampersand. */
export function plainAmp(text: string | null | undefined): string {
  return plainText(text ?? '').replace(/&(&|(?=\S))/g, (_, second: string) => second);
}

export function stripAmp(text: string): string {
  return plainAmp(t(text));
}

const ELLIPSIS = /(?:\.\.\.|…)$/;

/** A label as a name: translated, without access key and without the dots that promise a dialog. */
export function labelText(text: string): string {
  return stripAmp(text).replace(ELLIPSIS, '').trim();
}

/** The same in English, whatever the page speaks. */
export function englishLabel(text: string): string {
  return plainAmp(text).replace(ELLIPSIS, '').trim();
}

/** Markup of a label, with its access key underlined. */
export function ampHTML(text: string): string {
  return markedHTML(t(text));
}

export function markedHTML(text: string): string {
  const parts = /^((?:[^&]|&&|&(?=\s|$))*)&([^&\s])([^]*)$/.exec(text);
  if (!parts) return esc(text.replaceAll('&&', '&'));
  const [, before = '', key, after = ''] = parts;
  return `${esc(before.replaceAll('&&', '&'))}<u>${esc(key)}</u>${esc(plainAmp(after))}`;
}

/** The lower-case letter after a single "&". */
export function accessKey(text: string): string | null {
  return accessKeyOf(t(text));
}

export function accessKeyOf(text: string): string | null {
  return /^(?:[^&]|&&|&(?=\s|$))*&([^&\s])/.exec(text)?.[1]?.toLowerCase() ?? null;
}

const NAMED_KEYS = new Set([
  'Ctrl',
  'Shift',
  'Alt',
  'Del',
  'Ins',
  'Esc',
  'Home',
  'End',
  'Enter',
  'Tab',
  'Space',
  'Backspace',
  'Page Up',
  'Page Down',
  'PgUp',
  'PgDn',
]);
const MAC_MODIFIERS = [
  ['Alt', '⌥'],
  ['Shift', '⇧'],
  ['Ctrl', '⌘'],
] as const;

/** An accelerator as the user's keyboard has it. */
export function keyText(accelerator: string | null | undefined, mac = isMac): string {
  if (!accelerator) return '';
  // A plus at the end is the key itself, as in "Ctrl++".
  const parts = accelerator.split(/\+(?!$)/);
  const shown = (part: string) => (NAMED_KEYS.has(part) ? t(`${part}|key`) : part);
  if (!mac) return parts.map(shown).join('+');
  const glyphs = MAC_MODIFIERS.filter(([name]) => parts.includes(name)).map(([, glyph]) => glyph);
  const rest = parts.filter((part) => !MAC_MODIFIERS.some(([name]) => name === part));
  return glyphs.join('') + rest.map(shown).join('+');
}
