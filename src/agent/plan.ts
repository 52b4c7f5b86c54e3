import type { PlanStep, PlanView } from '../common/plan.ts';
import type { Translate } from '../platform/foundation/i18n/i18n.ts';

type Plan = readonly PlanStep[] | null | undefined;

const MARKS = { passed: '[x]', active: '[>]', pending: '[ ]' } satisfies Record<PlanStep['status'], string>;

/** Numbers the steps and makes the first one active. */
export function createPlan(steps: readonly { intent: string; verify?: string }[]): PlanStep[] {
  return steps.map(({ intent, verify = '' }, index) => ({
    step: index + 1,
    intent: intent.trim(),
    verify: verify.trim(),
    status: index === 0 ? 'active' : 'pending',
    retries: 0,
  }));
}

export function activeStepOf(plan: Plan): PlanStep | null {
  return plan?.find((step) => step.status === 'active') ?? null;
}

/** A snapshot that later changes of the plan leave alone. */
export function planView(plan: Plan, { lastStep, done }: Partial<Pick<PlanView, 'lastStep' | 'done'>> = {}): PlanView {
  const steps = (plan ?? []).map((step) => ({ ...step }));
  const passed = steps.filter((step) => step.status === 'passed').length;
  return {
    total: steps.length,
    passed,
    activeStep: activeStepOf(steps)?.step ?? null,
    done: done ?? (steps.length > 0 && passed === steps.length),
    steps,
    ...(lastStep && { lastStep: { ...lastStep } }),
  };
}

/** The plan as the model sees it before every call; '' without a plan. */
export function renderPlanState(plan: Plan, t: Translate): string {
  const { steps, passed, total, done } = planView(plan);
  if (total === 0) return '';

  const lines = [
    t('plan.stateHeader', { passed, total }),
    ...steps.map(({ status, step, intent }) => `${MARKS[status]} ${step}. ${intent}`),
  ];
  const active = activeStepOf(steps);
  if (active) {
    const { step, intent, verify, retries } = active;
    lines.push('', t('plan.stateActive', { step, intent, verify: verify || t('plan.noVerify') }));
    if (retries > 0) lines.push(t('plan.stateRetry', { n: retries }));
    lines.push(t('plan.stateGuidance'));
  } else if (done) {
    lines.push('', t('plan.stateAllDone', { total }));
  }
  return lines.join('\n');
}

/** Passes the active step and activates the next, in place. When `done`, the caller clears the plan. */
export function advancePlan(plan: Plan): { done: boolean; current: PlanStep | null; next: PlanStep | null } {
  const current = activeStepOf(plan);
  const next = plan?.find((step) => step.status === 'pending') ?? null;
  if (current) current.status = 'passed';
  if (next) next.status = 'active';
  return { done: !next, current, next };
}

/** Counts a retry of the active step, in place, and returns that step. */
export function retryPlan(plan: Plan): PlanStep | null {
  const active = activeStepOf(plan);
  if (active) active.retries++;
  return active;
}
