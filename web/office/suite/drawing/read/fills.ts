/*
 * Reads fills, lines, shadows and style references of DrawingML into the model's records, with
 * lengths in points and shares as fractions of 1. `fillIn` finds the fill element inside its
 * parent and `fill` chooses the reader for it; `line` builds on both and lays its findings over a
 * base line. `styleRefs` looks up the theme's lists and reads their entries through the same
 * functions, with the reference's colour as the placeholder. Undefined means that nothing is said,
 * whereas `t: 'none'` is a stated absence.
 */
import { equal } from '../../core/data.ts';
import { round } from '../../core/units.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import type {
  Color,
  DrawingContext,
  Fill,
  GradientStop,
  Line,
  LineEnd,
  Shadow,
  Sides,
  StyleRefs,
  Tiling,
} from '../model.ts';
import { colorOf } from './colors.ts';
import { ANGLE, at, desc, emu, kid, kidOf, kids, num, path, rid, SHARE } from './elements.ts';

/**
 * Each name needs its case in `fill`; an element not listed here is never found by `fillIn`.
 */
const FILLS = new Set(['noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill']);

const BLACK: Color = { c: '#000000', a: 1 };
const WHITE: Color = { c: '#FFFFFF', a: 1 };

/** Shares cut off at each side; nothing when there are none. */
export function sides(rect: XmlElement | null): Sides | undefined {
  // A value of 25000 becomes 0.25. Negative shares are kept, and one side that is not zero is
  // enough for a result.
  const [l = 0, t = 0, r = 0, b = 0] = ['l', 't', 'r', 'b'].map((name) => num(rect, name, 0) / SHARE);
  return l || t || r || b ? { l, t, r, b } : undefined;
}

function gradient(element: XmlElement, context?: DrawingContext): Fill {
  const stops = kids(kid(element, 'gsLst'), 'gs').map((stop): GradientStop => ({
    p: num(stop, 'pos', 0) / SHARE,
    ...(colorOf(stop, context) ?? BLACK),
  }));
  // A `path` child decides the kind even beside a `lin`, and kinds other than `rect` and `shape`
  // count as `circle`. Without `lin` the angle is 90; an `ang` of 2700000 gives 45.
  const [lin, way] = [kid(element, 'lin'), kid(element, 'path')];
  const kind = at(way, 'path');
  const focus = sides(kid(way, 'fillToRect'));
  return {
    t: 'grad',
    stops:
      stops.length > 0
        ? stops
        : [
            { p: 0, ...WHITE },
            { p: 1, ...BLACK },
          ],
    ang: lin ? num(lin, 'ang', 0) / ANGLE : 90,
    path: way ? (kind === 'rect' || kind === 'shape' ? kind : 'circle') : 'lin',
    ...(focus && { focus }),
  };
}

function picture(element: XmlElement, context?: DrawingContext): Fill {
  const blip = kid(element, 'blip');
  // An embedded picture goes before a linked one. If the context yields no media for the id, the
  // fill is a stated `none`, not undefined.
  const id = rid(blip, 'embed') ?? rid(blip, 'link');
  const media = id === null ? null : context?.media?.(id);
  if (!blip || !media) return { t: 'none' };
  const crop = sides(kid(element, 'srcRect'));
  const inset = sides(path(element, 'stretch', 'fillRect'));
  const tile = kid(element, 'tile');
  // Tiling that equals `PLAIN_TILES` is left out of the record; `tile: true` alone then stands for
  // it.
  const tiling = tile && tilingOf(tile);
  return {
    t: 'img',
    media,
    tile: tile !== null,
    a: num(desc(blip, 'alphaModFix'), 'amt', SHARE) / SHARE,
    ...(crop && { crop }),
    ...(tiling && !equal(tiling, PLAIN_TILES) && { tiling }),
    ...(inset && { inset }),
  };
}

const PLAIN_TILES: Tiling = { x: 0, y: 0, w: 1, h: 1, align: 'tl', flip: 'none' };

/**
 * Offsets are lengths and scales are shares, so an `sx` of 50000 means tiles at half width. A
 * missing scale means full size.
 */
