/*
 * Reads and changes the place of a drawing object directly in its XML text. getBox and setBox both
 * parse the text and let drawingParts find the transforms, anchors and VML shapes that belong to
 * the object itself. getBox merges the first of each sort into one Box. setBox checks the numbers,
 * lets a writer for each sort record its changes in one BoxEdits, and patches them into the source
 * text, so that untouched markup keeps its exact spelling.
 */
import { attributeEdits } from './merge.ts';
import { foldNamespace, KNOWN_NS, NS } from './namespaces.ts';
import { parse, patch, placed, type XmlEdit } from './source-text.ts';
import { esc, type XmlElement } from './xml-tree.ts';

/** Position and size of a drawing object, in whichever way its document anchors it. */

export type BoxKind = 'inline' | 'anchor' | 'twoCellAnchor' | 'oneCellAnchor' | 'absoluteAnchor' | 'vml' | 'drawing';

/** A corner in a spreadsheet: a cell, and the distance from it in points or, in VML, as a fraction of the cell. */
export interface CellCorner {
  c?: number;
  r?: number;
  cOff?: number;
  rOff?: number;
  /**
   * Fractions are read and written only for VML, and the offsets above only for spreadsheet
   * anchors.
   */
  cFraction?: number;
  rFraction?: number;
}

/** Lengths are points, and `rot` is degrees. */
export interface Box {
  /**
   * Tells which anchor was found, and with it which fields can be expected; those that the markup
   * doesn't give may be missing.
   */
  kind: BoxKind;
  x?: number;
  y?: number;
  w?: number;
  h?: number;
  rot?: number;
  flipH?: boolean;
  flipV?: boolean;
  from?: CellCorner;
  to?: CellCorner;
}

/**
 * A result of getBox can be passed back as it is, since `kind` is not looked at in writing.
 * `effectExtent` reaches only word-processing anchors.
 */
export interface BoxChange extends Omit<Box, 'kind'> {
  kind?: BoxKind;
  effectExtent?: { l?: number; t?: number; r?: number; b?: number };
}

const EMU_PER_POINT = 12_700;
/**
 * Angles are stored in these units: 90 degrees are 5400000.
 */
const PER_DEGREE = 60_000;
/**
 * VML cell anchors count offsets in 1024ths of a column and 256ths of a row.
 */
const COLUMN_PARTS = 1024;
const ROW_PARTS = 256;

/**
 * A missing attribute is null and gives 0, but undefined gives NaN, so callers must leave out a
 * text that isn't there.
 */
const toPoints = (value: string | null | undefined): number => Number(value) / EMU_PER_POINT;
const toEmu = (points: number): number => Math.round(points * EMU_PER_POINT);
const isTrue = (value: string | null): boolean => value === '1' || value === 'true';
const childOf = (element: XmlElement | undefined, localName: string): XmlElement | undefined =>
  element?.children.find((child) => child.localName === localName);

/* ---------------------------------------------------------- finding the parts */

const SHAPES = new Set(
  'sp cxnSp pic graphicFrame grpSp contentPart model3d wsp wgp spTree shape rect oval group'.split(' '),
);
const SHEET_ANCHORS = new Set(['twoCellAnchor', 'oneCellAnchor', 'absoluteAnchor']);

interface DrawingParts {
  /** The transforms of the object itself, without those of a group's members. */
  frames: XmlElement[];
  word: XmlElement[];
  sheet: XmlElement[];
  vml: XmlElement[];
}

/** The text of a shape is not looked into: drawings in it have places of their own. */
const partsOf = ({ localName, children }: XmlElement): readonly XmlElement[] =>
  localName === 'txbxContent' ? [] : children;

/**
 * Parents come before their children, so the first match in a filtered list is the first in
 * document order.
 */
const allOf = (element: XmlElement): XmlElement[] => [element, ...partsOf(element).flatMap(allOf)];

/**
 * The flag lets the walk enter the outermost shape but stop at a shape inside it. For a group it
 * takes the transform in the group's properties and returns nothing for the members.
 */
function ownFrames(element: XmlElement, withinShape = false): XmlElement[] {
  const isShape = SHAPES.has(element.localName);
  if (isShape && withinShape) return [];
  const below = partsOf(element).flatMap((child) => ownFrames(child, withinShape || isShape));
  return element.localName === 'xfrm' ? [element, ...below] : below;
}

