// The note lines by which the model learns of a message's mentions.

import { type MentionCandidate, type MentionItem, normalizeMention } from '../../../src/common/mention.ts';
import { type MessageKey, t } from '../../core/i18n/translate.ts';
import { linePattern, templatesOf } from './patterns.ts';

const MENTION_NOTE_KEYS = new Map<string, MessageKey>([
  ['skill', 'citedSkillNote'],
  ['mcp', 'citedMcpNote'],
  ['file', 'citedFileNote'],
  ['entry', 'citedKbEntryNote'],
]);

/** The note of an entry that names its knowledge base. */
const MENTION_NOTE_EXTRA = ['entry', 'citedKbEntryKbNote'] as const;

const ENDS_MENTION = /^$|[\s，。！？,.!?]/;

export function mentionsToLead(mentions: readonly MentionCandidate[]): string[] {
  return mentions.flatMap((candidate) => {
    const mention = normalizeMention(candidate);
    if (!mention) return [];
    const { kind, id, path, kb } = mention;
    const key = kind === 'entry' && kb ? MENTION_NOTE_EXTRA[1] : MENTION_NOTE_KEYS.get(kind);
    return key ? t(key, kind === 'file' ? { path } : { name: id, kb }) : [];
  });
}

/** The longer note of an entry comes first, since the shorter one would match it too. */
function buildMentionPatterns() {
  return [MENTION_NOTE_EXTRA, ...MENTION_NOTE_KEYS].flatMap(([kind, key]) =>
    templatesOf(key).map((template) => ({ kind, pattern: linePattern(template) })),
  );
}

let mentionLinePatterns: ReturnType<typeof buildMentionPatterns> | undefined;

function getMentionLinePatterns() {
  return (mentionLinePatterns ??= buildMentionPatterns());
}

export function matchMentionLine(line: string): MentionCandidate | null {
  for (const { kind, pattern } of getMentionLinePatterns()) {
    const [, id, kb] = pattern.exec(line.trim()) ?? [];
    if (id) return { kind, id, label: id, ...(kb && { kb }) };
  }
  return null;
}

/** Cuts each `@name` out of the text. A mention that the user never typed was added for the model only, and is dropped. */
export function liftInlineMentions(text: string, candidates: readonly MentionCandidate[]) {
  const mentions: MentionItem[] = [];
  let rest = text;
  for (const mention of candidates.flatMap((candidate) => normalizeMention(candidate) ?? [])) {
    const shorter = withoutToken(rest, `@${mention.label}`) ?? withoutToken(rest, `@${mention.id}`);
    if (shorter === null) continue;
    rest = shorter;
    mentions.push(mention);
  }
  return { text: rest.trim(), mentions };
}

function withoutToken(text: string, token: string): string | null {
  for (let at = text.indexOf(token); at >= 0; at = text.indexOf(token, at + 1)) {
    const [before, after] = [text.slice(0, at), text.slice(at + token.length)];
    if (/\S/.test(before.slice(-1)) || !ENDS_MENTION.test(after.charAt(0))) continue;
    // Only the gap that the cut leaves is closed: other runs of blanks may be the indentation of code.
    return before + (/[ \t]/.test(before.slice(-1)) ? after.replace(/^[ \t]+/, '') : after);
  }
  return null;
}
