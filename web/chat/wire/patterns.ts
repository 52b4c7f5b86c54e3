// A message is read back in whatever language it was written, so its templates become patterns in all of them.

import { escapeRegExp } from '../../../src/common/glob.ts';
import { type MessageKey, MESSAGES } from '../../core/i18n/translate.ts';

const PLACEHOLDER = /\{([a-z]+)\}/i;

export function templatesOf(key: MessageKey): string[] {
  return [MESSAGES['zh-CN'][key], MESSAGES.en[key]].filter((template) => template !== undefined);
}

/** Matches a whole line, with a capture for each placeholder. */
export function linePattern(template: string): RegExp {
  return new RegExp(`^${patternSource(template)}$`);
}

/** Matches a text that begins with the template; the last capture is what follows it. */
export function prefixPattern(template: string): RegExp {
  // A prefix that nothing follows has lost its closing space to trimming.
  const gap = template.endsWith(' ') ? '(?: |$)' : '';
  return new RegExp(`^${patternSource(template.trimEnd())}${gap}([^]*)$`);
}

function patternSource(template: string): string {
  const capture = (name: string) => (name === 'key' ? '([^|｜]+)' : '(.+?)');
  return template
    .split(PLACEHOLDER)
    .map((piece, index) => (index % 2 ? capture(piece) : escapeRegExp(piece)))
    .join('');
}

/** The captures of the first language in which the text matches. */
export function captureTemplate(text: string, key: MessageKey, toPattern = linePattern): string[] | null {
  const matches = templatesOf(key).map((template) => toPattern(template).exec(text));
  return matches.find((match) => match !== null)?.slice(1) ?? null;
}
