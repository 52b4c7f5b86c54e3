/*
 * Reads the properties element of a section into one Section record, with its lengths in points.
 * The section function first picks out the child elements it needs, then fills the record: paper,
 * margins and columns fall back on DEFAULTS, while optional settings pass through present. Header
 * and footer references are resolved by way of the part's relationships, so they need the place
 * the element came from. The finished record goes to readFrom together with its element.
 */
import { at, kid, kids, present, rid } from '../../suite/drawing/read/elements.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { type PartPlace, readFrom } from '../../suite/source/origins.ts';
import { MOST_COLUMNS, type NoteNumbers, type PageKind, type Section } from '../model/props.ts';
import { bordersOf, flag, isOn, points, valueOf, whole } from './measures.ts';

type Maybe = XmlElement | null | undefined;

/** A sheet of Letter paper with the margins that a file means when it gives none. */
const DEFAULTS = { width: 612, height: 792, margin: 72, headerMargin: 36, gap: 36 };

export function noteNumbers(element: Maybe): NoteNumbers | undefined {
  if (!element) return undefined;
  return present({
    format: valueOf(element, 'numFmt'),
    start: whole(kid(element, 'numStart'), 'val'),
    restart: valueOf(element, 'numRestart'),
    position: valueOf(element, 'pos'),
  });
}

function columns(element: Maybe): Section['columns'] {
  const widths = kids(element, 'col').map((column) => ({
    width: points(column, 'w') ?? 0,
    gap: points(column, 'space') ?? 0,
  }));
  // A missing equalWidth counts as on, so the columns are unequal just when it says 0, false or
  // off. Then their number is that of the col elements, and num is not asked: three of them give 3
  // even where num says 2.
  const isEqual = !/^(0|false|off)$/.test(at(element, 'equalWidth') ?? '1');
  const count = (isEqual ? undefined : widths.length) ?? whole(element, 'num') ?? 1;
  // The count is held between 1 and MOST_COLUMNS, so a num of 0 still gives one column.
  return {
    count: Math.min(MOST_COLUMNS, Math.max(1, count)),
    gap: points(element, 'space') ?? DEFAULTS.gap,
    ...(/^(1|true|on)$/.test(at(element, 'sep') ?? '') && { line: true }),
    ...(!isEqual && widths.length > 0 && { widths }),
  };
}

export interface SectionContext {
  theme?: Theme;
  from?: PartPlace;
}

/** Of the part's relationships, those that lead to headers and footers are told by their part's name. */
export function section(element: XmlElement, { theme, from }: SectionContext): Section {
  const [size, margin] = [kid(element, 'pgSz'), kid(element, 'pgMar')];
  // Without a place to read from, the map is empty and the section gets no headers or footers.
  const relationships = new Map(from?.pkg.rels(from.part).map(({ id, part }) => [id, part]));
  // A reference whose id leads to no part is left out. One without a type counts as default, and
  // of two with the same type the later one stands.
  const stories = (name: string): Partial<Record<PageKind, string>> =>
    Object.fromEntries(
      kids(element, name).flatMap((reference) => {
        const part = relationships.get(rid(reference));
        return part === undefined ? [] : [[at(reference, 'type') ?? 'default', part] as const];
      }),
    );
  const [numbers, lines, grid] = [kid(element, 'pgNumType'), kid(element, 'lnNumType'), kid(element, 'docGrid')];
  const borders = kid(element, 'pgBorders');
  // Gathered before the record, so that it can be left out when neither kind of note sets
  // anything.
  const notes = present({
    footnote: noteNumbers(kid(element, 'footnotePr')),
    endnote: noteNumbers(kid(element, 'endnotePr')),
  });
  // The element itself is needed here: without it rtl stays undefined, and with it isOn decides.
  const rtl = kid(element, 'bidi');
  // Width and height are taken as the file gives them, also for landscape. Borders count as
  // measured from the text unless offsetFrom says page, and a vertical alignment of both becomes
  // justify.
  const record: Section = {
    width: points(size, 'w') ?? DEFAULTS.width,
    height: points(size, 'h') ?? DEFAULTS.height,
    margin: {
      top: points(margin, 'top') ?? DEFAULTS.margin,
      right: points(margin, 'right') ?? DEFAULTS.margin,
      bottom: points(margin, 'bottom') ?? DEFAULTS.margin,
      left: points(margin, 'left') ?? DEFAULTS.margin,
      header: points(margin, 'header') ?? DEFAULTS.headerMargin,
      footer: points(margin, 'footer') ?? DEFAULTS.headerMargin,
      gutter: points(margin, 'gutter') ?? 0,
    },
    columns: columns(kid(element, 'cols')),
    headers: stories('headerReference'),
    footers: stories('footerReference'),
    ...present({
      type: valueOf(element, 'type') as Section['type'],
      landscape: at(size, 'orient') === 'landscape' || undefined,
      titlePage: flag(element, 'titlePg'),
      pageNumbers: numbers
        ? present({ start: whole(numbers, 'start'), format: at(numbers, 'fmt') ?? undefined })
        : undefined,
      lineNumbers: lines
        ? {
            every: whole(lines, 'countBy') ?? 0,
            ...present({
              start: whole(lines, 'start'),
              restart: at(lines, 'restart') ?? undefined,
              gap: points(lines, 'distance'),
            }),
          }
        : undefined,
      grid: grid
        ? {
            type: at(grid, 'type') ?? 'default',
            pitch: points(grid, 'linePitch') ?? 0,
            ...present({ charSpace: whole(grid, 'charSpace') }),
          }
        : undefined,
      valign: valueOf(element, 'vAlign')?.replace('both', 'justify') as Section['valign'],
      borders: borders
        ? {
            ...bordersOf(borders, ['top', 'left', 'bottom', 'right'], theme),
            ...(at(borders, 'offsetFrom') !== 'page' && { fromText: true }),
          }
        : undefined,
      notes: Object.keys(notes).length > 0 ? notes : undefined,
      rtl: rtl ? isOn(rtl) : undefined,
      direction: valueOf(element, 'textDirection'),
    }),
  };
  return readFrom(record, element, from);
}
