import type { StatsScope } from '../../../src/common/knowledge/statistics.ts';

/** What a value of the scope's select box stands for; null for the whole base. */
export function statScopeOf(value: string): StatsScope | null {
  const id = value.slice(2);
  if (!id) return null;
  if (value.startsWith('u:')) return { under: id };
  return value.startsWith('e:') ? { entryId: id } : null;
}

export function statScopeKey(scope: StatsScope | null | undefined): string {
  if (scope?.entryId) return `e:${scope.entryId}`;
  return scope?.under ? `u:${scope.under}` : '';
}
