// Only the step that is live opens by itself. A click pins a step or a run, and the pin wins from then on.

import { reactive } from 'vue';
import { hasVisibleReply, isLiveThinking, isRunning, itemId, type Step } from '../runs.ts';

/** A reply has no id while it streams, and is known by the time of its appearance until then. */
export function stepKey(step: Step): string {
  return itemId(step) || (step.kind === 'assistant' && step.time ? `think:${step.time}` : '');
}

/** The key of the last running activity, else of the thinking being written after all activities. */
export function liveStepKey(steps: readonly Step[]): string {
  const ticker = steps.findLast(isRunning);
  const latest = steps.findLast((step) => step.kind !== 'assistant' || isLiveThinking(step));
  const live = ticker ?? (latest?.kind === 'assistant' ? latest : undefined);
  return live ? stepKey(live) : '';
}

export function stepHasBody(step: Step): boolean {
  return step.kind !== 'subagent' && hasVisibleReply(step.kind === 'tool' ? step.stream : step.thinking);
}

export function stepShown(step: Step, steps: readonly Step[], pinned?: boolean): boolean {
  return pinned ?? (stepKey(step) !== '' && stepKey(step) === liveStepKey(steps) && stepHasBody(step));
}

export function createPins() {
  const steps = reactive(new Map<string, boolean>());
  const runs = reactive(new Map<string, boolean>());
  const readPin = (step: Step) => steps.get(stepKey(step));
  const isOpen = (step: Step, among: readonly Step[] = [step]) => stepShown(step, among, readPin(step));

  return {
    readPin,
    isOpen,
    /** Open, but only for as long as it is the live step. */
    isLive: (step: Step, among?: readonly Step[]) => readPin(step) === undefined && isOpen(step, among),
    toggleStep(step: Step, among?: readonly Step[]): void {
      if (stepKey(step)) steps.set(stepKey(step), !isOpen(step, among));
    },
    isExpanded: (runKey: string) => runs.get(runKey) === true,
    toggleRun: (runKey: string) => void runs.set(runKey, !runs.get(runKey)),
  };
}
