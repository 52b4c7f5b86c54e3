import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';

interface Base {
  id: string;
  title: string;
  entries: number;
  modes: readonly string[];
  visibility: string;
}

export function baseLine({ id, title, entries, modes, visibility }: Base, t: Translate): string {
  return t('knowledge.kbLine', {
    id,
    title,
    count: entries,
    modes: modes.join('/') || 'keyword',
    visibility: visibility === 'normal' ? '' : ` [${visibility}]`,
  });
}
