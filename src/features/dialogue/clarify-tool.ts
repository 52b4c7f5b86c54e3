import type { ArgsOf } from '../../agent/tools/parameters.ts';
import { fail, ok } from '../../agent/tools/result.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import type { ClarifyQuestion, ClarifyRequest } from '../../common/interaction.ts';
import { asList } from '../../common/json.ts';
import type { I18n, Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import { formatClarifyAnswers } from './clarify-text.ts';

const TITLE_MAX = 40;

const parameters = (t: Translate) =>
  ({
    type: 'object',
    properties: {
      title: { type: 'string', description: t('clarifyTool.paramTitle') },
      intro: { type: 'string', description: t('clarifyTool.paramIntro') },
      questions: {
        type: 'array',
        description: t('clarifyTool.paramQuestions'),
        items: {
          type: 'object',
          properties: {
            id: { type: 'string', description: t('clarifyTool.paramId') },
            prompt: { type: 'string', description: t('clarifyTool.paramPrompt') },
            type: { type: 'string', enum: ['single', 'multi', 'text'], description: t('clarifyTool.paramType') },
            options: {
              type: 'array',
              description: t('clarifyTool.paramOptions'),
              items: {
                type: 'object',
                properties: {
                  id: { type: 'string', description: t('clarifyTool.paramOptionId') },
                  label: { type: 'string', description: t('clarifyTool.paramOptionLabel') },
                  description: { type: 'string', description: t('clarifyTool.paramOptionDescription') },
                },
                required: ['label'],
              },
            },
            allow_other: { type: 'boolean', description: t('clarifyTool.paramAllowOther') },
            allow_note: { type: 'boolean', description: t('clarifyTool.paramAllowNote') },
            optional: { type: 'boolean', description: t('clarifyTool.paramOptional') },
            placeholder: { type: 'string', description: t('clarifyTool.paramPlaceholder') },
          },
          required: ['prompt'],
        },
      },
    },
    required: ['questions'],
  }) as const;

type ClarifyArgs = ArgsOf<ReturnType<typeof parameters>>;

defineTraits('clarify', {
  title: ({ questions }, t) => t('tools.describeClarify', { count: asList(questions).length }),
});

/** Puts structured questions to the user, by whatever means the channel has. */
export function createClarifyTool({ getI18n }: { getI18n(): I18n }): Tool {
  return defineTool({
    name: 'clarify',
    description: getI18n().t('clarifyTool.toolDescription'),
    parameters: parameters(getI18n().t),
    danger: 'safe',
    exclusive: true,
    async handler(args, { clarify }) {
      const { t } = getI18n();
      const request = toRequest(args);
      if (request.questions.length === 0) return fail(t('clarifyTool.empty'));
      if (!clarify) return ok(t('clarifyTool.unavailable'));

      const answers = await clarify(request);
      if (answers?.imDeferred) return ok(t('clarifyTool.imDeferred'));
      if (!answers || answers.cancelled) return ok(t('clarifyTool.cancelled'));
      return ok(formatClarifyAnswers(request, answers, t));
    },
  });
}

function toRequest({ title = '', intro = '', questions }: ClarifyArgs): ClarifyRequest {
  return {
    title: title.trim().slice(0, TITLE_MAX),
    intro: intro.trim(),
    questions: questions
      .filter(({ prompt }) => prompt.trim())
      .flatMap((given, index) => toQuestion(given, index + 1) ?? []),
  };
}

/** Null for a choice without anything to choose. */
function toQuestion(given: ClarifyArgs['questions'][number], number: number): ClarifyQuestion | null {
  const { type = 'single' } = given;
  const base = { id: given.id?.trim() || `q${number}`, prompt: given.prompt.trim(), optional: given.optional === true };
  if (type === 'text') {
    const placeholder = given.placeholder?.trim();
    return { ...base, type, ...(placeholder && { placeholder }) };
  }
  const options = (given.options ?? [])
    .filter(({ label }) => label.trim())
    .map(({ id, label, description }, index) => ({
      id: id?.trim() || `o${index + 1}`,
      label: label.trim(),
      ...(description?.trim() && { description: description.trim() }),
    }));
  if (options.length === 0) return null;
  return { ...base, type, options, allowOther: given.allow_other === true, allowNote: given.allow_note === true };
}
