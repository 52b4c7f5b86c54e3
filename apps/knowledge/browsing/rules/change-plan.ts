import type { View } from '../../window/views.ts';

/** How much has to be read again, the most first. */
export const PLANS = ['all', 'tree', 'list', 'index', 'kbs', 'none'] as const;
export type RefreshPlan = (typeof PLANS)[number];

export interface ChangeEvent {
  /** Absent when the connection is back, after which anything may have changed. */
  e?: string;
  kb?: string;
  kind?: string;
}

interface Shown {
  kbId: string;
  view: View;
}

export function knowledgeChangePlan(event: ChangeEvent | null | undefined, shown: Shown): RefreshPlan {
  if (!event?.e) return 'all';
  const { kb, kind } = event;
  if (shown.view === 'sources') return 'kbs';
  if (kind === 'index') return 'index';
  if (kb && kb !== shown.kbId) return 'kbs';
  return kind === 'kb' || kind === 'entry' ? 'tree' : 'list';
}

/** Of a burst of changes the one that needs the most decides. */
export const strongerPlan = (a: RefreshPlan, b: RefreshPlan): RefreshPlan =>
  PLANS.indexOf(a) <= PLANS.indexOf(b) ? a : b;
