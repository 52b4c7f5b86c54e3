import { isComposing } from '../../../web/widgets/composing.ts';

/**
 * What a key does while a name is edited. `justComposed` says that an input method has only just finished, whose
 * Enter is not meant for the name.
 */
export function treeRenameKeyAction(event: KeyboardEvent, justComposed = false): 'commit' | 'cancel' | '' {
  if (isComposing(event)) return '';
  if (event.key === 'Escape') return 'cancel';
  return event.key === 'Enter' && !justComposed ? 'commit' : '';
}

/** Renaming many entries at once. The text to find is no pattern. */
export function applyNameReplace(name: string, find: string, replacement = ''): string {
  return find ? name.replaceAll(find, () => replacement) : name;
}
