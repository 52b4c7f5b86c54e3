import type { Launch } from '../contract.ts';

/** What the page was opened for, told by its address. The first that applies counts. */
export function launchOf(query: URLSearchParams, isDesktop: boolean): Launch | null {
  const open = query.get('open');
  if (open) return { open };
  const recent = query.get('recent');
  if (recent) return { recent, draft: query.has('draft') };
  if (isDesktop && query.has('doc')) return { doc: true };
  const n = Number(query.get('n'));
  const count = n > 0 ? { n } : {};
  const template = query.get('template');
  if (template !== null) return { template, ...count };
  return query.has('new') ? { new: true, ...count } : null;
}
