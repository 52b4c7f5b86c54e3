// The knowledge part of the system prompt. It is rendered from plain data, which may come from another process.
import type { KbSummary } from '../../common/knowledge/base.ts';

export interface PromptLines {
  line: string;
  /** In place of `line` for a session that is bound to the base; the title index then follows the list. */
  boundLine: string;
  indexHeader: string;
  indexLines: string[];
}

export interface KnowledgeSnapshot {
  promptKey: string;
  version: number;
  kbIds: string[];
  policy: string;
  listIntro: string;
  /** Private bases too: who sees them is decided when rendering. */
  kbs: (Pick<KbSummary, 'id' | 'title' | 'visibility' | 'entries' | 'modes'> & PromptLines)[];
}

export function renderKnowledgeSection(
  { policy, listIntro, kbs }: KnowledgeSnapshot,
  bound: readonly string[] = [],
): string {
  const isBound = ({ id }: { id: string }) => bound.includes(id);
  const shown = kbs.filter((kb) => kb.visibility !== 'private' || isBound(kb));
  if (shown.length === 0) return '';
  const list = shown.map((kb) => (isBound(kb) ? kb.boundLine : kb.line));
  const indexed = shown.filter((kb) => isBound(kb) && kb.indexLines.length > 0);
  return [policy, listIntro, ...list, ...indexed.flatMap((kb) => [kb.indexHeader, ...kb.indexLines])].join('\n');
}