/** The outermost ones: a style within a shape is that of its text, and one within a group counts in the group's units. */
function styledVml(element: XmlElement): XmlElement[] {
  const isVml = element.namespaceURI === KNOWN_NS.v;
  // Returning here keeps the walk out of the styled element, so a text box within it is not found.
  if (isVml && element.hasAttribute('style')) return [element];
  return isVml && element.localName === 'group' ? [] : partsOf(element).flatMap(styledVml);
}

function drawingParts(root: XmlElement): DrawingParts {
  const all = allOf(root);
  // Part of the URI is enough, because one vocabulary can have more than one namespace URI.
  const within = (element: XmlElement, vocabulary: string) => element.namespaceURI?.includes(vocabulary) ?? false;
  return {
    frames: ownFrames(root),
    word: all.filter(
      (element) => /^(inline|anchor)$/.test(element.localName) && within(element, 'wordprocessingDrawing'),
    ),
    sheet: all.filter((element) => SHEET_ANCHORS.has(element.localName) && within(element, 'spreadsheetDrawing')),
    vml: styledVml(root),
  };
}

/* -------------------------------------------------------------------- reading */

function frameBox(frame: XmlElement | undefined): Partial<Box> {
  const [off, ext] = [childOf(frame, 'off'), childOf(frame, 'ext')];
  // Without both offset and extent nothing is told, not even the rotation.
  if (!frame || !off || !ext) return {};
  return {
    x: toPoints(off.getAttribute('x')),
    y: toPoints(off.getAttribute('y')),
    w: toPoints(ext.getAttribute('cx')),
    h: toPoints(ext.getAttribute('cy')),
    rot: Number(frame.getAttribute('rot')) / PER_DEGREE,
    flipH: isTrue(frame.getAttribute('flipH')),
    flipV: isTrue(frame.getAttribute('flipV')),
  };
}

function position(point: XmlElement | undefined): Partial<Box> {
  return point ? { x: toPoints(point.getAttribute('x')), y: toPoints(point.getAttribute('y')) } : {};
}

function size(extent: XmlElement | undefined): Partial<Box> {
  return extent ? { w: toPoints(extent.getAttribute('cx')), h: toPoints(extent.getAttribute('cy')) } : {};
}

function wordBox(anchor: XmlElement): Partial<Box> {
  // An aligned axis has no posOffset and stays undefined. Its key is then left out below, so that
  // it doesn't overwrite the x or y of the transform.
  const [x, y] = ['positionH', 'positionV'].map((name) => childOf(childOf(anchor, name), 'posOffset')?.textContent);
  // Later entries win: if the anchor uses its simple position, that replaces the offsets.
  return {
    ...size(childOf(anchor, 'extent')),
    ...(x === undefined ? {} : { x: toPoints(x) }),
    ...(y === undefined ? {} : { y: toPoints(y) }),
    ...(isTrue(anchor.getAttribute('simplePos')) ? position(childOf(anchor, 'simplePos')) : {}),
  };
}

function sheetCorner(corner: XmlElement | undefined): CellCorner | undefined {
  if (!corner) return undefined;
  const text = (name: string) => childOf(corner, name)?.textContent;
  return {
    c: Number(text('col')),
    r: Number(text('row')),
    cOff: toPoints(text('colOff')),
    rOff: toPoints(text('rowOff')),
  };
}

/**
 * One reader serves all three kinds of anchor, as parts that an anchor lacks add no keys.
 */
function sheetBox(anchor: XmlElement): Partial<Box> {
  const [from, to] = [sheetCorner(childOf(anchor, 'from')), sheetCorner(childOf(anchor, 'to'))];
  return {
    ...position(childOf(anchor, 'pos')),
    ...size(childOf(anchor, 'ext')),
    ...(from && { from }),
    ...(to && { to }),
  };
}

const POINTS: Record<string, number> = { in: 72, cm: 72 / 2.54, mm: 72 / 25.4, px: 0.75 };

/**
 * Strips the number to find the unit: "1in" is 1 * 72. Points, a missing unit and units not in the
 * table count as points.
 */
const cssPoints = (value: string): number => Number.parseFloat(value) * (POINTS[value.replace(/^[\d\s.+-]+/, '')] ?? 1);

