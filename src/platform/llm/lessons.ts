// What the servers of models have taught us by refusing requests. Listings don't tell, and often there is none.

import { statSync } from 'node:fs';
import { join } from 'node:path';
import { asNumber, asRecord, asText, isOneOf, stringsIn } from '../../common/json.ts';
import { nowIso } from '../../common/time.ts';
import { readJsonSafe, writeJson } from '../foundation/json-file.ts';

/** How a request is changed for a server that refuses it as it is. */
export const ADJUSTMENTS = [
  'noStreamOptions',
  'noEffort',
  'noReasoning',
  /** Answers of other models have no reasoning to send back, and some servers insist on the member. */
  'blankReasoning',
  /** The ids of calls are their server's own, and longer than some other one takes. */
  'shortCallIds',
  /** Between the results of tools and the next question, the model has to have said something. */
  'closedRounds',
  'noToolChoice',
  'noSystemRole',
  'noTools',
  'noImages',
] as const;

export type Adjustment = (typeof ADJUSTMENTS)[number];

export interface Lessons {
  adjustments: readonly Adjustment[];
  /** The tools whose descriptions it does not take. */
  refusedTools?: readonly string[];
  /** The most tokens that an answer may have. */
  maxOutput?: number;
  contextWindow?: number;
}

export interface LessonBook {
  of(model: string, address: string): Lessons;
  learn(model: string, address: string, news: Partial<Lessons>): void;
}

interface Entry extends Lessons {
  /** The server that taught it. Another one under the same provider name starts afresh. */
  address: string;
  learnedAt: string;
}

/** Servers get updated and restarted with other settings, so what they refused is tried again after a while. */
const LIFETIME_MS = 7 * 24 * 3600 * 1000;
const NOTHING: Lessons = { adjustments: [] };

let latest = { file: '', mtimeMs: -1, entries: new Map<string, Entry>() };

const lessonsFile = (cacheRoot: string) => join(cacheRoot, 'model-lessons.json');

/** Without a cache directory, the lessons last as long as the book. */
export function openLessons(cacheRoot: string | undefined): LessonBook {
  const unsaved = new Map<string, Entry>();
  const read = () => (cacheRoot ? readEntries(cacheRoot) : unsaved);

  function of(model: string, address: string): Lessons {
    const entry = read().get(model);
    return entry?.address === address && isFresh(entry) ? entry : NOTHING;
  }

  return {
    of,
    learn(model, address, { adjustments = [], refusedTools = [], ...limits }) {
      const known = of(model, address);
      const entry: Entry = {
        ...known,
        ...limits,
        adjustments: [...new Set([...known.adjustments, ...adjustments])],
        refusedTools: [...new Set([...(known.refusedTools ?? []), ...refusedTools])],
        address,
        learnedAt: nowIso(),
      };
      if (!cacheRoot) unsaved.set(model, entry);
      else writeJson(lessonsFile(cacheRoot), { ...Object.fromEntries(readEntries(cacheRoot)), [model]: entry });
    },
  };
}

/** The context window that the model's server has named; cheap enough for every render. */
export function learnedContextWindow(model: string, cacheRoot: string): number | undefined {
  const entry = readEntries(cacheRoot).get(model);
  return entry && isFresh(entry) ? entry.contextWindow : undefined;
}

function isFresh({ learnedAt }: Entry): boolean {
  return Date.now() - Date.parse(learnedAt) < LIFETIME_MS;
}

function readEntries(cacheRoot: string): ReadonlyMap<string, Entry> {
  const file = lessonsFile(cacheRoot);
  const mtimeMs = statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  if (file !== latest.file || mtimeMs !== latest.mtimeMs) {
    const stored = mtimeMs ? Object.entries(asRecord(readJsonSafe(file))) : [];
    latest = { file, mtimeMs, entries: new Map(stored.map(([model, entry]) => [model, toEntry(entry)])) };
  }
  return latest.entries;
}

function toEntry(stored: unknown): Entry {
  const { address, learnedAt, adjustments, refusedTools, maxOutput, contextWindow } = asRecord(stored);
  return {
    address: asText(address),
    learnedAt: asText(learnedAt),
    adjustments: stringsIn(adjustments).filter((each) => isOneOf(ADJUSTMENTS, each)),
    refusedTools: stringsIn(refusedTools),
    ...(asNumber(maxOutput) > 0 && { maxOutput: asNumber(maxOutput) }),
    ...(asNumber(contextWindow) > 0 && { contextWindow: asNumber(contextWindow) }),
  };
}
