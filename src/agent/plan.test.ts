/*
 * Walks a three-step plan to its end, changing it in place, and checks both the rendered text and
 * an early view.
 */
import { tEnglish as t } from '../platform/foundation/i18n/i18n.ts';
import { expect, test } from 'vitest';
import { advancePlan, createPlan, planView, renderPlanState, retryPlan } from './plan.ts';

test('a plan is walked step by step, and views taken on the way stay as they were', () => {
  const plan = createPlan([{ intent: ' build ', verify: 'it compiles' }, { intent: 'test' }, { intent: 'ship' }]);
  const first = planView(plan);
  expect(advancePlan(plan)).toMatchObject({ done: false, current: { step: 1 }, next: { step: 2 } });
  retryPlan(plan);
  retryPlan(plan);
  expect(renderPlanState(plan, t)).toContain('[x] 1. build\n[>] 2. test\n[ ] 3. ship\n\n');
  // Both retries fall on step 2, which the advance has just made active, hence n is 2.
  expect(renderPlanState(plan, t)).toContain(`${t('plan.noVerify')}\n${t('plan.stateRetry', { n: 2 })}`);

  advancePlan(plan);
  // Step 3 was the last one pending, so passing it leaves no next step.
  expect(advancePlan(plan)).toMatchObject({ done: true, next: null });
  expect(retryPlan(plan)).toBeNull();
  expect(renderPlanState(plan, t)).toContain(t('plan.stateAllDone', { total: 3 }));
  expect(first).toMatchObject({ passed: 0, activeStep: 1, steps: [{ status: 'active' }, { retries: 0 }, {}] });
});

test('no plan is not a finished plan', () => {
  expect(renderPlanState(null, t)).toBe('');
  // Zero of zero steps passed must not read as done.
  expect(planView([])).toEqual({ total: 0, passed: 0, activeStep: null, done: false, steps: [] });
});
