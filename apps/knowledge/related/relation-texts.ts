/*
 * Gives relations and their origins a label in the user's language, through the `tr` that the
 * caller passes in.
 */
import { originLabelOf } from '../links/related-rows.ts';
import type { Tr } from '../texts/dictionary.ts';

const KNOWN = { parent: 'relParent', related: 'relRelated', amends: 'relAmends', repeals: 'relRepeals' } as const;

/** A relation that somebody made up has no other name. */
export function relLabel(tr: Tr, rel = ''): string {
  // An empty name counts as `related`. Comparing entries keeps inherited names such as `toString`
  // from matching.
  const known = Object.entries(KNOWN).find(([name]) => name === (rel || 'related'));
  return known ? tr(known[1]) : rel;
}

export const originLabel = (tr: Tr, origin: string): string =>
  originLabelOf(origin, {
    manual: tr('originManual'),
    declared: tr('originDeclared'),
    inferred: tr('originInferred'),
    pending: tr('originPending'),
  });
