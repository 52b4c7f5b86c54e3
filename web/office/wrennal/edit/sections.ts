import { edited, editedFrom } from '../../suite/source/origins.ts';
import { newKey, type Paragraph, type Story } from '../model/blocks.ts';
import type { Doc } from '../model/document.ts';
import { changeAt, changeParagraph, placeOf, type Point, type Selection } from '../model/places.ts';
import type { PageKind, Section } from '../model/props.ts';
import type { Edited } from './deletion.ts';
import { copyOf } from './fragments.ts';
import { changedProps, splitParagraph } from './text-changes.ts';

/** Sections stand in the paragraphs that end them; the last one is the document's own. */

/** The blocks of the main text that end a section. */
const endsIn = (doc: Doc): { p: Paragraph; i: number }[] =>
  doc.main.blocks.flatMap((block, i) => (block.t === 'p' && block.pPr.section ? [{ p: block, i }] : []));

/** The sections in their order. */
export const sectionsOf = (doc: Doc): Section[] => [
  ...endsIn(doc).flatMap(({ p }) => p.pPr.section ?? []),
  doc.section,
];

/** The number of the section that a block of the main text is in; other texts count as the first. */
export function sectionAt(doc: Doc, key: number): number {
  const place = placeOf(doc, key);
  if (!place || place.path[0] !== 'main') return 0;
  const i = (place.path[2] as number | undefined) ?? place.i;
  return endsIn(doc).filter((end) => end.i < i).length;
}

export function changeSection(doc: Doc, number: number, change: (section: Section) => Partial<Section>): Doc {
  const end = endsIn(doc)[number];
  if (!end) return { ...doc, section: edited(doc.section, change(doc.section)) };
  return changeParagraph(doc, end.p.key, (p) =>
    p.pPr.section ? { ...p, pPr: edited(p.pPr, { section: edited(p.pPr.section, change(p.pPr.section)) }) } : p,
  );
}

/** Changes the sections that a selection touches, or all of them. */
export function changeSections(
  doc: Doc,
  selection: Selection | null,
  change: (section: Section) => Partial<Section>,
): Doc {
  const last = sectionsOf(doc).length - 1;
  const [from, to] = selection ? [selection.a, selection.f].map(({ key }) => sectionAt(doc, key)) : [0, last];
  let now = doc;
  for (let i = Math.min(from ?? 0, to ?? 0); i <= Math.max(from ?? 0, to ?? 0); i++)
    now = changeSection(now, i, change);
  return now;
}

/** Ends the section at a place. What follows begins as `type` says. */
export function breakSection(doc: Doc, at: Point, type: NonNullable<Section['type']>): Edited {
  const place = placeOf(doc, at.key);
  if (place?.path.length !== 2 || place.path[0] !== 'main') return { doc, at };
  const number = sectionAt(doc, at.key);
  const section = sectionsOf(doc)[number] ?? doc.section;
  const split = splitParagraph(doc, at, { keepsStyle: true });
  const here = placeOf(split.doc, split.at.key);
  const before = here && split.doc.main.blocks[here.i - 1];
  if (before?.t !== 'p') return { doc, at };
  // The new end keeps what the section was, and the rest of it begins in another way.
  const ended = changeParagraph(split.doc, before.key, (p) => ({
    ...p,
    pPr: changedProps(p.pPr, { section: editedFrom({ ...section }, section) }),
  }));
  return { doc: changeSection(ended, number + 1, () => ({ type, titlePage: undefined })), at: split.at };
}

/* ------------------------------------------------------- headers and footers */

type Area = 'header' | 'footer';
const listOf = (area: Area) => `${area}s` as const;

/** The story that a section shows there: its own, or that of a section before it. */
export function storyOfArea(doc: Doc, number: number, area: Area, kind: PageKind): string | undefined {
  return sectionsOf(doc)
    .slice(0, number + 1)
    .flatMap((section) => section[listOf(area)][kind] ?? [])
    .at(-1);
}

function newName(doc: Doc, area: Area): string {
  let n = 1;
  while (doc.stories[`word/${area}${n}.xml`] || doc.source.pkg?.has(`word/${area}${n}.xml`)) n++;
  return `word/${area}${n}.xml`;
}

/** The document with a header or footer to write in, and its first paragraph. */
export function ensureArea(doc: Doc, number: number, area: Area, kind: PageKind): Edited {
  const known = doc.stories[storyOfArea(doc, number, area, kind) ?? ''];
  const first = known?.blocks.find(({ t }) => t === 'p');
  if (first) return { doc, at: { key: first.key, o: 0 } };
  const style = { header: 'Header', footer: 'Footer' }[area];
  const p: Paragraph = { t: 'p', key: newKey(), pPr: doc.styles.byId[style] ? { style } : {}, runs: [] };
  const story: Story = { t: 'story', id: newName(doc, area), kind: area, blocks: [p] };
  const stories = { ...doc.stories, [story.id]: story };
  const list = listOf(area);
  const changed = changeSection({ ...doc, stories }, number, (section) => ({
    [list]: { ...section[list], [kind]: story.id },
  }));
  return { doc: changed, at: { key: p.key, o: 0 } };
}

/** Gives a section a header of its own, which begins as a copy, or the one of the section before it again. */
export function linkToPrevious(doc: Doc, number: number, area: Area, kind: PageKind, isLinked: boolean): Doc {
  const list = listOf(area);
  if (isLinked) {
    return changeSection(doc, number, (section) => {
      const { [kind]: _, ...others } = section[list];
      return { [list]: others };
    });
  }
  const shown = doc.stories[storyOfArea(doc, number, area, kind) ?? ''];
  if (!shown) return doc;
  const id = newName(doc, area);
  const blocks = copyOf(doc, shown.blocks);
  const stories = { ...doc.stories, [id]: { t: 'story' as const, id, kind: area, blocks } };
  return changeSection({ ...doc, stories }, number, (section) => ({ [list]: { ...section[list], [kind]: id } }));
}

export const changeSettings = (doc: Doc, changes: Partial<Doc['settings']>): Doc =>
  changeAt(doc, ['settings'], (old) => edited(old as Doc['settings'], changes));
