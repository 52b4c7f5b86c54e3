import { asNumber, asRecord, isOneOf, isRecord } from '../../../src/common/json.ts';
import type { OfficialDoc } from '../../../src/common/knowledge/official-doc.ts';

interface Draft {
  /** The entry's id, or the one that a board gets when it is first saved. */
  id: string;
  /** "new": there is no entry yet. */
  state: 'new' | 'edit';
  /** The entry's `contentHash` when editing began. */
  baseHash: string;
  title: string;
  updatedAt: number;
  /** Path of the file that holds the unsaved document, or a body that is too long for a record. */
  file?: string;
  /** Copies that earlier versions kept for each window. They are carried along. */
  others?: Record<string, unknown>;
}

interface BodyDraft extends Draft {
  baseTitle?: string;
  /** The title that a save was sending at that moment. Whether it arrived is not known. */
  sentTitle?: string;
  titleUpdatedAt?: number | null;
  body: string;
  /** As typed, separated by commas. Older drafts lack this and what follows. */
  tags?: string;
  summary?: string;
  official?: OfficialDoc;
}

export interface NoteDraft extends BodyDraft {
  type: 'note';
}

export interface BoardDraft extends BodyDraft {
  type: 'canvas';
  /** The folder that a new board is going to lie in. */
  parent: string;
}

export interface OfficeDraft extends Draft {
  type: 'office';
  file: string;
  name: string;
}

/** Unsaved work that is going to stand in the entry's body. */
export type TextDraft = NoteDraft | BoardDraft;

/** Unsaved work, as it is stored for one document. */
export type DraftRecord = TextDraft | OfficeDraft;

const TYPES = ['note', 'canvas', 'office'] as const;
const STATES = ['new', 'edit'] as const;

/** A stored record, with what earlier versions called otherwise. Null when it is none. */
export function readRecord(stored: unknown): DraftRecord | null {
  if (!isRecord(stored)) return null;
  const { windowId: _windowId, kind, ...fields } = stored;
  const type = [fields.type, kind].find((name) => isOneOf(TYPES, name)) ?? 'note';
  const state = isOneOf(STATES, fields.state) ? fields.state : kind === 'edit' || fields.baseHash ? 'edit' : 'new';
  if (type !== 'office' && typeof fields.body !== 'string') return null;
  // The app alone writes these records.
  return withNewestCopy({ ...fields, type, state } as DraftRecord);
}

function withNewestCopy(draft: DraftRecord): DraftRecord {
  const { id, type, state, others } = draft;
  let newest: Record<string, unknown> = { updatedAt: draft.updatedAt };
  for (const copy of Object.values(others ?? {}).map(asRecord)) {
    if (asNumber(copy.updatedAt) > asNumber(newest.updatedAt)) newest = copy;
  }
  const { windowId: _windowId, ...fields } = newest;
  return { ...draft, ...fields, id, type, state, ...(others && { others }) } as DraftRecord;
}
