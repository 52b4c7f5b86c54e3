// What an entry is, as its name tells.

import type { FileEntry } from '../../../src/common/file-api.ts';
import type { Text } from '../texts/texts.ts';

/** A row of the list. */
export interface Row extends FileEntry {
  /** The entry's browser path, by which it is known everywhere. */
  path: string;
  /** What the list shows and sorts by: the name, or a match's way from the folder that was searched. */
  label: string;
}

const TEXT_FILE =
  /\.(?:txt|md|markdown|json|[cm]?js|tsx?|jsx|css|html?|xml|ya?ml|py|sh|bash|zsh|log|csv|ini|toml|vue|svelte)$/i;

export const isTextEditable = (name: string) => TEXT_FILE.test(name);
export const isMarkdownFile = (name: string) => /\.(?:md|markdown)$/i.test(name);

export function markdownMenuVisible(
  entry: Pick<FileEntry, 'name' | 'dir'> | null | undefined,
  selectedCount: number,
): boolean {
  return selectedCount === 1 && Boolean(entry) && !entry?.dir && isMarkdownFile(entry?.name ?? '');
}

export function entryKind({ name, dir, link }: Pick<FileEntry, 'name' | 'dir' | 'link'>, t: Text): string {
  if (link) return t(dir ? 'kindFolderLink' : 'kindLink');
  if (dir) return t('kindFolder');
  const dot = name.lastIndexOf('.');
  return dot > 0 && dot < name.length - 1 ? name.slice(dot + 1).toUpperCase() : t('kindDoc');
}
