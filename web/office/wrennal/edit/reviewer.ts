import { store } from '../../suite/core/store.ts';
import { t } from '../../suite/page/i18n.ts';
import type { Doc } from '../model/document.ts';
import type { Revision } from '../model/props.ts';

/** Whose changes are tracked in this window. */
export const reviewer = {
  get name(): string {
    return store.get('reviewer', '') || t('Reviewer');
  },
  set name(name: string) {
    store.set('reviewer', name.trim());
  },
};

const MINUTE = 60_000;
/** Beyond the numbers that other programs begin with. */
let made = 700_000;
let last: Revision | undefined;

/** One record for all that is changed in a minute, so that typed letters stay one text. Undefined while nothing is tracked. */
export function revisionNow({ settings }: Pick<Doc, 'settings'>): Revision | undefined {
  if (!settings.trackChanges) return undefined;
  const date = `${new Date(Math.floor(Date.now() / MINUTE) * MINUTE).toISOString().slice(0, 19)}Z`;
  if (last?.date !== date || last.author !== reviewer.name) last = { id: String(++made), author: reviewer.name, date };
  return last;
}

/** As settings of an edit. */
export function tracking(doc: Pick<Doc, 'settings'>): { revision?: Revision } {
  const revision = revisionNow(doc);
  return revision ? { revision } : {};
}
