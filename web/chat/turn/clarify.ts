// From the form of a clarification card to the answers that the agent gets, and back to what the card then shows.

import type {
  ClarifyAnswerItem,
  ClarifyAnswers,
  ClarifyQuestion,
  ClarifyRequest,
} from '../../../src/common/interaction.ts';
import { asList, asRecord, asText, asTexts, asTrimmed, parseJson } from '../../../src/common/json.ts';
import type { AnswerDraft, ClarifyItem, ReviewLine } from './items.ts';

/** The option id of the free-text answer to a choice. */
export const OTHER_OPTION = '__other__';

type Request = Partial<ClarifyRequest> | null | undefined;
type Card = Pick<ClarifyItem, 'request' | 'draft'>;

const emptyDraft = (): AnswerDraft => ({ choice: '', choices: [], other: '', note: '', value: '' });

export function initClarifyDraft(request: Request): ClarifyItem['draft'] {
  return Object.fromEntries((request?.questions ?? []).map(({ id }) => [id, emptyDraft()]));
}

/** Fills a form in again as it was stored. */
export function restoreDraft(draft: ClarifyItem['draft'], stored: string | null): void {
  for (const [id, given] of Object.entries(asRecord(parseJson(stored ?? '')))) {
    const { choice, choices, other, note, value } = asRecord(given);
    const answer = draft[id];
    if (!answer) continue;
    Object.assign(answer, {
      choice: asText(choice),
      choices: asTexts(choices),
      other: asText(other),
      note: asText(note),
      value: asText(value),
    } satisfies AnswerDraft);
  }
}

/** Whether every question that is not optional has its answer. */
export function clarifyReady({ request, draft }: Card): boolean {
  return (request.questions ?? []).every(
    (question) => question.optional || isAnswered(question, draft[question.id] ?? emptyDraft()),
  );
}

function isAnswered({ type }: ClarifyQuestion, draft: AnswerDraft): boolean {
  if (type !== 'single' && type !== 'multi') return !!draft.value.trim();
  const chosen = type === 'single' ? [draft.choice].filter(Boolean) : draft.choices;
  return chosen.includes(OTHER_OPTION) ? !!draft.other.trim() : chosen.length > 0;
}

/** The answers name options by their labels, which is what the model wrote. */
export function buildClarifyAnswers({ request, draft }: Card): { items: ClarifyAnswerItem[] } {
  return { items: (request.questions ?? []).map((question) => answerTo(question, draft[question.id] ?? emptyDraft())) };
}

function answerTo(question: ClarifyQuestion, draft: AnswerDraft): ClarifyAnswerItem {
  const { id } = question;
  if (question.type !== 'single' && question.type !== 'multi') return { id, value: draft.value.trim() };

  const labelOf = (optionId: string) => question.options.find((option) => option.id === optionId)?.label ?? '';
  const [other, note] = [draft.other.trim(), draft.note.trim()];
  if (question.type === 'single') {
    return { id, choice: draft.choice === OTHER_OPTION ? other : labelOf(draft.choice), ...(note && { note }) };
  }
  const choices = draft.choices.map(labelOf).filter(Boolean);
  return { id, choices, ...(other && draft.choices.includes(OTHER_OPTION) && { other }), ...(note && { note }) };
}

/** Stored answers are whatever a client once sent, so nothing about their shape is taken for granted. */
export function buildClarifyReview(request: Request, answers: ClarifyAnswers | null, noAnswer = '-'): ReviewLine[] {
  const given = asList(answers?.items).map(asRecord);
  return (request?.questions ?? []).map(({ id, prompt, type }) => {
    const { choice, choices, other, value, note } = given.find((answer) => asText(answer.id) === String(id)) ?? {};
    if (type !== 'single' && type !== 'multi') return { prompt, answer: asTrimmed(value) || noAnswer, note: '' };
    const chosen = type === 'single' ? [choice] : [...asList(choices), other];
    return { prompt, answer: chosen.map(asTrimmed).filter(Boolean).join('、') || noAnswer, note: asTrimmed(note) };
  });
}
