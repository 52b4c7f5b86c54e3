import type { MentionCandidate } from '../../../src/common/mention.ts';
import type { AskScope, ChatContextItem } from '../../../web/shell/chat-pane/window-fields.ts';

const counts = ({ kind, id, path }: MentionCandidate) => !!kind && !!(id || path);
const mentionDedupeKey = ({ kind = '', id = '' }: MentionCandidate) => (kind ? `${kind}:${id}` : '');

/** The mention of an entry that a question is limited or refers to. `kb` is its base when it doesn't name one. */
export function scopeToMention(scope: AskScope | ChatContextItem | null, kb: string): MentionCandidate | null {
  const id = scope?.id?.trim();
  if (!scope || scope.kind !== 'entry' || !id) return null;
  const label = (scope.title || scope.label || id).trim() || id;
  return { kind: 'entry', id, label, path: scope.path?.trim() ?? '', kb: ('kb' in scope && scope.kb) || kb };
}

/** The scope goes first, unless it is mentioned already. */
export function mergeAskMentions(
  mentions: readonly MentionCandidate[],
  scope: AskScope | null,
  kb: string,
): MentionCandidate[] {
  const kept = mentions.filter(counts);
  const mention = scopeToMention(scope, kb);
  const isThere = mention && kept.some((other) => mentionDedupeKey(other) === mentionDedupeKey(mention));
  return mention && !isThere ? [mention, ...kept] : kept;
}

/** References follow what the user has typed. */
export function appendAskReferences(
  mentions: readonly MentionCandidate[],
  references: readonly ChatContextItem[],
  kb: string,
): MentionCandidate[] {
  const all = mentions.filter(counts);
  const keys = new Set(all.map(mentionDedupeKey));
  for (const reference of references) {
    const mention = scopeToMention(reference, kb);
    if (!mention || keys.has(mentionDedupeKey(mention))) continue;
    keys.add(mentionDedupeKey(mention));
    all.push(mention);
  }
  return all;
}
