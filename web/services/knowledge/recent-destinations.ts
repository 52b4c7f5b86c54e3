import { isPlainObject } from '../../../src/common/json.ts';
import type { KbLevel, KnowledgeBaseRef, RecentKbDestination } from '../../core/records/dialog.ts';
import { osStorage } from '../storage.ts';

export const KB_SAVE_RECENT_KEY = 'kbSaveRecent';

const RECENT_MAX = 8;

/** `parentId` and `title` are those of the parent document, and empty for the top of the base. */
interface StoredDestination {
  kb: string;
  parentId: string;
  title: string;
}

export function destinationLabel(kb: KnowledgeBaseRef, parent: KbLevel | null): string {
  const base = kb.title || kb.id;
  return parent ? `${base} / ${parent.title || parent.id}` : base;
}

/** The latest destinations that lie in one of `bases`, newest first. */
export async function readKbSaveRecent(bases: readonly KnowledgeBaseRef[]): Promise<RecentKbDestination[]> {
  // The list is a convenience, and saving goes on without it.
  const stored = await readStored().catch(() => []);
  const available = distinct(stored).flatMap(({ kb: id, parentId, title }) => {
    const kb = bases.find((base) => base.id === id);
    return kb ? { kb, parentId, label: destinationLabel(kb, parentId ? { id: parentId, title } : null) } : [];
  });
  return available.slice(0, RECENT_MAX);
}

export async function rememberKbSave(kb: KnowledgeBaseRef, parent: KbLevel | null): Promise<void> {
  const latest = { kb: kb.id, parentId: parent?.id ?? '', title: parent?.title ?? '' };
  await osStorage.set(KB_SAVE_RECENT_KEY, distinct([latest, ...(await readStored())]).slice(0, RECENT_MAX));
}

async function readStored(): Promise<StoredDestination[]> {
  const stored = await osStorage.get(KB_SAVE_RECENT_KEY);
  const rows = Array.isArray(stored) ? stored.filter(isPlainObject) : [];
  return rows.map((row) => ({
    kb: String(row.kb),
    parentId: String(row.parentId ?? ''),
    title: String(row.title ?? ''),
  }));
}

function distinct(rows: readonly StoredDestination[]): StoredDestination[] {
  return rows.filter((row) => row === rows.find(({ kb, parentId }) => kb === row.kb && parentId === row.parentId));
}