function styleOf(element: XmlElement): Map<string, string> {
  const declarations = (element.getAttribute('style') ?? '').split(';').flatMap((declaration) => {
    const colon = declaration.indexOf(':');
    // Only the first colon separates, so a value may contain more of them. Of repeated names, the
    // Map keeps the last value.
    return colon < 0 ? [] : [[declaration.slice(0, colon).trim(), declaration.slice(colon + 1).trim()] as const];
  });
  return new Map(declarations);
}

const cellAnchors = (element: XmlElement): XmlElement[] => element.getElementsByTagNameNS(KNOWN_NS.x, 'Anchor');

/** Eight numbers, or null. */
function anchorNumbers(anchor: XmlElement): number[] | null {
  // Number turns blank text into 0, so a blank entry is made NaN to be refused.
  const numbers = anchor.textContent.split(',').map((text) => (text.trim() ? Number(text) : NaN));
  return numbers.length === 8 && numbers.every(Number.isFinite) ? numbers : null;
}

function vmlBox(element: XmlElement): Partial<Box> {
  const style = styleOf(element);
  const box: Partial<Box> = {};
  // The names are in order of preference: `left` counts only if `margin-left` is missing or empty.
  const sources = { x: ['margin-left', 'left'], y: ['margin-top', 'top'], w: ['width'], h: ['height'] };
  for (const [field, names] of Object.entries(sources)) {
    const value = names.map((name) => style.get(name)).find(Boolean);
    if (value) box[field as 'x' | 'y' | 'w' | 'h'] = cssPoints(value);
  }
  const [anchor] = cellAnchors(element);
  const numbers = anchor ? anchorNumbers(anchor) : null;
  if (numbers) {
    // Each corner is column, part of the column, row, part of the row: 1, 512, 3, 64 is halfway
    // across column 1 and a quarter down row 3. The second corner starts at the fifth number.
    const corner = ([c = 0, across = 0, r = 0, down = 0]: number[]): CellCorner => ({
      c,
      cFraction: across / COLUMN_PARTS,
      r,
      rFraction: down / ROW_PARTS,
    });
    box.from = corner(numbers);
    box.to = corner(numbers.slice(4));
  }
  return box;
}

export function getBox(xml: string): Box {
  const { frames, word, sheet, vml } = drawingParts(parse(xml));
  // The transform is the base, and what the anchor says about itself is spread over it. Rotation
  // and flips of an anchored drawing thus come from the transform.
  const box = frameBox(frames[0]);
  if (word[0]) return { ...box, kind: word[0].localName as BoxKind, ...wordBox(word[0]) };
  if (sheet[0]) return { ...box, kind: sheet[0].localName as BoxKind, ...sheetBox(sheet[0]) };
  if (vml[0]) return { ...box, kind: 'vml', ...vmlBox(vml[0]) };
  return { ...box, kind: 'drawing' };
}

/* -------------------------------------------------------------------- writing */

/** Collects what changes, so that a value which is there already leaves its text alone. */
class BoxEdits {
  /**
   * Gathered by element, so that several changes to one start tag are handed over together.
   */
  private readonly attributes = new Map<XmlElement, Record<string, unknown>>();
  private readonly edits: XmlEdit[] = [];

  attribute(element: XmlElement | undefined, name: string, value: string | number | undefined): void {
    if (!element || value === undefined) return;
    // A missing attribute counts as 0, so setting a rotation of 0 where there is none adds
    // nothing.
    const old = element.getAttribute(name) ?? '0';
    // Compared as numbers too, so another spelling of the same number is kept. Blank text is
    // excluded because Number would make it 0.
    if (old === String(value) || (old.trim() !== '' && Number(old) === Number(value))) return;
    this.attributes.set(element, { ...this.attributes.get(element), [name]: value });
  }

  text(element: XmlElement | undefined, value: string | number | undefined): void {
    if (!element || value === undefined || element.textContent.trim() === String(value)) return;
    const { text, openEnd, end } = placed(element);
    // An element closed in its own tag has no content to replace, so its "/>" becomes ">", the
    // value and a closing tag.
    if (text[openEnd - 2] === '/') {
      this.edits.push({ start: openEnd - 2, end: openEnd, value: `>${esc(value)}</${element.nodeName}>` });
    } else {
      // The content runs from the end of the start tag to the last "</" before the element's end.
      this.edits.push({ start: openEnd, end: text.lastIndexOf('</', end - 1), value: esc(value) });
    }
  }

