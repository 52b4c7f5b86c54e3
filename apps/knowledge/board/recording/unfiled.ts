// Recordings that are no documents yet: those that are being made, and those whose page went away. They are stored in
// one list, with all that it takes to file them when their board is opened again.

import { asNumber, asRecord, asText } from '../../../../src/common/json.ts';
import type { AppStorage } from '../../../../web/services/storage.ts';
import { claim, type Sign, signOfLife, whenAbandoned } from '../../data/abandoned-work.ts';
import type { SharedKey } from '../../data/storage-keys.ts';
import { changeStored } from '../../data/stored-list.ts';

const RECORD_DRAFT_KEY: SharedKey = 'canvasRecordDraft';
/** After so long without a word, a recording of another browser has ended. */
const SILENCE_MS = 60_000;

export interface Unfiled extends Sign {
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

export type UnfiledList = ReturnType<typeof createUnfiledList>;

export function createUnfiledList(storage: Pick<AppStorage, 'get' | 'set'>) {
  const change = (edit: (list: Unfiled[]) => Unfiled[]) =>
    changeStored(storage, RECORD_DRAFT_KEY, (stored) => edit(listOf(stored)));

  return {
    keep: (record: Omit<Unfiled, keyof Sign>) =>
      change((list) => [...list.filter(({ path }) => path !== record.path), { ...record, ...signOfLife() }]),

    remove: (path: string) => change((list) => list.filter((each) => each.path !== path)),

    async of(kb: string, boardId: string): Promise<Unfiled[]> {
      const list = listOf(await storage.get(RECORD_DRAFT_KEY, null));
      return list.filter((each) => each.kb === kb && each.boardId === boardId);
    },

    /** Keeps all other pages from filing a recording until the answer is called. */
    claim,

    /** Runs `work` unless the recording is still being made, or filed, somewhere. */
    whenAbandoned: (record: Unfiled, work: () => Promise<unknown>) =>
      whenAbandoned(record.path, record, SILENCE_MS, work),
  };
}
