/*
 * Reads the text of shapes and table cells into records: the body's layout, the looks of the list
 * levels, and paragraphs with their runs. A body is read downwards, and the same readers of
 * paragraph and run properties serve both the text itself and the list levels. Properties that the
 * XML doesn't give are left out, which lets a level be laid over the common look without wiping
 * it. Runs keep the order of their elements, so the two can be matched by position.
 */
import type { XmlElement } from '../../package/xml-tree.ts';
import { readFrom } from '../../source/origins.ts';
import type {
  Bullet,
  DrawingContext,
  LevelStyle,
  Link,
  ListStyle,
  Paragraph,
  ParagraphProps,
  Run,
  RunProps,
  TextBody,
} from '../model.ts';
import { colorOf } from './colors.ts';
import { ANGLE, at, bool, desc, emu, kid, kids, num, present, rid, SHARE } from './elements.ts';
import { fillIn } from './fills.ts';

export function link(element: XmlElement | null, context?: DrawingContext): Link | undefined {
  if (!element) return undefined;
  const id = rid(element);
  // Without a context, or without a resolver in it, the id leads nowhere and only the link's
  // action, tip and the like can remain.
  const target = id ? context?.target?.(id) : null;
  const snd = kid(element, 'snd');
  const media = context?.media?.(rid(snd, 'embed') ?? '');
  // Empty strings and a false endSnd become undefined here, so a link element that says nothing
  // useful counts as no link at all.
  const found = present({
    url: target?.url,
    part: target?.part,
    action: at(element, 'action') || undefined,
    tip: at(element, 'tooltip') || undefined,
    sound: media ? { media, ...present({ name: at(snd, 'name') ?? undefined }) } : undefined,
    endsSounds: bool(at(element, 'endSnd'), false) || undefined,
  });
  return Object.keys(found).length > 0 ? found : undefined;
}

/**
 * A missing attribute must stay undefined and not be converted to a length, or it would pass for a
 * margin that was set.
 */
const length = (element: XmlElement | null, name: string): number | undefined => {
  const value = num(element, name);
  return value === undefined ? undefined : emu(value);
};

const typeface = (element: XmlElement | null, name: string) => at(kid(element, name), 'typeface') || undefined;

export function runProps(element: XmlElement | null, context?: DrawingContext): RunProps {
  if (!element) return {};
  // Sizes are in hundredths of a point: sz="1800" gives 18. Letter spacing is divided by 100 in
  // the same way.
  const sz = num(element, 'sz');
  const [baseline, spacing] = [num(element, 'baseline'), num(element, 'spc')];
  return present({
    font: typeface(element, 'latin'),
    fontEA: typeface(element, 'ea'),
    fontSym: typeface(element, 'sym'),
    sz: sz === undefined ? undefined : sz / 100,
    b: bool(at(element, 'b'), undefined),
    i: bool(at(element, 'i'), undefined),
    u: at(element, 'u') ?? undefined,
    strike: at(element, 'strike') ?? undefined,
    baseline: baseline === undefined ? undefined : baseline / SHARE,
    spacing: spacing === undefined ? undefined : spacing / 100,
    caps: (at(element, 'cap') as RunProps['caps']) ?? undefined,
    fill: fillIn(element, context),
    highlight: colorOf(kid(element, 'highlight'), context) ?? undefined,
    link: link(kid(element, 'hlinkClick'), context),
    hover: link(kid(element, 'hlinkMouseOver'), context),
    lang: at(element, 'lang') ?? undefined,
  });
}

/**
 * A percentage wins over points if both are there. Points come in hundredths, so a spcPts of 600
 * gives 6 points.
 */
function distance(element: XmlElement | null): { share: number } | { points: number } | undefined {
  const [share, points] = [num(kid(element, 'spcPct'), 'val'), num(kid(element, 'spcPts'), 'val')];
  if (share !== undefined) return { share: share / SHARE };
  return points === undefined ? undefined : { points: points / 100 };
}

/**
 * The first kind found wins, and buNone is asked for first. It gives a record of its own, because
 * undefined means that nothing was said and 'none' that there is to be no bullet.
 */
