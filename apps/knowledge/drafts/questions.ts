import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Tr } from '../texts/dictionary.ts';

/** Asks which text to go on with when the entry was saved after the draft. Null when the user leaves it open. */
export async function chooseText(
  { os, tr }: { os: Pick<Os, 'choose'>; tr: Tr },
  { title }: Entry,
): Promise<'draft' | 'entry' | null> {
  const buttons = [
    { id: 'entry', label: tr('draftUseSaved') },
    { id: 'draft', label: tr('draftRestore'), primary: true },
  ];
  const choice = await os.choose(tr('draftRestoreChanged', { title }), buttons);
  return choice === 'draft' || choice === 'entry' ? choice : null;
}

/** What the user is asked and told about drafts. */
export function createDraftQuestions({ os }: Pick<Shell, 'os'>, tr: Tr) {
  let toldOfFailure = false;
  return {
    chooseText: (entry: Entry) => chooseText({ os, tr }, entry),

    onDraftFailure(): void {
      if (!toldOfFailure) os.notify(tr('draftNotKept'), '', { type: 'warning' });
      toldOfFailure = true;
    },
  };
}
