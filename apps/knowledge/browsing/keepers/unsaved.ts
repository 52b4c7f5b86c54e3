import type { DocumentTab } from '../../documents/document-tab.ts';
import { isUnsaved } from '../../documents/editor-api.ts';
import type { OpenDocuments } from '../../documents/open-documents.ts';

/** For the dot on a tab. Of one that wasn't shown yet only its draft is known. */
export function isTabUnsaved(documents: Pick<OpenDocuments, 'at'>, { key, unsaved = false }: DocumentTab): boolean {
  const document = documents.at(key);
  return document ? isUnsaved(document) : unsaved;
}
