import { type ShallowReactive, shallowReactive } from 'vue';
import type { TranscriptLine } from '../../../../src/common/board/transcript.ts';

/** The file that a card shows or plays. */
export interface CardMedia {
  url: string;
  kind: 'image' | 'audio' | 'video' | 'file';
  path: string;
  name: string;
  broken?: boolean;
}

/** What is known of the document behind a card. */
export interface CardNote {
  title?: string;
  excerpt?: string;
  transcript?: string;
  /** The transcript of a recording. */
  lines?: readonly TranscriptLine[];
  summary?: string;
  entryId?: string;
  createdAt?: string;
  /** In seconds. */
  duration?: number;
}

/** The summary of a document, unless it only says the beginning of the text once more. */
export function noteSummary({ summary = '', excerpt = '' }: CardNote): string {
  const [said, text] = [summary.trim(), excerpt.trim()];
  return !text || text.startsWith(said) || said.startsWith(text.slice(0, 80)) ? '' : said;
}

/** Something that a card is doing. A folder that brings a kind of task adds its fields by declaration merging. */
export interface CardTask {
  kind: 'record' | 'web';
  status: 'ready' | 'listening' | 'paused' | 'saving' | 'working' | 'edit' | 'confirm' | 'done' | 'error';
  error?: string;
}

/** By card id. A map outlives its card, so that an undo brings back what the card had. */
type CardMap<Value> = ShallowReactive<Map<string, Value>>;
const cardMap = <Value>(): CardMap<Value> => shallowReactive(new Map<string, Value>());

export type CardMaps = ReturnType<typeof createCardMaps>;

/** What belongs to the cards of a board and is not stored in it. The records are replaced, never changed. */
export function createCardMaps() {
  const tasks = cardMap<CardTask>();
  return {
    media: cardMap<CardMedia>(),
    notes: cardMap<CardNote>(),
    /** The present titles of the cards' entries. */
    titles: cardMap<string>(),
    /** A short word on a card about what has just happened to it. */
    hints: cardMap<string>(),
    tasks,
    /** Changes a card's task, and begins one when there is none. */
    patchTask(id: string, patch: Partial<CardTask> & Pick<CardTask, 'kind'>): void {
      tasks.set(id, { status: 'ready', ...tasks.get(id), ...patch });
    },
  };
}
