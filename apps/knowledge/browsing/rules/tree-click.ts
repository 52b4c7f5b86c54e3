export interface CurrentPlace {
  /** The folder whose list is shown. */
  folderId?: string;
  /** The open document. */
  entryId?: string;
}

/** What a click on a row with others below it does to the row, and whether it opens the document. */
export type ParentClick = 'collapse' | 'expand' | 'open' | 'expand-open';

export function parentClickAction(
  { id, modality, open }: { id: string; modality?: string; open?: boolean },
  { folderId = '', entryId = '' }: CurrentPlace,
): ParentClick {
  const isCurrent = id !== '' && id === (modality === 'folder' ? folderId : entryId);
  if (isCurrent) return open ? 'collapse' : 'expand';
  return open ? 'open' : 'expand-open';
}
