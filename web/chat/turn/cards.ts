// Approval and clarification cards: how they are made, reopened, answered and expired.

import type { ClarifyRow, ConfirmRow } from '../../../src/common/history/rows.ts';
import type { ClarifyAnswers, Interaction } from '../../../src/common/interaction.ts';
import { buildClarifyAnswers, buildClarifyReview, clarifyReady, initClarifyDraft } from './clarify.ts';
import type { ChatItem, ClarifyItem, ConfirmItem } from './items.ts';

export type CardItem = ConfirmItem | ClarifyItem;
export type ConfirmScope = 'once' | 'session';

const RESOLVED_KEYS = {
  allowed: 'allow',
  denied: 'denied',
  session: 'allowSession',
  always: 'allowAlways',
  expired: 'confirmExpired',
  answered: 'clarifyAnswered',
  skipped: 'clarifySkipped',
} as const;

type ResolvedKey = (typeof RESOLVED_KEYS)[keyof typeof RESOLVED_KEYS];

export function isCard(item: ChatItem): item is CardItem {
  return item.kind === 'confirm' || item.kind === 'clarify';
}

/**
 * Takes its fields one by one, so a whole stored row can be passed. The card starts out waiting
 * whatever `resolved` the argument holds; a caller that knows the outcome sets it afterwards.
 */
export function confirmCard({ id, text = '', sessionDir = '' }: Pick<ConfirmItem, 'id'> & Partial<ConfirmItem>) {
  return { kind: 'confirm', id, text, sessionDir, resolved: '' } satisfies ConfirmItem;
}

export function clarifyCard({ id, request = {} }: Pick<ClarifyItem, 'id'> & Partial<ClarifyItem>): ClarifyItem {
  return { kind: 'clarify', id, request, draft: initClarifyDraft(request), review: [], resolved: '' };
}

/** The `resolved` value of a stored card. */
export function interactionResolved(row: ConfirmRow | ClarifyRow): string {
  const { status } = row;
  // A cancelled row reads as skipped, whichever kind of card it is.
  if (status !== 'resolved') return { pending: '', expired: 'expired', cancelled: 'skipped' }[status];
  if (row.role === 'clarify') return 'answered';
  // A resolution that is missing counts as a refusal.
  if (!row.resolution?.allow) return 'denied';
  return row.resolution.sessionDir ? 'session' : 'allowed';
}

export function resolvedLabel({ resolved }: Pick<CardItem, 'resolved'>, t: (key: ResolvedKey) => string): string {
  // A waiting card matches no entry and gets an empty label; a value outside the table is shown as
  // it is.
  const key = Object.entries(RESOLVED_KEYS).find(([value]) => value === resolved)?.[1];
  return key ? t(key) : (resolved ?? '');
}

/** Makes the cards that the server still waits on answerable, adding those that the list lacks. */
export function reopenCards(items: ChatItem[], pending: readonly Interaction[]): void {
  for (const entry of pending) {
    // Looked up afresh for each entry, so a repeated one finds the card that the first has just
    // added.
    const card = items.filter(isCard).find(({ id }) => id === entry.id);
    if (card) card.resolved = '';
    if (entry.kind === 'confirm') {
      if (card?.kind === 'confirm') card.text = entry.text || card.text;
      else items.push(confirmCard(entry));
    } else if (card?.kind === 'clarify') {
      card.request = entry.request ?? card.request;
      // The draft has to fit the questions, which may have changed with the request, so it starts
      // empty and earlier input is dropped.
      card.draft = initClarifyDraft(card.request);
    } else {
      items.push(clarifyCard(entry));
    }
  }
}

export function expireCards(items: readonly ChatItem[]): void {
  // Only an empty value is replaced, so a settled card keeps its outcome.
  for (const card of items.filter(isCard)) card.resolved ||= 'expired';
}

/**
 * A refusal ignores the scope: `allow` false with 'session' still gives 'denied'. The caller sees
 * to it that the card is open, as answerConfirm does before it sends.
 */
export function resolveConfirm(item: ConfirmItem, allow: boolean, scope: ConfirmScope = 'once') {
  item.resolved = !allow ? 'denied' : scope === 'once' ? 'allowed' : scope;
  return { id: item.id, allow, scope };
}

/** What submitting the card would send; null when it is settled or not ready. */
export function pendingAnswers(item: ClarifyItem): ClarifyAnswers | null {
  return item.resolved || !clarifyReady(item) ? null : buildClarifyAnswers(item);
}

/** Settles the card with the answers of its form, and gives them. */
export function resolveClarify(item: ClarifyItem, noAnswer?: string): ClarifyAnswers | null {
  // Read before the card settles, because pendingAnswers gives null once `resolved` is set. For
  // the same reason a second call changes nothing and returns null.
  const answers = pendingAnswers(item);
  if (answers)
    Object.assign(item, { review: buildClarifyReview(item.request, answers, noAnswer), resolved: 'answered' });
  return answers;
}

export function skipClarify(item: ClarifyItem): ClarifyAnswers | null {
  // Unlike submitting, skipping needs no completed form; only a settled card turns it down.
  if (item.resolved) return null;
  item.resolved = 'skipped';
  return { cancelled: true };
}
