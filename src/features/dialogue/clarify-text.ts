import type { ClarifyAnswers, ClarifyQuestion, ClarifyRequest } from '../../common/interaction.ts';
import { asRecord, asTrimmed, type JsonObject } from '../../common/json.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';

const KIND_KEYS = {
  single: 'clarifyTool.imKindSingle',
  multi: 'clarifyTool.imKindMulti',
  text: 'clarifyTool.imKindText',
} as const;

/** The questions with their answers, for the model. The answers are as a client sent them, and may be anything. */
export function formatClarifyAnswers({ questions }: ClarifyRequest, { items }: ClarifyAnswers, t: Translate): string {
  const answers = Array.isArray(items) ? items.map(asRecord) : [];
  const blocks = questions.map((question, index) => {
    const item = answers.find(({ id }) => id === question.id) ?? {};
    const note = asTrimmed(item.note) && t('clarifyTool.ansNote', { text: asTrimmed(item.note) });
    return `${index + 1}. ${question.prompt}\n   → ${answerText(question, item, t)}${note}`;
  });
  return [t('clarifyTool.resultHeader'), ...blocks].join('\n');
}

function answerText({ type }: ClarifyQuestion, item: JsonObject, t: Translate): string {
  if (type === 'text') return asTrimmed(item.value ?? item.text) || t('clarifyTool.ansEmpty');
  if (type === 'single') return asTrimmed(item.choice) || t('clarifyTool.ansNone');
  const choices = Array.isArray(item.choices) ? item.choices.map(asTrimmed) : [];
  const other = asTrimmed(item.other) && t('clarifyTool.ansOther', { text: asTrimmed(item.other) });
  return [...choices, other].filter(Boolean).join('、') || t('clarifyTool.ansNone');
}

/** The questions as a plain chat message, to which the user replies in their own words. */
export function formatClarifyForIm({ title, intro, questions }: ClarifyRequest, t: Translate): string {
  const heading = [title.trim(), intro.trim()].filter(Boolean).join('\n');
  const blocks = questions.map((question, index) => {
    const lines = [`${index + 1}. ${question.prompt} (${t(KIND_KEYS[question.type])})`];
    if (question.type === 'text') return lines.join('\n');
    for (const [at, { label, description }] of question.options.entries()) {
      lines.push(`   ${LETTERS[at] ?? at + 1}. ${label}${description ? ` — ${description}` : ''}`);
    }
    if (question.allowOther) lines.push(`   ${t('clarifyTool.imOtherOption')}`);
    return lines.join('\n');
  });
  return [heading, ...blocks, t('clarifyTool.imReplyHint')].join('\n\n').trim();
}
