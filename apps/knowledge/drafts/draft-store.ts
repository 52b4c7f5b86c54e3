import { asRecord, isOneOf } from '../../../src/common/json.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import { storeKey } from '../data/storage-keys.ts';
import type { DraftRecord } from './draft-record.ts';

export async function readDraft(storage: AppStorage, kb: string, id: string): Promise<DraftRecord | null> {
  const stored = asRecord(await storage.get(storeKey(kb, 'draft', id)));
  // The app alone writes these keys.
  return isOneOf(['note', 'canvas', 'office'], stored.type) ? (stored as unknown as DraftRecord) : null;
}

export async function writeDraft(
  storage: AppStorage,
  kb: string,
  draft: DraftRecord,
  options?: { keepalive?: boolean },
): Promise<void> {
  await storage.set(storeKey(kb, 'draft', draft.id), draft, options);
}

export async function removeDraft(
  storage: AppStorage,
  kb: string,
  id: string,
  options?: { keepalive?: boolean },
): Promise<void> {
  const key = storeKey(kb, 'draft', id);
  // Only a write can outlive the page.
  await (options?.keepalive ? storage.set(key, null, options) : storage.remove(key));
}
