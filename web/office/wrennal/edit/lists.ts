import { edited } from '../../suite/source/origins.ts';
import type { Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import type { Doc, ListLevel, ListTemplate } from '../model/document.ts';
import { blockAt, changeParagraph, paragraphsIn, placeOf, type Selection } from '../model/places.ts';
import type { ParaProps } from '../model/props.ts';
import { spansOf } from './spans.ts';
import { reformatted } from './text-changes.ts';

/** Lists: which paragraphs are items of one, at which level, and where counting begins. */

export type ListKind = 'bullet' | 'number';

const LEVELS = 9;
const STEP = 36;
const HANGING = 18;

const level = (at: number, format: string, text: string, hanging = HANGING): ListLevel => ({
  start: 1,
  format,
  text,
  after: 'tab',
  pPr: { ind: { left: STEP * (at + 1) - (HANGING - hanging), first: -hanging } },
  rPr: {},
});

const template = (make: (at: number) => ListLevel): ListTemplate => ({
  levels: Array.from({ length: LEVELS }, (_, at) => make(at)),
});

/** Signs that follow the first one on deeper levels. */
const SIGNS = ['•', '◦', '▪'];
const FORMATS = ['decimal', 'lowerLetter', 'lowerRoman'];

/** A list with one sign for its first level. */
export const bulletsOf = (sign = '•'): ListTemplate =>
  template((at) =>
    level(at, 'bullet', at === 0 ? sign : (SIGNS[(Math.max(0, SIGNS.indexOf(sign)) + at) % SIGNS.length] ?? sign)),
  );

/** A list that counts. `text` is that of the first level, as "%1)". */
export const numbersOf = (format = 'decimal', text = '%1.'): ListTemplate =>
  template((at) => {
    const own = at === 0 ? format : (FORMATS[(Math.max(0, FORMATS.indexOf(format)) + at) % FORMATS.length] ?? format);
    return level(at, own, text.replace('%1', `%${at + 1}`));
  });

/** Numbers that name the levels above as well: 1, 1.1, 1.1.1. */
export const chaptersOf = (): ListTemplate =>
  template((at) => {
    const text = Array.from({ length: at + 1 }, (_, i) => `%${i + 1}`).join('.');
    return { ...level(at, 'decimal', text), pPr: { ind: { left: 21.6 + 7.2 * at, first: -21.6 - 7.2 * at } } };
  });

const nextId = (records: Readonly<Record<string, unknown>>, first: number): string =>
  String(Math.max(first - 1, ...Object.keys(records).map((id) => Number(id) || 0)) + 1);

/** The document with a list more, and the id by which paragraphs name it. */
export function addList(doc: Doc, made: ListTemplate): { doc: Doc; id: string } {
  const { lists } = doc;
  const [id, templateId] = [nextId(lists.nums, 1), nextId(lists.templates, 0)];
  const nums = { ...lists.nums, [id]: { template: templateId, overrides: {} } };
  const templates = { ...lists.templates, [templateId]: made };
  return { doc: { ...doc, lists: edited(lists, { nums, templates }) }, id };
}

/** What kind of list a paragraph is an item of. */
export function kindOf(doc: Doc, p: Paragraph): ListKind | undefined {
  const { num } = cascadeOf(doc).paragraph(p);
  const own = num && cascadeOf(doc).level(num.id, num.level ?? 0);
  return own && (own.format === 'bullet' ? 'bullet' : own.format === 'none' ? undefined : 'number');
}

/** The list that a paragraph would continue, if one of that kind ends right before it. */
function listBefore(doc: Doc, p: Paragraph, kind: ListKind): string | undefined {
  const place = placeOf(doc, p.key);
  const before = place && blockAt(doc, { ...place, i: place.i - 1 });
  return before?.t === 'p' && kindOf(doc, before) === kind ? cascadeOf(doc).paragraph(before).num?.id : undefined;
}

/** A list that looks the same, which signs that count nothing can share. */
function sameBullets(doc: Doc, sign: string | undefined): string | undefined {
  return Object.entries(doc.lists.nums).find(([id]) => {
    const first = cascadeOf(doc).level(id, 0);
    return first?.format === 'bullet' && first.text === sign && !first.picture;
  })?.[0];
}

export const noList = (doc: Doc, { pPr }: Paragraph): Partial<ParaProps> => {
  const hasStyled = cascadeOf(doc).style(pPr.style).pPr.num !== undefined;
  return { num: hasStyled ? { id: '0', level: 0 } : undefined };
};

/** Makes the selected paragraphs items of a list, or ordinary ones again when all are. */
export function toggleList(doc: Doc, selection: Selection, kind: ListKind): Doc {
  const paragraphs = spansOf(doc, selection).map(({ p }) => p);
  if (paragraphs.every((p) => kindOf(doc, p) === kind)) {
    return paragraphs.reduce(
      (now, { key }) => changeParagraph(now, key, (p) => ({ ...p, pPr: reformatted(doc, p.pPr, noList(doc, p)) })),
      doc,
    );
  }
  return setList(doc, selection, kind === 'bullet' ? bulletsOf() : numbersOf());
}

/** Makes the selected paragraphs items of a list that looks like the template. */
export function setList(doc: Doc, selection: Selection, made: ListTemplate, { isNew = false } = {}): Doc {
  const paragraphs = spansOf(doc, selection).map(({ p }) => p);
  const [first] = paragraphs;
  if (!first) return doc;
  const [top] = made.levels;
  const kind: ListKind = top?.format === 'bullet' ? 'bullet' : 'number';
  const looksSame = (id: string | undefined) => {
    const own = cascadeOf(doc).level(id, 0);
    return own?.format === top?.format && own?.text === top?.text;
  };
  const before = isNew ? undefined : listBefore(doc, first, kind);
  const shared = kind === 'bullet' ? sameBullets(doc, top?.text) : undefined;
  const known = looksSame(before) ? before : shared;
  const listed = known === undefined ? addList(doc, made) : { doc, id: known };
  return paragraphs.reduce(
    (now, { key }) =>
      changeParagraph(now, key, (p) => {
        const at = cascadeOf(doc).paragraph(p).num?.level ?? 0;
        return { ...p, pPr: reformatted(doc, p.pPr, { num: { id: listed.id, level: at }, ind: undefined }) };
      }),
    listed.doc,
  );
}

/** Begins to count anew at a paragraph. The items that follow it in its list come along. */
export function restartList(doc: Doc, p: Paragraph, start = 1): Doc {
  const { num } = cascadeOf(doc).paragraph(p);
  const use = num && doc.lists.nums[num.id];
  if (!num || !use) return doc;
  const id = nextId(doc.lists.nums, 1);
  const at = num.level ?? 0;
  const nums = {
    ...doc.lists.nums,
    [id]: { ...use, overrides: { ...use.overrides, [at]: { ...use.overrides[at], start } } },
  };
  const withUse = { ...doc, lists: edited(doc.lists, { nums }) };
  return moveItems(withUse, p, num.id, id);
}

/** Goes on counting where the last list of the same kind has ended. */
export function continueList(doc: Doc, p: Paragraph): Doc {
  const { num } = cascadeOf(doc).paragraph(p);
  const kind = kindOf(doc, p);
  if (!num) return doc;
  let last: string | undefined;
  for (const other of paragraphsIn(doc.main.blocks)) {
    if (other.key === p.key) break;
    const { num: own } = cascadeOf(doc).paragraph(other);
    if (own && own.id !== '0' && own.id !== num.id && kindOf(doc, other) === kind) last = own.id;
  }
  return last === undefined ? doc : moveItems(doc, p, num.id, last);
}

function moveItems(doc: Doc, first: Paragraph, from: string, to: string): Doc {
  const all = Array.from(paragraphsIn(doc.main.blocks));
  const items = all.slice(all.findIndex(({ key }) => key === first.key));
  return items.reduce((now, item) => {
    const { num } = cascadeOf(doc).paragraph(item);
    if (num?.id !== from) return now;
    return changeParagraph(now, item.key, (p) => ({
      ...p,
      pPr: reformatted(doc, p.pPr, { num: { id: to, level: num.level ?? 0 } }),
    }));
  }, doc);
}

/** Moves the selected paragraphs in or out: items by a level, others by a tab's width. */
export function indent(doc: Doc, selection: Selection, direction: 1 | -1): Doc {
  const cascade = cascadeOf(doc);
  const width = doc.settings.defaultTab || STEP;
  return spansOf(doc, selection).reduce(
    (now, { p: { key } }) =>
      changeParagraph(now, key, (p) => {
        const { num, ind } = cascade.paragraph(p);
        const start = ind?.left ?? 0;
        let left = Math.max(0, Math.round((start + direction * width) / width) * width);
        if (num && num.id !== '0' && cascade.level(num.id, num.level ?? 0)) {
          if (cascade.level(num.id, 1)) {
            const at = Math.min(LEVELS - 1, Math.max(0, (num.level ?? 0) + direction));
            return { ...p, pPr: reformatted(doc, p.pPr, { num: { id: num.id, level: at } }) };
          }
          // On a deeper level than its list has, the item would lose its number. It moves as it is, and back again.
          const { ind: _, ...unmoved } = p.pPr;
          const listed = cascade.paragraph({ pPr: unmoved }).ind?.left ?? 0;
          left = Math.max(Math.min(start, listed), start + direction * width);
        }
        const { leftChars: _, ...own } = p.pPr.ind ?? {};
        return {
          ...p,
          pPr: reformatted(doc, p.pPr, { ind: { ...own, left, ...(ind?.leftChars && { leftChars: 0 }) } }),
        };
      }),
    doc,
  );
}
