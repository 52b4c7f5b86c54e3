import { asRecord, isOneOf } from '../../../src/common/json.ts';
import { SEARCH_MODES, type SearchMode } from '../../../src/common/knowledge/search.ts';

export interface SearchPrefs {
  /** Related words are searched for as well. */
  ai: boolean;
  mode: SearchMode;
  /** Hits show while the user types. */
  preview: boolean;
}

export function normalizeSearchPrefs(raw?: unknown): SearchPrefs {
  const { ai, mode, preview } = asRecord(raw);
  return { ai: ai !== false, mode: isOneOf(SEARCH_MODES, mode) ? mode : 'hybrid', preview: preview === true };
}
