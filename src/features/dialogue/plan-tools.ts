import { advancePlan, planView, renderPlanState, retryPlan } from '../../agent/plan.ts';
import type { Session } from '../../agent/sessions/session.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { asList } from '../../common/json.ts';
import type { PlanStep } from '../../common/plan.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import type { SessionToolHost } from './session-api.ts';

const CLEARED = { cleared: true } as const;

defineTraits('plan', {
  title({ action, steps }, t) {
    if (action === 'show') return t('tools.describePlanShow');
    if (action === 'clear') return t('tools.describePlanClear');
    return t('tools.describePlanSet', { count: asList(steps).length });
  },
});

export function createPlanTool({ getI18n, getApi }: SessionToolHost): Tool {
  const { t } = getI18n();
  return defineTool({
    name: 'plan',
    description: t('planTool.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: ['set', 'show', 'clear'], description: t('planTool.paramAction') },
        steps: {
          type: 'array',
          description: t('planTool.paramSteps'),
          items: {
            type: 'object',
            properties: {
              intent: { type: 'string', description: t('planTool.paramIntent') },
              verify: { type: 'string', description: t('planTool.paramVerify') },
            },
            required: ['intent'],
          },
        },
      },
      required: ['action'],
    },
    danger: 'safe',
    handler: ({ action, steps = [] }) => PLAN_ACTIONS[action](getApi().getCurrent().session, getI18n().t, steps),
  });
}

type PlanAction = (session: Session, t: Translate, steps: { intent: string; verify?: string }[]) => ToolResult;

const PLAN_ACTIONS: Record<'set' | 'show' | 'clear', PlanAction> = {
  set(session, t, steps) {
    const plan = session.setPlan(steps.filter(({ intent }) => intent.trim()));
    if (!plan?.[0]) return fail(t('planTool.needSteps'));
    const list = plan.map(({ step, intent }) => `${step}. ${intent}`).join('\n');
    return {
      content: t('planTool.setDone', { count: plan.length, list, ...stepWords(plan[0], t) }),
      plan: planView(plan),
    };
  },

  show: ({ plan }, t) =>
    plan?.length
      ? { content: renderPlanState(plan, t), plan: planView(plan) }
      : { content: t('planTool.empty'), plan: CLEARED },

  clear(session, t) {
    session.clearPlan();
    return { content: t('planTool.cleared'), plan: CLEARED };
  },
};

defineTraits('reflect', {
  title: ({ passed }, t) => (passed === false ? t('tools.describeReflectRetry') : t('tools.describeReflectPass')),
});

export function createReflectTool({ getI18n, getApi }: SessionToolHost): Tool {
  const { t } = getI18n();
  return defineTool({
    name: 'reflect',
    description: t('reflectTool.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        passed: { type: 'boolean', description: t('reflectTool.paramPassed') },
        note: { type: 'string', description: t('reflectTool.paramNote') },
      },
      required: ['passed'],
    },
    danger: 'safe',
    handler: ({ passed, note = '' }) => reflect(getApi().getCurrent().session, passed, note.trim(), getI18n().t),
  });
}

function reflect(session: Session, passed: boolean, note: string, t: Translate): ToolResult {
  const { plan, activeStep } = session;
  if (!plan?.length) return fail(t('reflectTool.noPlan'));
  if (!activeStep) return ok(t('reflectTool.alreadyDone'));
  const answer = (content: string) => ({
    content,
    plan: planView(plan, { lastStep: { step: activeStep.step, passed } }),
  });

  if (!passed) {
    retryPlan(plan);
    return answer(t('reflectTool.retry', { ...stepWords(activeStep, t), note: note || t('reflectTool.noNote') }));
  }
  const { next } = advancePlan(plan);
  if (next) return answer(t('reflectTool.nextStep', { prev: activeStep.step, ...stepWords(next, t) }));
  session.clearPlan();
  return answer(t('reflectTool.allDone', { total: plan.length, note }).trim());
}

function stepWords({ step, intent, verify }: PlanStep, t: Translate) {
  return { step, intent, verify: verify || t('plan.noVerify') };
}
