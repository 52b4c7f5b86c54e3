import type { Entry } from '../../../src/common/knowledge/entry.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { isBoard } from '../entries/kinds.ts';

const MAX_DEPTH = 8;

/** The board that an embedded entry belongs to, and the entries whose card shows it there, the nearest first. */
export async function boardAround(
  api: Pick<KnowledgeApi, 'getEntry'>,
  kb: string,
  entry: Entry,
): Promise<{ id: string; attached: string[] } | null> {
  const attached: string[] = [];
  let current: Entry | undefined = entry;
  while (current?.embedded && current.parentId && attached.length < MAX_DEPTH) {
    attached.push(current.id);
    const parent: Entry | undefined = await api.getEntry(kb, current.parentId).catch(() => undefined);
    if (isBoard(parent)) return { id: current.parentId, attached };
    current = parent;
  }
  return null;
}
