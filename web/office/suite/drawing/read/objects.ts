/*
 * Turns the elements of a shape tree, a cell's anchor or a text into the objects of the drawing
 * model. Each call of `readObjects` or `readObject` makes one `Reading`, which carries the context
 * and the numbers already given. `readOne` picks a reader by the element's local name, and that
 * reader joins names, place, geometry and look into one record, with later parts overriding
 * earlier ones. Groups and diagrams come back through the same path for their members. The result
 * is then tied to its place in the source by `readFrom`.
 */
import type { XmlElement } from '../../package/xml-tree.ts';
import { readFrom } from '../../source/origins.ts';
import type { TextRect } from '../geometry/types.ts';
import type {
  Connector,
  DrawingContext,
  DrawingObject,
  Group,
  KeptObject,
  Line,
  Picture,
  PictureEffect,
  Placeholder,
  Placement,
  Shape,
  Tie,
} from '../model.ts';
import { colorOf } from './colors.ts';
import { at, bool, desc, kid, num, path, present, rid, SHARE } from './elements.ts';
import { fillIn, line, shadow, sides, styleRefs } from './fills.ts';
import { geometry, type Transform, xfrm } from './geometry.ts';
import { standing } from './parse.ts';
import { table } from './table.ts';
import { bodyProps, link, textBody } from './text.ts';

const NO_LINE: Line = { t: 'none', w: 0.75 };

/** Where an object lies when its own file does not say. */
export type Frame = Pick<Placement, 'x' | 'y' | 'w' | 'h'>;

/**
 * Shared by several readers, so it is copied into a result and not handed out itself.
 */
const NOWHERE: Frame = { x: 0, y: 0, w: 0, h: 0 };

/** Names and numbers of one drawing's objects. */
class Reading {
  readonly context: DrawingContext;
  private readonly taken: Set<string>;
  private highest = 0;

  /**
   * The whole tree is searched for its highest number before an object is read. A number made up
   * later therefore lies above those in the file and can't take one that a following object still
   * needs.
   */
  constructor(root: XmlElement, context: DrawingContext) {
    this.context = context;
    this.taken = new Set();
    for (const element of root.getElementsByTagNameNS('*', 'cNvPr')) {
      this.highest = Math.max(this.highest, num(element, 'id', 0));
    }
  }

  /** A file may give one number to several objects; only the first keeps it. */
  id(cNvPr: XmlElement | null): string {
    const own = String(Math.trunc(num(cNvPr, 'id', 0)));
    // A missing number reads as 0 and is replaced like a repeated one. With 2, 2 and 9 in the
    // file, the first object keeps 2 and the second becomes 10.
    const id = own === '0' || this.taken.has(own) ? String(++this.highest) : own;
    this.taken.add(id);
    return id;
  }
}

/** The element that holds an object's names: "nvSpPr", "nvPicPr" and the like, or the object itself in a word processor. */
export const naming = (element: XmlElement): XmlElement =>
  element.children.find(({ localName }) => localName.startsWith('nv')) ?? element;

/**
 * Takes the object's number as a side effect, so it must run once for each object. An empty
 * description and a false `hidden` become undefined, which keeps defaults out of the record.
 */
function common(element: XmlElement, reading: Reading) {
  const cNvPr = kid(naming(element), 'cNvPr');
  return {
    id: reading.id(cNvPr),
    name: at(cNvPr, 'name') ?? '',
    ...present({
      alt: at(cNvPr, 'descr') || undefined,
      hidden: bool(at(cNvPr, 'hidden'), false) || undefined,
      link: link(kid(cNvPr, 'hlinkClick'), reading.context),
      hover: link(kid(cNvPr, 'hlinkHover'), reading.context),
    }),
  };
}

function placement(transform: Transform | null, frame: Frame = NOWHERE): Placement {
  if (!transform) return { ...frame };
  const { x, y, w, h, rot, flipH, flipV } = transform;
  // A zero rotation and false flips are left out, so an object that isn't turned has just its four
  // measures.
  return { x, y, w, h, ...(rot && { rot }), ...(flipH && { flipH }), ...(flipV && { flipV }) };
}

function placeholder(element: XmlElement): Placeholder | undefined {
  const ph = path(naming(element), 'nvPr', 'ph');
  return ph ? { type: at(ph, 'type') ?? 'obj', ...present({ idx: num(ph, 'idx') }) } : undefined;
}

