import type { OfficialDoc } from '../../../src/common/knowledge/official-doc.ts';

/** A document's unsaved work as its tab shows it while another one is on screen. */
export interface HeldDraft {
  /** "props" for an entry that is no note, of which only the properties were changed. */
  kind?: 'props';
  title: string;
  /** The entry's own title at that time. A title that was changed elsewhere since wins over `title`. */
  baseTitle: string;
  /** When the user last changed the title, in milliseconds. */
  titleUpdatedAt: number | null;
  body: string;
  /** As typed, separated by commas. */
  tags: string;
  summary: string;
  official: OfficialDoc;
  dirty: boolean;
  editing: boolean;
  /** The changed title still counts. */
  titleDirty: boolean;
}
