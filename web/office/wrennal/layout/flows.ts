import type { Block, Story } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { numberIn } from '../model/numbers.ts';
import { paragraphsIn } from '../model/places.ts';
import type { NoteNumbers, PageKind, Section } from '../model/props.ts';
import { mayHold } from '../model/unread.ts';

/** A stretch of text that pages are filled with: a section, or a note at the end of the document. */
export interface Flow {
  blocks: readonly Block[];
  from: number;
  to: number;
  section: Section;
  /** Starts where the last one ended, not on a page of its own. */
  goesOn: boolean;
  headers: Partial<Record<PageKind, string>>;
  footers: Partial<Record<PageKind, string>>;
  note?: Story;
}

const flows = new WeakMap<readonly Block[], { doc: Doc; flows: readonly Flow[] }>();

/** The sections of the main text in their order, then the endnotes that it refers to. */
export function flowsOf(doc: Doc): readonly Flow[] {
  const { blocks } = doc.main;
  const known = flows.get(blocks);
  if (known && known.doc.section === doc.section && known.doc.stories === doc.stories) return known.flows;
  const found: Flow[] = [];
  let from = 0;
  let [headers, footers]: [Flow['headers'], Flow['footers']] = [{}, {}];
  const add = (section: Section, to: number) => {
    headers = { ...headers, ...section.headers };
    footers = { ...footers, ...section.footers };
    const goesOn = section.type === 'continuous' && found.length > 0;
    found.push({ blocks, from, to, section, goesOn, headers, footers });
    from = to;
  };
  for (const [i, block] of blocks.entries()) {
    const ended = block.t === 'p' && mayHold(block, 'sectPr') ? block.pPr.section : undefined;
    if (ended) add(ended, i + 1);
  }
  add(doc.section, blocks.length);

  const last = found.at(-1);
  for (const id of notesIn(doc, 'endnote').keys()) {
    const note = doc.stories[id];
    if (note && last) found.push({ ...last, blocks: note.blocks, from: 0, to: note.blocks.length, goesOn: true, note });
  }
  flows.set(blocks, { doc, flows: found });
  return found;
}

const numbered = new WeakMap<readonly Block[], Map<string, { doc: Doc; notes: ReadonlyMap<string, string> }>>();

/** The notes that the main text refers to, in order, with their numbers. */
export function notesIn(doc: Doc, kind: 'footnote' | 'endnote'): ReadonlyMap<string, string> {
  const { blocks } = doc.main;
  const byKind = numbered.get(blocks) ?? new Map<string, { doc: Doc; notes: ReadonlyMap<string, string> }>();
  numbered.set(blocks, byKind);
  const known = byKind.get(kind);
  if (known && known.doc.section === doc.section && known.doc.settings === doc.settings) return known.notes;
  const numbers = new Map<string, string>();
  const { format, start = 1 }: NoteNumbers = { ...doc.settings.notes?.[kind], ...doc.section.notes?.[kind] };
  const hasNotes = Object.values(doc.stories).some((story) => story.kind === kind && !story.separator);
  let next = start;
  for (const p of hasNotes ? paragraphsIn(blocks, { boxes: true }) : []) {
    for (const item of p.runs) {
      if (item.t !== 'note' || !item.story.startsWith(kind)) continue;
      numbers.set(
        item.story,
        item.custom ? '' : numberIn(format ?? (kind === 'endnote' ? 'lowerRoman' : 'decimal'), next),
      );
      if (!item.custom) next++;
    }
  }
  byKind.set(kind, { doc, notes: numbers });
  return numbers;
}