/** Where an object stands, which a placeholder may leave to its model in the layout. */
function place(
  element: XmlElement,
  { context }: Reading,
  frame?: Frame,
): Placement & Pick<DrawingObject, 'placeholder' | 'placed'> {
  // The transform lies in `spPr` for shapes and pictures, but directly under the element for
  // frames.
  const own = xfrm(kid(kid(element, 'spPr'), 'xfrm') ?? kid(element, 'xfrm'));
  const held = placeholder(element);
  if (!held) return placement(own, frame);
  if (own) return { ...placement(own), placeholder: held };
  // The placeholder has no transform of its own, so the layout's model gives the place, or zeros
  // if there is no model. The passed `frame` is not used here, and `placed` records that the
  // numbers are borrowed.
  const { x, y, w, h, rot, flipH, flipV } = context.model?.(held) ?? (NOWHERE as Placement);
  return { x, y, w, h, ...present({ rot, flipH, flipV }), placeholder: held, placed: 'by-layout' };
}

/** What the shape's own properties say of its look; a style's line is the ground for its own. */
function look(element: XmlElement, { context }: Reading) {
  const spPr = kid(element, 'spPr');
  const style = styleRefs(kid(element, 'style'), context);
  const effects = kid(spPr, 'effectLst');
  return present({
    fill: fillIn(spPr, context),
    // A line that nothing gives a colour is none.
    line: kid(spPr, 'ln') ? line(kid(spPr, 'ln'), context, style.line ?? NO_LINE) : undefined,
    shadow: effects ? shadow(effects, context) : undefined,
    style: Object.keys(style).length > 0 ? style : undefined,
  });
}

/** Diagrams place a shape's text for themselves, in the drawing's space. */
function textPlace(element: XmlElement | null, { x, y }: Frame): TextRect | undefined {
  const own = xfrm(element);
  // The text's position becomes relative to the shape: with the shape at x 100 and the text at x
  // 110 and 50 wide, left is 10 and right is 60.
  return own ? [own.x - x, own.y - y, own.x - x + own.w, own.y - y + own.h] : undefined;
}

function shape(element: XmlElement, reading: Reading, frame?: Frame): Shape {
  const { context } = reading;
  const spPr = kid(element, 'spPr');
  const body = kid(element, 'txBody');
  const boxed = kid(element, 'txbx');
  const props = bodyProps(kid(element, 'bodyPr'));
  // Has to be asked separately, since `geometry` answers `rect` both for a real rectangle and for
  // a shape that states no outline.
  const hasGeometry = kid(spPr, 'prstGeom') ?? kid(spPr, 'custGeom');
  const placed = place(element, reading, frame);
  // Only a placeholder without its own outline borrows the model's. `inherited` is spread after
  // `geometry(spPr)` below, because the fallback `rect` would otherwise replace the borrowed
  // outline.
  const model = placed.placeholder && !hasGeometry ? context.model?.(placed.placeholder) : undefined;
  const inherited = model && present({ geom: model.geom, adj: model.adj, path: model.path });
  return {
    kind: 'shape',
    ...common(element, reading),
    ...placed,
    ...geometry(spPr),
    ...inherited,
    ...look(element, reading),
    ...present({
      text: body ? textBody(body, context) : boxed ? { ...props, paragraphs: [] } : undefined,
      txRect: textPlace(kid(element, 'txXfrm'), placed),
      textBox: bool(at(kid(naming(element), 'cNvSpPr'), 'txBox'), false) || undefined,
      content: boxed ? context.content?.(boxed) : undefined,
    }),
  };
}

function pictureEffect(blip: XmlElement | null, context: DrawingContext): PictureEffect | undefined {
  const lum = kid(blip, 'lum');
  const threshold = num(kid(blip, 'biLevel'), 'thresh');
  // Brightness and contrast of 0 change nothing and are dropped further down, whereas a threshold
  // of 0 is a real setting and is kept.
  const [bright, contrast] = [num(lum, 'bright', 0) / SHARE, num(lum, 'contrast', 0) / SHARE];
  const effect = present({
    gray: kid(blip, 'grayscl') ? true : undefined,
    threshold: threshold === undefined ? undefined : threshold / SHARE,
    bright: bright || undefined,
    contrast: contrast || undefined,
    clear: colorOf(kid(kid(blip, 'clrChange'), 'clrFrom'), context)?.c,
  });
  return Object.keys(effect).length > 0 ? effect : undefined;
}

