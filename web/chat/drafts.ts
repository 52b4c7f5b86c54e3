// Unsent composer text, kept across reloads, and what dictation may add to it.

import { asRecord, asText, parseJson } from '../../src/common/json.ts';
import type { WindowRecord } from '../core/records/window.ts';

const DRAFTS_KEY = 'ostrel.composer.drafts';
const MAX = 200_000;
const QUOTES_KEY = 'ostrel.composer.quotes';
const QUOTES_MAX = 20;
const OF_SESSION = 'chat:';

type DraftStorage = Pick<Storage, 'getItem' | 'setItem'> & Partial<Pick<Storage, 'removeItem'>>;

export function readComposerDraft(storage: DraftStorage | null | undefined, id: unknown): string {
  return readDrafts(storage).get(asText(id)) ?? '';
}

/** An empty text removes the draft; one that is too long leaves the stored draft as it is. */
export function writeComposerDraft(storage: DraftStorage | null | undefined, id: unknown, text: unknown): void {
  const [key, draft] = [asText(id), asText(text)];
  if (!key || !storage || draft.length > MAX) return;

  const drafts = readDrafts(storage);
  if (draft) drafts.set(key, draft);
  else drafts.delete(key);
  try {
    if (drafts.size === 0 && storage.removeItem) storage.removeItem(DRAFTS_KEY);
    else storage.setItem(DRAFTS_KEY, JSON.stringify(Object.fromEntries(drafts)));
  } catch {
    // The storage is full or switched off; the text is still in the open page.
  }
}

/** The id of the draft of a chat in which something has been said. */
export function chatDraftId(sid: string): string {
  return OF_SESSION + sid;
}

/** The places for the drafts of chats in which nothing has been said yet. */
const NEW_CHATS = ['chat-new', ...Array.from({ length: 30 }, (_, index) => `chat-new:${index + 2}`)];

/** A place that no open chat window has, by preference with a text that was left there or, for a new text, without. */
export function newChatDraftId(
  windows: readonly Pick<WindowRecord, 'options'>[],
  read: (id: string) => string,
  purpose: 'go on' | 'begin',
): string {
  const taken = windows.map(({ options }) => options.newDraft);
  const free = NEW_CHATS.filter((id) => !taken.includes(id));
  return free.find((id) => !!read(id) === (purpose === 'go on')) ?? free[0] ?? '';
}

/** The sessions that have a draft. */
export function draftedSessions(storage: DraftStorage): string[] {
  const ids = [...readDrafts(storage).keys()].filter((id) => id.startsWith(OF_SESSION));
  return ids.map((id) => id.slice(OF_SESSION.length));
}

function readDrafts(storage: DraftStorage | null | undefined): Map<string, string> {
  try {
    const stored = Object.entries(asRecord(parseJson(storage?.getItem(DRAFTS_KEY) ?? '{}')));
    return new Map(stored.flatMap(([id, text]) => (typeof text === 'string' && text ? [[id, text]] : [])));
  } catch {
    // A storage that is switched off holds no drafts.
    return new Map();
  }
}

/** The full texts of the latest quotes, by their ids. The markers in a draft hold no more than their labels. */
export function readQuotes(storage: DraftStorage): Record<string, string> {
  const stored = Object.entries(asRecord(parseJson(storage.getItem(QUOTES_KEY) ?? '{}')));
  return Object.fromEntries(stored.map(([id, text]) => [id, asText(text)]));
}

export function keepQuote(storage: DraftStorage, id: string, text: string): void {
  const latest = Object.entries({ ...readQuotes(storage), [id]: text }).slice(-QUOTES_MAX);
  try {
    storage.setItem(QUOTES_KEY, JSON.stringify(Object.fromEntries(latest)));
  } catch {
    // The storage is full; the text is still in the open page.
  }
}

/** The text to keep once the dictation overlay has closed. */
export function draftTextAfterVoice(before: string, live: string, close: string): string {
  return close === 'commit' ? live : before;
}

export function voiceRecognizedText(voice: { text?: string; partial?: string } | null | undefined): string {
  return (voice?.text ?? '') + (voice?.partial ?? '');
}

/** The draft to store while dictation runs, so that a reload keeps the dictated words. */
export function voiceDraftText(before: string | null | undefined, recognized: string): string {
  return (before ?? '') + recognized;
}
