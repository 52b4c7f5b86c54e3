/*
 * Builds a note's story with a single paragraph, puts an item that names the story into the text,
 * and hands back the new document with the caret inside the note.
 */
import { type Item, newKey, type Paragraph, type Story } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import type { Point } from '../model/places.ts';
import type { Edited } from './deletion.ts';
import { tracking } from './reviewer.ts';
import { ensureStyles } from './styles.ts';
import { insertItems, typedLook } from './text-changes.ts';

export type NoteKind = 'footnote' | 'endnote';

const STYLES = {
  footnote: { text: 'FootnoteText', reference: 'FootnoteReference' },
  endnote: { text: 'EndnoteText', reference: 'EndnoteReference' },
} as const;

/** Refers to a new note, and goes on in it. */
export function insertNote(doc: Doc, at: Point, kind: NoteKind): Edited {
  const names = STYLES[kind];
  const styled = ensureStyles(doc, [names.text, names.reference]);
  // Each kind counts by itself, and an id without a number counts as 0. With footnote/1 and
  // footnote/3 present the next is footnote/4, so gaps stay unfilled.
  const numbers = Object.keys(doc.stories).flatMap((id) =>
    id.startsWith(`${kind}/`) ? [Number(id.slice(kind.length + 1)) || 0] : [],
  );
  const id = `${kind}/${Math.max(0, ...numbers) + 1}`;
  const rPr = { style: names.reference };
  const runs: Item[] = [
    { t: 'noteNumber', rPr, ...(kind === 'endnote' && { of: kind }) },
    { t: 'text', text: ' ', rPr: {} },
  ];
  const p: Paragraph = { t: 'p', key: newKey(), pPr: { style: names.text }, runs };
  const story: Story = { t: 'story', id, kind, blocks: [p] };
  // The look's own rPr is left out, since spreading it after rPr below would overwrite the
  // reference style.
  const { rPr: _, ...around } = typedLook(styled, at);
  const { revision } = tracking(doc);
  const reference: Item = { t: 'note', story: id, rPr, ...around, ...(revision && { ins: revision }) };
  const { doc: referred } = insertItems({ ...styled, stories: { ...styled.stories, [id]: story } }, at, [reference]);
  // Offset 2 lies behind the note's number and the space.
  return { doc: referred, at: { key: p.key, o: 2 } };
}