function bullet(element: XmlElement, context?: DrawingContext): Bullet | undefined {
  if (kid(element, 'buNone')) return { t: 'none' };
  const char = kid(element, 'buChar');
  if (char) return { t: 'char', char: at(char, 'char') ?? '•' };
  const number = kid(element, 'buAutoNum');
  if (number) {
    return { t: 'number', form: at(number, 'type') ?? 'arabicPeriod', ...present({ start: num(number, 'startAt') }) };
  }
  // A picture bullet needs its media from the context; if that can't be found, the paragraph says
  // nothing about a bullet.
  const id = rid(desc(kid(element, 'buBlip'), 'blip'), 'embed');
  const media = id && context?.media?.(id);
  return media ? { t: 'picture', media } : undefined;
}

function bulletSize(element: XmlElement): ParagraphProps['bulletSize'] {
  // A bullet that follows the text has the full size of it, hence a share of 1.
  if (kid(element, 'buSzTx')) return { share: 1 };
  const [share, points] = [num(kid(element, 'buSzPct'), 'val'), num(kid(element, 'buSzPts'), 'val')];
  if (share !== undefined) return { share: share / SHARE };
  return points === undefined ? undefined : { points: points / 100 };
}

/**
 * Only these two alignments are folded into a simpler one; others, such as "ctr", pass through as
 * they are.
 */
const ALIGNS = { justLow: 'just', thaiDist: 'dist' } as const;

export function paragraphProps(element: XmlElement | null, context?: DrawingContext): ParagraphProps {
  if (!element) return {};
  const algn = at(element, 'algn') as ParagraphProps['align'] | keyof typeof ALIGNS | null;
  const tabs = kids(kid(element, 'tabLst'), 'tab').map((tab) => ({
    at: emu(at(tab, 'pos')),
    align: at(tab, 'algn') ?? 'l',
  }));
  // Absent properties must not stay as undefined keys: listStyle spreads these records over each
  // other, and such a key would erase the common value.
  return present({
    level: num(element, 'lvl'),
    align: algn
      ? ((ALIGNS as Record<string, ParagraphProps['align']>)[algn] ?? (algn as ParagraphProps['align']))
      : undefined,
    rtl: bool(at(element, 'rtl'), undefined),
    marginLeft: length(element, 'marL'),
    marginRight: length(element, 'marR'),
    indent: length(element, 'indent'),
    tabs: tabs.length > 0 ? tabs : undefined,
    lineSpacing: distance(kid(element, 'lnSpc')),
    before: distance(kid(element, 'spcBef')),
    after: distance(kid(element, 'spcAft')),
    bullet: bullet(element, context),
    bulletFont: kid(element, 'buFontTx') ? 'text' : typeface(element, 'buFont'),
    bulletColor: kid(element, 'buClrTx') ? 'text' : (colorOf(kid(element, 'buClr'), context) ?? undefined),
    bulletSize: bulletSize(element),
  });
}

/**
 * Index 0 stands for lvl1pPr and index 8 for lvl9pPr.
 */
const LEVELS = Array.from({ length: 9 }, (_, level) => `lvl${level + 1}pPr`);

/** The looks of the nine levels. What a list says of all of them goes into each. */
export function listStyle(element: XmlElement | null, context?: DrawingContext): ListStyle | undefined {
  if (!element?.children.length) return undefined;
  const read = (level: XmlElement | null): LevelStyle | undefined =>
    level ? { paragraph: paragraphProps(level, context), run: runProps(kid(level, 'defRPr'), context) } : undefined;
  const common = read(kid(element, 'defPPr'));
  const levels = LEVELS.map((name) => {
    const own = read(kid(element, name));
    // With only one of the two there is nothing to merge. Levels without a look of their own then
    // share the same common record, so changing one in place would change the others. Without a
    // common look they stay undefined, which keeps the index equal to the level.
    if (!own || !common) return own ?? common;
    // The level's own values win, property by property: a common size of 18 in bold and an own
    // size of 24 give 24 in bold.
    return { paragraph: { ...common.paragraph, ...own.paragraph }, run: { ...common.run, ...own.run } };
  });
  return levels.some(Boolean) ? levels : undefined;
}