/** A film or a sound, by the newer way of embedding it where a file has both. */
function plays(element: XmlElement, { context }: Reading): Picture['plays'] {
  const nvPr = kid(naming(element), 'nvPr');
  const file = kid(nvPr, 'videoFile') ?? kid(nvPr, 'audioFile') ?? kid(nvPr, 'wavAudioFile');
  if (!file) return undefined;
  // The embedded `media` extension is asked first, then the link and the embedding of the file
  // element itself. If the context can't resolve the id that was found, the picture counts as one
  // that plays nothing.
  const id = rid(desc(kid(nvPr, 'extLst'), 'media'), 'embed') ?? rid(file, 'link') ?? rid(file, 'embed');
  const media = id && context.media?.(id);
  return media ? { media, type: file.localName === 'videoFile' ? 'video' : 'audio' } : undefined;
}

function picture(element: XmlElement, reading: Reading, frame?: Frame): Picture {
  const { context } = reading;
  const blipFill = kid(element, 'blipFill');
  const blip = kid(blipFill, 'blip');
  const opacity = num(kid(blip, 'alphaModFix'), 'amt');
  // An embedded image goes before a linked one. An id that is missing or that the context can't
  // resolve gives an empty `media`, so the picture keeps its place and its other properties.
  const id = rid(blip, 'embed') ?? rid(blip, 'link');
  return {
    kind: 'picture',
    ...common(element, reading),
    ...place(element, reading, frame),
    ...geometry(kid(element, 'spPr')),
    ...look(element, reading),
    media: (id && context.media?.(id)) || '',
    ...present({
      crop: sides(kid(blipFill, 'srcRect')),
      a: opacity === undefined ? undefined : opacity / SHARE,
      effect: pictureEffect(blip, context),
      plays: plays(element, reading),
    }),
  };
}

function tie(element: XmlElement | null): Tie | undefined {
  // The number is written as a string, in the same form as `Reading.id` gives, so that an end can
  // be matched with the object that kept that number.
  return element ? { id: String(num(element, 'id', 0)), site: num(element, 'idx', 0) } : undefined;
}

function connector(element: XmlElement, reading: Reading, frame?: Frame): Connector {
  const ends = kid(naming(element), 'cNvCxnSpPr') ?? kid(naming(element), 'cNvCnPr');
  // A connector is only a line, so a fill found by `look` is taken out, and of the geometry just
  // the preset and its adjustments are passed on.
  const { fill: _, ...shown } = look(element, reading);
  const { geom, adj } = geometry(kid(element, 'spPr'));
  return {
    kind: 'connector',
    ...common(element, reading),
    ...placement(xfrm(path(element, 'spPr', 'xfrm')), frame),
    geom,
    ...(adj && { adj }),
    ...shown,
    ...present({ from: tie(kid(ends, 'stCxn')), to: tie(kid(ends, 'endCxn')) }),
  };
}

function group(element: XmlElement, reading: Reading, frame?: Frame): Group {
  const props = kid(element, 'grpSpPr');
  const transform = xfrm(kid(props, 'xfrm'));
  const placed = placement(transform, frame);
  // Without a member space of its own, a group uses its outer frame, so its members count in the
  // same space as the group. A width or height of 0 is replaced likewise, which keeps a later
  // scaling from dividing by zero.
  const { chx = placed.x, chy = placed.y, chw = 0, chh = 0 } = transform ?? {};
  const groupFill = fillIn(props, reading.context);
  // Members that ask for the group's fill find it in the context, so it has to be there before
  // they are read. A group without a fill passes on the context it got, and with it the fill of an
  // outer group.
  const inside = groupFill ? withContext(reading, { ...reading.context, groupFill }) : reading;
  // The properties are worked out in order, so the group takes its number before its members do
  // and keeps it if a member repeats it.
  return {
    kind: 'group',
    ...common(element, reading),
    ...placed,
    inner: { x: chx, y: chy, w: chw || placed.w, h: chh || placed.h },
    items: items(element, inside),
    ...(groupFill && { fill: groupFill }),
  };
}

function withContext(reading: Reading, context: DrawingContext): Reading {
  return Object.assign(Object.create(reading) as Reading, { context });
}

/** The drawing that a file holds for a diagram, stretched to its frame. */
function diagramItems(data: XmlElement, { context }: Reading): DrawingObject[] | undefined {
  const id = rid(data, 'dm');
  const drawing = id ? context.diagram?.(id) : null;
  // The drawing is read with its own context and a fresh `Reading`, so its numbers are counted
  // apart from those of the surrounding file.
  return drawing ? readObjects(kid(drawing.root, 'spTree') ?? drawing.root, drawing.context) : undefined;
}

