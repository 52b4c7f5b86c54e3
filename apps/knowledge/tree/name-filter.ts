import { entryNameTexts, nameMatchesAll, queryTokens } from '../../../src/common/knowledge/name-match.ts';
import { entryShownName } from '../entries/names.ts';

interface Named {
  title?: string;
  path?: string;
  source?: string;
}

/** Records of the tree are replaced and never changed, so each is taken apart once, and not with every key. */
const textsOf = new WeakMap<Named, string[]>();

/** The texts by which a typed name finds an entry. */
export function treeEntryNameTexts(entry: Named): string[] {
  const known = textsOf.get(entry);
  if (known) return known;
  const [title = '', ...others] = entryNameTexts(entry);
  const texts = [...new Set([title, entryShownName(entry), ...others])].filter(Boolean);
  textsOf.set(entry, texts);
  return texts;
}

/** The file name by which a name filter found the entry; empty when its title says it already. */
export function treeEntryHint(entry: Named, query: string): string {
  const words = queryTokens(query);
  if (words.length === 0 || nameMatchesAll([(entry.title ?? '').normalize()], words)) return '';
  if (!nameMatchesAll(treeEntryNameTexts(entry), words)) return '';
  const leafOf = (location = '') => location.split(/[\\/]/).at(-1) ?? '';
  return leafOf(entry.path) || leafOf(entry.source);
}