/**
 * Other children, such as pPr and endParaRPr, are no runs. Each name in here yields exactly one
 * run, which keeps runElements and a paragraph's runs in step.
 */
const RUNS = new Set(['r', 'br', 'fld', 'm']);

function run(element: XmlElement, context?: DrawingContext): Run {
  const props = runProps(kid(element, 'rPr'), context);
  const text = kid(element, 't')?.textContent ?? '';
  // A break counts as one character. A field gets its field property even without a type, since
  // isWhole in changes.ts goes by its being defined. What falls to the default keeps its whole
  // text and is marked as kept, so that edits don't cut it.
  switch (element.localName) {
    case 'br':
      return { text: '\n', props, br: true };
    case 'fld':
      return { text, props, field: at(element, 'type') ?? '' };
    case 'r':
      return { text, props };
    default:
      return { text: element.textContent, props: {}, kept: true };
  }
}

/** The elements of a paragraph that its runs were read from, in their order. */
export const runElements = (paragraph: XmlElement): XmlElement[] =>
  paragraph.children.filter(({ localName }) => RUNS.has(localName));

export function paragraph(element: XmlElement, context?: DrawingContext): Paragraph {
  // Set only if the element exists; propsAt in changes.ts otherwise falls back on the look of the
  // last run.
  const end = kid(element, 'endParaRPr');
  const record: Paragraph = {
    props: paragraphProps(kid(element, 'pPr'), context),
    runs: runElements(element).map((child) => readFrom(run(child, context), child, context?.from)),
    ...(end && { endProps: runProps(end, context) }),
  };
  return readFrom(record, element, context?.from);
}

function fit(element: XmlElement | null): TextBody['fit'] {
  const shrunk = kid(element, 'normAutofit');
  if (shrunk) {
    // Missing attributes mean no change: the scale becomes 1 and the spacing reduction 0.
    return {
      t: 'text',
      scale: num(shrunk, 'fontScale', SHARE) / SHARE,
      spacing: num(shrunk, 'lnSpcReduction', 0) / SHARE,
    };
  }
  if (kid(element, 'spAutoFit')) return { t: 'shape' };
  return kid(element, 'noAutofit') ? { t: 'none' } : undefined;
}

/**
 * Justified and distributed text is anchored at the top. A missing or unknown anchor finds no
 * entry and stays undefined.
 */
const ANCHORS: Record<string, TextBody['anchor']> = { t: 't', ctr: 'ctr', b: 'b', just: 't', dist: 't' };

/** How a body lays out its text; nothing of the text itself. */
export function bodyProps(element: XmlElement | null): Omit<TextBody, 'paragraphs'> {
  if (!element) return {};
  const insets = present({
    l: length(element, 'lIns'),
    t: length(element, 'tIns'),
    r: length(element, 'rIns'),
    b: length(element, 'bIns'),
  });
  // Any value but "none" means wrapping; a missing one stays undefined.
  const wrap = at(element, 'wrap');
  // A rotation of 0 is treated like a missing one further down.
  const [columns, rot] = [num(element, 'numCol'), num(element, 'rot')];
  return present({
    insets: Object.keys(insets).length > 0 ? insets : undefined,
    anchor: ANCHORS[at(element, 'anchor') ?? ''],
    center: bool(at(element, 'anchorCtr'), undefined),
    wrap: wrap === null ? undefined : wrap !== 'none',
    vert: at(element, 'vert') ?? undefined,
    fit: fit(element),
    columns,
    columnGap: length(element, 'spcCol'),
    rot: rot ? rot / ANGLE : undefined,
  });
}

/** A shape's or a cell's text. */
export function textBody(element: XmlElement, context?: DrawingContext): TextBody {
  return {
    ...bodyProps(kid(element, 'bodyPr')),
    ...present({ styles: listStyle(kid(element, 'lstStyle'), context) }),
    paragraphs: kids(element, 'p').map((child) => paragraph(child, context)),
  };
}
