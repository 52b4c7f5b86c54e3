import { isRecord, type JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

// An approval means something only if the user has seen all that it covers, as it is.

/** What shows nothing, or shows the text around it in another order. */
const UNSEEN = /[\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}\p{Zl}\p{Zp}\u2800]/gu;
/** Of those, what belongs to lines, words and emojis. */
const HARMLESS = new Set('\n\t\u200c\u200d\ufe0e\ufe0f');
const EMPTY_LINES = /\n(?:[^\S\n]*\n){3,}/g;

/** The summary of a call, and a paragraph with every argument in full that is not `described` there. */
export function questionOf(summary: string, args: JsonObject, described: readonly string[] = []): string {
  const others = Object.entries(args).filter(([name]) => !described.includes(name));
  return [summary, argumentLines(Object.fromEntries(others)).join('\n')].filter(Boolean).join('\n\n');
}

/** One argument a line. What an argument has of lines and members is indented, so that none can pose as another. */
export function argumentLines(args: JsonObject): string[] {
  return Object.entries(args).flatMap(([name, value]) => {
    const lines = linesOf(value);
    const fits = lines.length === 1 && (typeof value !== 'object' || value === null);
    return fits ? [`${name}: ${lines[0]}`] : [`${name}:`, ...indented(lines)];
  });
}

function linesOf(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap((item) => indented(linesOf(item), '- '));
  return isRecord(value) ? argumentLines(value) : String(value).split(/\r?\n/);
}

function indented(lines: string[], mark = '  '): string[] {
  return lines.map((line, index) => `${index === 0 ? mark : '  '}${line}`);
}

/** Spells out what cannot be seen, and folds the empty lines that would push the rest out of view. */
export function legible(text: string, t: Translate): string {
  const spelled = text.replaceAll('\r\n', '\n').replace(UNSEEN, (character) => {
    if (HARMLESS.has(character)) return character;
    const code = character.codePointAt(0) ?? 0;
    return code < 0x100 ? `\\x${code.toString(16).padStart(2, '0')}` : `\\u{${code.toString(16)}}`;
  });
  return spelled.replace(EMPTY_LINES, (run) => `\n${t('tools.emptyLines', { count: run.split('\n').length - 2 })}\n`);
}
