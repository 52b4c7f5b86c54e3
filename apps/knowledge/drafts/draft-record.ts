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
  /** Copies that earlier versions kept for each window. They are carried along. */
  others?: Record<string, unknown>;
}

export interface NoteDraft extends Draft {
  type: 'note';
  baseTitle?: string;
  /** The title that a save was sending at that moment. Whether it arrived is not known. */
  sentTitle?: string;
  titleUpdatedAt?: number | null;
  body: string;
  /** As typed, separated by commas. */
  tags: string;
  summary: string;
  official: OfficialDoc;
}

export interface BoardDraft extends Draft {
  type: 'canvas';
  body: string;
  /** The folder that a new board is going to lie in. */
  parent: string;
}

export interface OfficeDraft extends Draft {
  type: 'office';
  /** Path of the file that holds the unsaved document. */
  file: string;
  name: string;
}

/** Unsaved work, as it is stored for one document. */
export type DraftRecord = NoteDraft | BoardDraft | OfficeDraft;
