// Recordings that are no documents yet: those that are being made, and those whose page went away. They are stored in
// one list, with all that it takes to file them when their board is opened again.

import { asNumber, asRecord, asText } from '../../../../src/common/json.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import type { SharedKey } from '../../data/storage-keys.ts';
import { changeStored } from '../../data/stored-list.ts';

const RECORD_DRAFT_KEY: SharedKey = 'canvasRecordDraft';
const BROWSER_KEY = 'ostrel.recordingBrowser';
/** After so long without a word, a recording of another browser has ended. */
const SILENCE_MS = 60_000;

export interface Unfiled {
  /** Of the file in the workspace. */
  path: string;
  bytes: number;
  mime: string;
  startedAt: number;
  kb: string;
  boardId: string;
  nodeId: string;
  x: number;
  y: number;
  /** The captions, as the Markdown of a transcript. */
  text: string;
  /** In seconds. */
  duration: number;
  /** It was not cut short. */
  isWhole: boolean;
  browser: string;
  savedAt: number;
}

function unfiledOf(stored: unknown): Unfiled[] {
  const record = asRecord(stored);
  const text = (key: keyof Unfiled) => asText(record[key]);
  const number = (key: keyof Unfiled) => asNumber(record[key]);
  if (!text('path') || number('bytes') <= 0) return [];
  return [
    {
      path: text('path'),
      bytes: number('bytes'),
      mime: text('mime'),
      startedAt: number('startedAt'),
      kb: text('kb'),
      boardId: text('boardId'),
      nodeId: text('nodeId'),
      x: number('x'),
      y: number('y'),
      text: text('text'),
      duration: number('duration'),
      isWhole: record.isWhole === true,
      browser: text('browser'),
      savedAt: number('savedAt'),
    },
  ];
}

/** Earlier there was one, and no list. */
const listOf = (stored: unknown): Unfiled[] => [stored].flat().flatMap(unfiledOf);

/** The same for all windows and tabs of a browser, and from one start to the next. */
function thisBrowser(): string {
  const known = localStorage.getItem(BROWSER_KEY);
  const id = known ?? crypto.randomUUID();
  if (!known) localStorage.setItem(BROWSER_KEY, id);
  return id;
}

export type UnfiledList = ReturnType<typeof createUnfiledList>;

export function createUnfiledList(storage: Pick<AppStorage, 'get' | 'set'>) {
  const change = (edit: (list: Unfiled[]) => Unfiled[]) =>
    changeStored(storage, RECORD_DRAFT_KEY, (stored) => edit(listOf(stored)));

  return {
    keep: (record: Omit<Unfiled, 'browser' | 'savedAt'>) =>
      change((list) => [
        ...list.filter(({ path }) => path !== record.path),
        { ...record, browser: thisBrowser(), savedAt: Date.now() },
      ]),

    remove: (path: string) => change((list) => list.filter((each) => each.path !== path)),

    async of(kb: string, boardId: string): Promise<Unfiled[]> {
      const list = listOf(await storage.get(RECORD_DRAFT_KEY, null));
      return list.filter((each) => each.kb === kb && each.boardId === boardId);
    },

    /** Keeps all other pages from filing a recording until the answer is called. */
    claim(path: string): () => void {
      const { promise, resolve } = Promise.withResolvers<void>();
      void navigator.locks?.request(path, () => promise);
      return resolve;
    },

    /** Runs `work` unless the recording is still being made, or filed, somewhere. */
    async whenAbandoned({ path, browser, savedAt }: Unfiled, work: () => Promise<unknown>): Promise<void> {
      if (browser && browser !== thisBrowser() && Date.now() - savedAt < SILENCE_MS) return;
      // A page that was not loaded safely has no locks, and can't record.
      if (!navigator.locks) return;
      await navigator.locks.request(path, { ifAvailable: true }, async (lock) => lock && work());
    },
  };
}