  replace(element: XmlElement, value: string): void {
    const { start, end } = placed(element);
    this.edits.push({ start, end, value });
  }

  position(point: XmlElement | undefined, { x, y }: BoxChange): void {
    // Undefined is passed on and means no change.
    this.attribute(point, 'x', x === undefined ? x : toEmu(x));
    this.attribute(point, 'y', y === undefined ? y : toEmu(y));
  }

  size(extent: XmlElement | undefined, { w, h }: BoxChange): void {
    // A negative size is written as 0.
    this.attribute(extent, 'cx', w === undefined ? w : toEmu(Math.max(0, w)));
    this.attribute(extent, 'cy', h === undefined ? h : toEmu(Math.max(0, h)));
  }

  /**
   * The edits are positions in the text as it was parsed, so they have to be applied together and
   * not one after another.
   */
  all(): XmlEdit[] {
    return [
      ...this.edits,
      ...Array.from(this.attributes, ([element, values]) => attributeEdits(element, values)).flat(),
    ];
  }
}

function setFrame(edits: BoxEdits, frame: XmlElement, box: BoxChange, anchored: boolean): void {
  // In an anchored object the anchor holds the place, so the transform's offset is left alone. The
  // size stands in both and is written to both.
  if (!anchored) edits.position(childOf(frame, 'off'), box);
  edits.size(childOf(frame, 'ext'), box);
  // A transform in the presentation namespace itself gets position and size, but no rotation or
  // flips.
  if (foldNamespace(frame.namespaceURI) === NS.p) return;
  const { rot, flipH, flipV } = box;
  // Brings any angle into one turn first: -90 becomes 270, which is written as 16200000.
  edits.attribute(frame, 'rot', rot === undefined ? rot : Math.round((((rot % 360) + 360) % 360) * PER_DEGREE));
  edits.attribute(frame, 'flipH', flipH === undefined ? flipH : Number(flipH));
  edits.attribute(frame, 'flipV', flipV === undefined ? flipV : Number(flipV));
}

function setWordAnchor(edits: BoxEdits, anchor: XmlElement, box: BoxChange): void {
  edits.size(childOf(anchor, 'extent'), box);
  for (const [name, value] of [
    ['positionH', box.x],
    ['positionV', box.y],
  ] as const) {
    if (value === undefined) continue;
    const place = childOf(anchor, name);
    const [offset, align] = [childOf(place, 'posOffset'), childOf(place, 'align')];
    if (offset) {
      edits.text(offset, toEmu(value));
    } else if (align) {
      // An axis has either an alignment or an offset, so the new offset takes the alignment's
      // place, with the same prefix to stay in its namespace.
      const tag = align.prefix ? `${align.prefix}:posOffset` : 'posOffset';
      edits.replace(align, `<${tag}>${toEmu(value)}</${tag}>`);
    }
  }
  // Only an anchor that goes by its simple position has it changed; elsewhere those numbers have
  // no effect.
  if (isTrue(anchor.getAttribute('simplePos'))) edits.position(childOf(anchor, 'simplePos'), box);
  for (const [side, value] of Object.entries(box.effectExtent ?? {})) {
    edits.attribute(childOf(anchor, 'effectExtent'), side, toEmu(value));
  }
}

function setSheetAnchor(edits: BoxEdits, anchor: XmlElement, box: BoxChange): void {
  // Corners or fields that were not given are undefined, as are elements that this kind of anchor
  // lacks, and BoxEdits ignores both.
  for (const name of ['from', 'to'] as const) {
    const { c, r, cOff, rOff } = box[name] ?? {};
    const corner = childOf(anchor, name);
    edits.text(childOf(corner, 'col'), c);
    edits.text(childOf(corner, 'row'), r);
    edits.text(childOf(corner, 'colOff'), cOff === undefined ? cOff : toEmu(cOff));
    edits.text(childOf(corner, 'rowOff'), rOff === undefined ? rOff : toEmu(rOff));
  }
  edits.position(childOf(anchor, 'pos'), box);
  edits.size(childOf(anchor, 'ext'), box);
}

/**
 * Returns just the declarations to set. The present style decides which of two names is used and
 * what becomes of the flips.
 */
