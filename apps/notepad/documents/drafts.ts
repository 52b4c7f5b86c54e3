// The texts without a file, which live in the app's storage.

import { asList, asNumber, asText, isRecord } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { readAppData } from '../../../web/services/storage.ts';
import { createTimer } from '../../../web/widgets/lifetime.ts';
import { makeTab, type Tab, type Tabs } from './tabs.ts';

const DRAFT_KEY = 'notepad.draft';
const DRAFT_INTERVAL_MS = 3000;

function draftTabsOf(record: unknown): Tab[] {
  if (!isRecord(record)) return [];
  const { tabs, text, savedAt } = record;
  if (Array.isArray(tabs) && tabs.length > 0) {
    const drafts = asList(tabs).filter(isRecord);
    return drafts.map((draft) => makeTab({ text: asText(draft.text), draftAt: asNumber(draft.savedAt) }));
  }
  // The form that held a single draft.
  return typeof text === 'string' ? [makeTab({ text, draftAt: asNumber(savedAt) })] : [];
}

export type Drafts = ReturnType<typeof createDrafts>;

export function createDrafts({ os }: Pick<Shell, 'os'>, { list, active, activeId, add, textOf }: Tabs) {
  const quiet = createTimer(DRAFT_INTERVAL_MS);
  /** The drafts' texts as they are stored; null when that isn't known, and nothing may be written over it. */
  let stored: string[] | null = null;
  /** What windows on other screens have stored beside this one's drafts. They stay in the record. */
  let others: Tab[] = [];
  let writing: Promise<unknown> = Promise.resolve();

  const untitled = () => list.value.filter(({ path }) => !path);
  const isStored = (texts: readonly string[]) =>
    stored?.length === texts.length && texts.every((text, at) => text === stored?.[at]);

  function recordOf(drafts: readonly Tab[], now: number) {
    const texts = [...drafts, ...others].map((tab) => ({ text: textOf(tab), savedAt: tab.draftAt || now }));
    return { tabs: texts, active: activeId.value, text: texts[0]?.text ?? '', savedAt: now };
  }

  /** The tabs that the last window left. They are read again before the first write if that failed. */
  async function loadDraftTabs(): Promise<Tab[]> {
    const found = draftTabsOf(await readAppData('notepad', DRAFT_KEY));
    stored = found.map(textOf);
    return found;
  }

  async function readOthers(): Promise<Tab[]> {
    const found = draftTabsOf(await readAppData('notepad', DRAFT_KEY));
    const own = new Set([...(stored ?? []), ...untitled().map(textOf)]);
    return found.filter((tab) => textOf(tab) !== '' && !own.has(textOf(tab)));
  }

  async function write(force: boolean): Promise<void> {
    if (!stored) add(...(await loadDraftTabs()));
    const isDue = force || !isStored(untitled().map(textOf));
    if (isDue) others = await readOthers();
    const drafts = untitled();
    const texts = drafts.map(textOf);
    if (isDue) {
      const now = Date.now();
      if (drafts.length + others.length > 0) await os.storage.set(DRAFT_KEY, recordOf(drafts, now));
      else await os.storage.remove(DRAFT_KEY);
      stored = texts;
      for (const tab of drafts) tab.draftAt = now;
    }
    // What was typed meanwhile waits for the next time.
    for (const [at, tab] of drafts.entries()) if (textOf(tab) === texts[at]) tab.dirty = false;
  }

  /** Stores the drafts. A failure leaves them marked as unsaved, and the next time tries again. */
  function flushDraft({ force = false } = {}): Promise<void> {
    quiet.cancel();
    writing = writing.then(() => write(force)).catch(() => {});
    return writing as Promise<void>;
  }

  return {
    loadDraftTabs,
    flushDraft,

    scheduleDraft(): void {
      if (!active.value.path) quiet.restart(() => void flushDraft());
    },

    /** For a page that is closing: what has changed is sent, and nobody waits for the answer. */
    sendLast(): void {
      const drafts = untitled();
      if (!stored || drafts.length === 0 || isStored(drafts.map(textOf))) return;
      stored = drafts.map(textOf);
      os.storage.set(DRAFT_KEY, recordOf(drafts, Date.now()), { keepalive: true }).catch(() => {});
    },
  };
}