const tilingOf = (tile: XmlElement): Tiling => ({
  x: emu(num(tile, 'tx', 0)),
  y: emu(num(tile, 'ty', 0)),
  w: num(tile, 'sx', SHARE) / SHARE,
  h: num(tile, 'sy', SHARE) / SHARE,
  align: at(tile, 'algn') ?? 'tl',
  flip: (['x', 'y', 'xy'] as const).find((flip) => flip === at(tile, 'flip')) ?? 'none',
});

function pattern(element: XmlElement, context?: DrawingContext): Fill {
  const fg = colorOf(kid(element, 'fgClr'), context) ?? BLACK;
  const bg = colorOf(kid(element, 'bgClr'), context) ?? WHITE;
  return {
    t: 'patt',
    prst: at(element, 'prst') ?? 'pct50',
    fg: fg.c,
    bg: bg.c,
    ...(fg.ref && { fgRef: fg.ref }),
    ...(bg.ref && { bgRef: bg.ref }),
  };
}

/** What a fill element says; undefined for any other element. */
export function fill(element: XmlElement | null | undefined, context?: DrawingContext): Fill | undefined {
  switch (element?.localName) {
    case 'noFill':
      return { t: 'none' };
    case 'solidFill':
      return { t: 'solid', ...(colorOf(element, context) ?? BLACK) };
    case 'gradFill':
      return gradient(element, context);
    case 'blipFill':
      return picture(element, context);
    case 'pattFill':
      return pattern(element, context);
    case 'grpFill':
      // The group's fill is copied at its top level only; stops or a `ref` within it remain shared
      // with the group.
      return context?.groupFill ? { ...context.groupFill } : { t: 'none' };
    default:
      return undefined;
  }
}

export function fillIn(element: XmlElement | null | undefined, context?: DrawingContext): Fill | undefined {
  return fill(kidOf(element, FILLS), context);
}

/**
 * Gives undefined both for a missing element and for type `none`; `line` tells the two apart by
 * the element itself.
 */
function lineEnd(element: XmlElement | null): LineEnd | undefined {
  const type = at(element, 'type');
  if (!type || type === 'none') return undefined;
  return { type, w: at(element, 'w') ?? 'med', len: at(element, 'len') ?? 'med' };
}

/** A line; what its element leaves out comes from `base`. */
export function line(element: XmlElement | null | undefined, context?: DrawingContext, base?: Line): Line | undefined {
  // Without an element the base itself is returned, not a copy.
  if (!element) return base;
  const own = fillIn(element, context);
  const width = num(element, 'w');
  const w = width === undefined ? (base?.w ?? 0.75) : round(emu(width), 3);
  // A base of `none` holds only while the element states no fill of its own. The width is kept
  // even for a line that is not drawn.
  if (own?.t === 'none' || (!own && base?.t === 'none')) return { t: 'none', w };

  // The base is copied over the defaults, so the deletions below leave the caller's object alone.
  // `w` comes last because it has already taken the base into account.
  const result: Exclude<Line, { t: 'none' }> = { c: '#000000', dash: 'solid', ...(base?.t !== 'none' && base), w };
  delete result.t;
  const cmpd = at(element, 'cmpd');
  if (cmpd) result.cmpd = cmpd;
  // A line has one colour, so a gradient is represented by its first stop.
  const shown = own?.t === 'solid' ? own : own?.t === 'grad' ? own.stops[0] : undefined;
  if (shown) {
    // The base's `ref` has to go with its colour: `shownColor` prefers a `ref` to `c` and would
    // show the old theme colour.
    delete result.ref;
    Object.assign(result, { c: shown.c }, own?.t === 'solid' && { a: shown.a }, shown.ref && { ref: shown.ref });
  } else if (own?.t === 'patt') {
    delete result.ref;
    Object.assign(result, { c: own.fg }, own.fgRef && { ref: own.fgRef });
  }
  const [dash, custom] = [kid(element, 'prstDash'), kid(element, 'custDash')];
  if (dash) result.dash = at(dash, 'val') ?? 'solid';
  // Either dash element replaces the base's custom lengths. A `ds` with `d` 300000 and `sp` 100000
  // adds the pair 3, 1; a `custDash` without any leaves the list absent.
  if (dash ?? custom) delete result.dashes;
  const dashes = kids(custom, 'ds').flatMap((part) => [num(part, 'd', 0) / SHARE, num(part, 'sp', 0) / SHARE]);
  if (dashes.length > 0) result.dashes = dashes;
  const cap = at(element, 'cap');
  if (cap) result.cap = cap;
  const join = (['round', 'bevel', 'miter'] as const).find((name) => kid(element, name));
  if (join) result.join = join;
  for (const [name, field] of [
    ['headEnd', 'head'],
    ['tailEnd', 'tail'],
  ] as const) {
    // A missing element keeps the base's end, while one with type `none` or no type removes it.
    const element_ = kid(element, name);
    const end = lineEnd(element_);
    if (end) result[field] = end;
    else if (element_) delete result[field];
  }
  return result;
}

