import { asRecord, type JsonObject } from '../../../src/common/json.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

const DRAFT_KEY = 'submitDrafts';
const FLUSH_MS = 400;

export type Drafts = ReturnType<typeof createDrafts>;

/** What was typed into the forms, kept over closing and restarts, by the app that it is for. */
export function createDrafts({ storage }: Pick<Os, 'storage'>, readStored: (key: string) => Promise<unknown>) {
  let drafts: JsonObject | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;

  async function loadDrafts(): Promise<void> {
    // After a failed read nothing is written: it would wipe the drafts of all other apps.
    drafts ??= await readStored(DRAFT_KEY).then(asRecord, () => null);
  }

  async function flush(): Promise<void> {
    await loadDrafts();
    // What was typed stays valid for this window, so a failed write needs no notice.
    if (drafts) await storage.set(DRAFT_KEY, drafts).catch(() => undefined);
  }

  return {
    loadDrafts,
    draftOf: (app: string): JsonObject => asRecord(drafts?.[app]),
    async keepDraft(app: string, draft: JsonObject): Promise<void> {
      await loadDrafts();
      if (!drafts) return;
      if (Object.keys(draft).length > 0) drafts[app] = draft;
      else delete drafts[app];
      clearTimeout(timer);
      timer = setTimeout(() => void flush(), FLUSH_MS);
    },
  };
}
