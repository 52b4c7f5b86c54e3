import type { Block, Story } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { numberIn } from '../model/numbers.ts';
import { paragraphsIn } from '../model/places.ts';
import type { NoteNumbers, PageKind, Section } from '../model/props.ts';
import { mayHold } from '../model/unread.ts';

/** A stretch of text that pages are filled with: a section, or a note at the end of one or of the document. */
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

export type NoteKind = 'footnote' | 'endnote';

/** Remembers what was made of the main text, for as long as sections, settings and notes stay the same. */
function perText<Made>(make: (doc: Doc) => Made): (doc: Doc) => Made {
  const known = new WeakMap<readonly Block[], { doc: Doc; made: Made }>();
  return (doc) => {
    const last = known.get(doc.main.blocks);
    const isSame =
      last?.doc.section === doc.section && last.doc.settings === doc.settings && last.doc.stories === doc.stories;
    if (isSame) return last.made;
    const made = make(doc);
    known.set(doc.main.blocks, { doc, made });
    return made;
  };
}

const sectionFlows = perText((doc: Doc): readonly Flow[] => {
  const { blocks } = doc.main;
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
  return found;
});

/** The sections of the main text in their order, and the endnotes that it refers to where they are to stand. */
export const flowsOf = perText((doc: Doc): readonly Flow[] => {
  const sections = sectionFlows(doc);
  const notes = Array.from(endnotesOf(doc).values());
  const noteFlows = (after: Flow, numbered: readonly NumberedNote[]): Flow[] =>
    numbered.flatMap(({ id }) => {
      const note = doc.stories[id];
      return note ? [{ ...after, blocks: note.blocks, from: 0, to: note.blocks.length, goesOn: true, note }] : [];
    });
  const isBySection = doc.settings.notes?.endnote?.position === 'sectEnd';
  return sections.flatMap((flow, i) => {
    const isLast = i === sections.length - 1;
    return [flow, ...noteFlows(flow, isBySection ? notes.filter(({ section }) => section === i) : isLast ? notes : [])];
  });
});

/** The number of the section that a flow belongs to, counted from 0. */
export const sectionOf = (doc: Doc, flow: number): number =>
  flowsOf(doc).filter(({ note }, i) => !note && i <= flow).length - 1;

interface NumberedNote {
  id: string;
  /** The number as it shows; nothing for a note with a sign of its own. */
  text: string;
  /** Of the section that refers to it. */
  section: number;
}

/** How a section numbers its notes. */
export function notesRule(doc: Doc, { notes }: Section, kind: NoteKind): NoteNumbers {
  return { format: kind === 'endnote' ? 'lowerRoman' : 'decimal', ...doc.settings.notes?.[kind], ...notes?.[kind] };
}

/** The notes that the main text refers to, in their order, by the id of their story. */
const numbered = (kind: NoteKind) =>
  perText((doc: Doc): ReadonlyMap<string, NumberedNote> => {
    const found = new Map<string, NumberedNote>();
    if (!Object.values(doc.stories).some((story) => story.kind === kind && !story.separator)) return found;
    let next: number | undefined;
    for (const [section, { blocks, from, to, section: props }] of sectionFlows(doc).entries()) {
      const { format, start = 1, restart } = notesRule(doc, props, kind);
      if (next === undefined || restart === 'eachSect') next = start;
      for (const p of paragraphsIn(blocks.slice(from, to), { boxes: true })) {
        if (!mayHold(p, `${kind}Reference`)) continue;
        for (const item of p.runs) {
          if (item.t !== 'note' || !item.story.startsWith(kind)) continue;
          found.set(item.story, { id: item.story, text: item.custom ? '' : numberIn(format, next), section });
          if (!item.custom) next++;
        }
      }
    }
    return found;
  });
const endnotesOf = numbered('endnote');
const footnotesOf = numbered('footnote');

/** What stands for each note in the text. Notes that are counted by page go by the order of all. */
export const noteNumbers = perText(
  (doc: Doc): ReadonlyMap<string, string> =>
    new Map([...footnotesOf(doc), ...endnotesOf(doc)].map(([id, { text }]) => [id, text])),
);