/** An embedded object shows by a picture, which some files keep among the alternatives for older programs. */
function objectPicture(data: XmlElement, { context }: Reading): string | undefined {
  const object = data.localName === 'oleObj' ? data : desc(data, 'oleObj');
  // Once alternatives are resolved, the branch not chosen is gone from the tree but still hangs
  // under the element that `standing` returns. The search therefore goes there when the data
  // itself holds no picture.
  const pic = desc(data, 'pic') ?? desc(object && standing(object), 'pic');
  const id = rid(path(pic, 'blipFill', 'blip'), 'embed');
  return (id && context.media?.(id)) || undefined;
}

/** What a frame, or a picture's place in a text, holds. */
function graphic(element: XmlElement, reading: Reading, base: Omit<KeptObject, 'kind' | 'what'>): DrawingObject {
  const { context } = reading;
  // Only the first child of `graphicData` decides the kind. An empty or missing one ends in the
  // default case, so the frame survives as a kept object with its name and place.
  const [data] = path(element, 'graphicData')?.children ?? [];
  const id = rid(data);
  switch (data?.localName) {
    case 'tbl':
      return { ...base, kind: 'table', table: table(data, context) };
    case 'chart':
      return { ...base, kind: 'chart', part: (id && context.target?.(id)?.part) || '' };
    case 'relIds':
      return { ...base, kind: 'kept', what: 'diagram', ...present({ items: diagramItems(data, reading) }) };
    case 'oleObj':
      return { ...base, kind: 'kept', what: 'object', ...present({ media: objectPicture(data, reading) }) };
    default:
      return { ...base, kind: 'kept', what: 'other' };
  }
}

function graphicFrame(element: XmlElement, reading: Reading, frame?: Frame): DrawingObject {
  const base = { ...common(element, reading), ...place(element, reading, frame) };
  return graphic(kid(element, 'graphic') ?? element, reading, base);
}

/** By the names of their elements, in all three vocabularies. */
const READERS: Record<string, (element: XmlElement, reading: Reading, frame?: Frame) => DrawingObject> = {
  sp: shape,
  pic: picture,
  cxnSp: connector,
  grpSp: group,
  graphicFrame,
  // A `wsp` element serves for shapes and connectors alike; the presence of `cNvCnPr` tells them
  // apart.
  wsp: (element, reading, frame) =>
    kid(element, 'cNvCnPr') ? connector(element, reading, frame) : shape(element, reading, frame),
  wgp: group,
  wpc: group,
  contentPart: (element, reading, frame) => ({
    kind: 'kept',
    what: 'ink',
    ...common(element, reading),
    ...placement(xfrm(kid(element, 'xfrm')), frame),
  }),
};

function readOne(element: XmlElement, reading: Reading, frame?: Frame): DrawingObject | null {
  const record = READERS[element.localName]?.(element, reading, frame);
  // The origin is the element that `standing` gives, so an object chosen among alternatives refers
  // to the whole set and not just to its own branch.
  return record ? readFrom(record, standing(element), reading.context.from) : null;
}

/** The children that `readObjects` makes objects of. */
export const objectElements = (element: XmlElement): XmlElement[] =>
  element.children.filter(({ localName }) => Object.hasOwn(READERS, localName));

/**
 * Elements are read in document order, which is the painting order. `flatMap` drops a null without
 * leaving a gap.
 */
const items = (element: XmlElement, reading: Reading): DrawingObject[] =>
  objectElements(element).flatMap((child) => readOne(child, reading) ?? []);

/** All objects of a shape tree, a group or another element that lists them, in the order in which they are painted. */
export function readObjects(tree: XmlElement, context: DrawingContext = {}): DrawingObject[] {
  return items(tree, new Reading(tree, context));
}

/** One object, as it stands in a cell's anchor or in a text. Null for an element that is none. */
export function readObject(element: XmlElement, context: DrawingContext = {}, frame?: Frame): DrawingObject | null {
  const reading = new Reading(element, context);
  if (element.localName !== 'graphic') return readOne(element, reading, frame);
  const [data] = path(element, 'graphicData')?.children ?? [];
  // A picture, shape or group inside `graphicData` is read as that object, with `frame` as its
  // place where it has no transform of its own. Other contents go to `graphic` below, with a new
  // number and an empty name, since this wrapper has no names to read.
  if (data && READERS[data.localName]) return readOne(data, reading, frame);
  const base = { id: reading.id(null), name: '', ...(frame ?? NOWHERE) };
  return readFrom(graphic(element, reading, base), element, context.from);
}