function vmlDeclarations(style: ReadonlyMap<string, string>, box: BoxChange): Map<string, string> {
  const { x, y, w, h, rot, flipH, flipV } = box;
  const wanted = new Map<string, string>();
  if (x !== undefined) {
    wanted.set(style.has('margin-left') ? 'margin-left' : 'left', `${x}pt`);
    // Takes the place of an alignment, such as centred, that would otherwise decide the position.
    wanted.set('mso-position-horizontal', 'absolute');
  }
  if (y !== undefined) {
    wanted.set(style.has('margin-top') ? 'margin-top' : 'top', `${y}pt`);
    wanted.set('mso-position-vertical', 'absolute');
  }
  if (w !== undefined) wanted.set('width', `${Math.max(0, w)}pt`);
  if (h !== undefined) wanted.set('height', `${Math.max(0, h)}pt`);
  if (rot !== undefined) wanted.set('rotation', String(rot));
  if (flipH !== undefined || flipV !== undefined) {
    const current = style.get('flip') ?? '';
    // Both flips share one declaration, so the one not given is kept from the present value: "x"
    // with flipV true becomes "x y", and with flipH false it becomes "none".
    const flips = [(flipH ?? current.includes('x')) && 'x', (flipV ?? current.includes('y')) && 'y'].filter(Boolean);
    wanted.set('flip', flips.join(' ') || 'none');
  }
  return wanted;
}

function setVml(edits: BoxEdits, element: XmlElement, box: BoxChange): void {
  // Changed as text, one declaration at a time, so that the others keep their order and spacing.
  let style = element.getAttribute('style') ?? '';
  for (const [name, value] of vmlDeclarations(styleOf(element), box)) {
    const declarations = style.split(';');
    const at = declarations.findIndex((declaration) => declaration.split(':', 1)[0]?.trim() === name);
    // A declaration that exists is replaced where it stands; a new one goes to the end, after a
    // semicolon if the style lacks one.
    if (at >= 0) style = declarations.with(at, `${name}:${value}`).join(';');
    else style += `${style === '' || style.trimEnd().endsWith(';') ? '' : ';'}${name}:${value}`;
  }
  edits.attribute(element, 'style', style);

  for (const anchor of cellAnchors(element)) {
    const numbers = anchorNumbers(anchor);
    // Thrown before looking at what is wanted, so a malformed anchor fails any change to the
    // shape.
    if (!numbers) throw new Error('Invalid VML cell anchor');
    if (!box.from && !box.to) continue;
    // Lines up with the eight numbers of the anchor, with undefined where nothing was given; a
    // corner that is missing altogether still fills its four places.
    const given = [box.from, box.to].flatMap(({ c, cFraction, r, rFraction } = {}) => [
      c,
      cFraction === undefined ? cFraction : Math.round(cFraction * COLUMN_PARTS),
      r,
      rFraction === undefined ? rFraction : Math.round(rFraction * ROW_PARTS),
    ]);
    // With only `to.r` = 9 given, 1, 512, 3, 64, 5, 6, 7, 8 becomes 1, 512, 3, 64, 5, 6, 9, 8.
    edits.text(anchor, numbers.map((number, at) => given[at] ?? number).join(', '));
  }
}

/** Writes the given values into the object; one that it has already leaves its text as it is. */
export function setBox(xml: string, change: BoxChange): string {
  // Callers pass null for "leave it".
  const box = Object.fromEntries(Object.entries(change).filter(([, value]) => value != null)) as BoxChange;
  // Checked before any edit is made, since NaN or Infinity would end up as text in the markup.
  for (const field of ['x', 'y', 'w', 'h', 'rot'] as const) {
    if (box[field] !== undefined && !Number.isFinite(box[field])) throw new Error(`Invalid box ${field}`);
  }
  const root = parse(xml);
  const { frames, word, sheet, vml } = drawingParts(root);
  const edits = new BoxEdits();
  const anchored = word.length > 0 || sheet.length > 0;
  // All parts are written, not just the first ones that getBox reads, so that an object described
  // in several ways gets the same values in each.
  for (const frame of frames) setFrame(edits, frame, box, anchored);
  for (const anchor of word) setWordAnchor(edits, anchor, box);
  for (const anchor of sheet) setSheetAnchor(edits, anchor, box);
  for (const element of vml) setVml(edits, element, box);
  return patch(placed(root).text, edits.all());
}
