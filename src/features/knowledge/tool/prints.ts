import type { KnowledgePrint } from '../../../platform/security/knowledge-copy.ts';

export const MAX_PRINTS = 20;

/** Adds to the turn's list in place, which keeps only the latest. */
export function addPrints(list: KnowledgePrint[], prints: readonly KnowledgePrint[]): void {
  list.push(...prints);
  list.splice(0, list.length - MAX_PRINTS);
}
