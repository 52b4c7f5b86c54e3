import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Tr } from '../texts/dictionary.ts';

/** What the user is asked and told about drafts. */
export function createDraftQuestions({ os }: Pick<Shell, 'os'>, tr: Tr) {
  let toldOfFailure = false;
  return {
    async chooseText({ title }: Entry): Promise<'draft' | 'entry' | null> {
      const buttons = [
        { id: 'entry', label: tr('draftUseSaved') },
        { id: 'draft', label: tr('draftRestore'), primary: true },
      ];
      const choice = await os.choose(tr('draftRestoreChanged', { title }), buttons);
      return choice === 'draft' || choice === 'entry' ? choice : null;
    },

    onDraftFailure(): void {
      if (!toldOfFailure) os.notify(tr('draftNotKept'), '', { type: 'warning' });
      toldOfFailure = true;
    },
  };
}
