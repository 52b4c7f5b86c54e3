import { errorMessage } from '../../../src/common/errors.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import type { Tr } from '../texts/dictionary.ts';

/** Something that may hold unsaved work: an opened document, or a board that has no entry yet. */
export interface Closable {
  /** Unique in the window. */
  key: string;
  title: string;
  readonly unsaved: boolean;
  /** It was deleted elsewhere, so that saving makes a new document. */
  isGone?: boolean;
  /** False when it wasn't saved, which the user has been told. A failure rejects. */
  save(): Promise<boolean>;
  /** Drops the work, and the draft that is stored of it. */
  discard(): unknown;
}

interface Context {
  os: Pick<Os, 'choose' | 'notify'>;
  tr: Tr;
}

/**
 * Asks what is to become of unsaved work, and sees to it. False when everything is to stay as it is, or when something
 * could not be saved. The order of the items is that in which they are settled.
 */
export async function settleUnsaved(items: readonly Closable[], { os, tr }: Context): Promise<boolean> {
  const unsaved = items.filter((item) => item.unsaved);
  const toSave = await askWhatToSave(unsaved, { os, tr });
  if (!toSave) return false;
  for (const item of unsaved) {
    if (!toSave.has(item)) await item.discard();
    else if (!(await saveOrTell(item))) return false;
  }
  return true;

  async function saveOrTell(item: Closable): Promise<boolean> {
    try {
      return await item.save();
    } catch (error) {
      os.notify(tr('closeSaveFailed', { msg: errorMessage(error) }), '', { type: 'error' });
      return false;
    }
  }
}

/** Null when the user wants to stay. */
async function askWhatToSave(unsaved: readonly Closable[], { os, tr }: Context): Promise<Set<Closable> | null> {
  const [first, ...others] = unsaved;
  if (!first) return new Set();
  const buttons = [
    { id: 'discard', label: tr('dontSave') },
    { id: 'cancel', label: tr('cancel') },
    { id: 'save', label: tr('save'), primary: true },
  ];
  const nameOf = ({ title }: Closable) => title.trim() || tr('untitledDoc');

  if (others.length === 0) {
    const choice = await os.choose(
      tr(first.isGone ? 'saveChangesGone' : 'saveChanges', { name: nameOf(first) }),
      buttons,
    );
    if (choice === 'save') return new Set([first]);
    return choice === 'discard' ? new Set() : null;
  }
  const checks = unsaved.map((item) => ({ id: item.key, label: nameOf(item) }));
  const question = unsaved.every(({ isGone }) => isGone) ? 'saveChangesManyGone' : 'saveChangesMany';
  const choice = await os.choose(tr(question), buttons, { checks });
  if (choice === 'cancel' || !['save', 'discard'].includes(choice.id)) return null;
  return new Set(unsaved.filter(({ key }) => choice.id === 'save' && choice.checked.includes(key)));
}
