export interface PlanStep {
  /** Position in the plan, counted from 1. */
  step: number;
  intent: string;
  /** How to check that the step is done; may be empty. */
  verify: string;
  status: 'pending' | 'active' | 'passed';
  retries: number;
}

/** A snapshot of a session's plan, as channels show it on a card. */
export interface PlanView {
  total: number;
  passed: number;
  activeStep: number | null;
  done: boolean;
  steps: PlanStep[];
  /** The step that `reflect` has just advanced or retried. */
  lastStep?: { step: number; passed: boolean };
}

/** What a tool result says about the plan: its new state, or that there is none any more. */
export type PlanUpdate = PlanView | { cleared: true };