/** The outer shadow of an effect list. */
export function shadow(element: XmlElement | null | undefined, context?: DrawingContext): Shadow | null {
  const outer = kid(element, 'outerShdw');
  if (!outer) return null;
  const distance = emu(at(outer, 'dist'));
  // The angle runs clockwise from the right, as y grows downwards: a `dir` of 5400000 is 90
  // degrees and puts the whole distance into `dy`.
  const direction = ((num(outer, 'dir', 0) / ANGLE) * Math.PI) / 180;
  return {
    ...(colorOf(outer, context) ?? { c: '#000000', a: 0.5 }),
    dx: round(Math.cos(direction) * distance),
    dy: round(Math.sin(direction) * distance),
    blur: round(emu(at(outer, 'blurRad'))),
  };
}

/**
 * Widths for line references 1 to 3 when the theme has no such line; higher numbers get 0.75.
 */
const LINE_WIDTHS = [0.75, 1.5, 2.25];
/** From this number on, a fill reference means the theme's fills for backgrounds. */
const BACKGROUNDS = 1001;

/** What a shape's style refers to. The theme's own lists decide where they are known. */
export function styleRefs(element: XmlElement | null | undefined, context: DrawingContext = {}): StyleRefs {
  const refs: StyleRefs = {};
  const styles = context.theme?.styles;
  // Reads one reference and prepares a context in which `phClr` stands for its colour, so that the
  // theme's entry is tinted by the shape.
  const reference = (name: string) => {
    const ref = kid(element, name);
    const shown = colorOf(ref, context);
    const tinted: DrawingContext = { ...context, ...(shown && { phClr: shown.c }), phRef: shown?.ref };
    if (!shown?.ref) delete tinted.phRef;
    return { ref, idx: num(ref, 'idx', 0), shown, tinted };
  };

  const filled = reference('fillRef');
  if (filled.idx > 0) {
    // References count from 1 and backgrounds from 1001, and the remainder serves both: 3 gives
    // index 2, 1001 gives index 0. Number 0 refers to nothing.
    const list = filled.idx >= BACKGROUNDS ? styles?.backgrounds : styles?.fills;
    const styled = fill(list?.[(filled.idx - 1) % (BACKGROUNDS - 1)], filled.tinted);
    const plain = filled.shown && { t: 'solid' as const, ...filled.shown };
    // The plain colour steps in only where the theme has no readable entry; an entry that says
    // `none` is kept.
    const found = styled ?? plain;
    if (found) refs.fill = found;
  }
  const lined = reference('lnRef');
  if (lined.idx > 0) {
    // No base is passed, so an unknown entry gives undefined and the plain line can take over.
    const styled = line(styles?.lines[lined.idx - 1], lined.tinted);
    const { c, ref } = lined.shown ?? {};
    const plain = c && { c, ...(ref && { ref }), w: LINE_WIDTHS[lined.idx - 1] ?? 0.75, dash: 'solid' };
    const found = styled ?? plain;
    if (found) refs.line = found;
  }
  const effects = reference('effectRef');
  // Shadows have no plain substitute: without the theme's entry none is set.
  const cast = effects.idx > 0 ? shadow(kid(styles?.effects[effects.idx - 1], 'effectLst'), effects.tinted) : null;
  if (cast) refs.shadow = cast;

  const font = reference('fontRef');
  // Here `idx` is a word rather than a number, so it is read as text.
  const idx = at(font.ref, 'idx');
  if (idx === 'major' || idx === 'minor') refs.font = idx;
  if (font.shown) refs.fontColor = font.shown.c;
  if (font.shown?.ref) refs.fontRef = font.shown.ref;
  return refs;
}
