/*
 * Writes the wordprocessing frame around a drawing's object: its place, wrapping, size and
 * description. There are two paths. placedDrawing compares two states of an item and patches the
 * existing text, while newDrawing builds a whole w:drawing around content that is already markup.
 * Both take their axis and wrap elements from axisXml and wrapXml, and both pass finished elements
 * through declaredWp so that the wp prefix is bound.
 */
import { kid } from '../../suite/drawing/read/elements.ts';
import { declared, tag } from '../../suite/drawing/write/markup.ts';
import { attributeEdits } from '../../suite/package/merge.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import { esc, type XmlElement } from '../../suite/package/xml-tree.ts';
import type { DrawingItem, FloatPlace } from '../model/blocks.ts';

/**
 * The test is against undefined, so an offset of 0 is kept; an axis without an offset gets no key
 * at all.
 */
export const positionOf = ({ x, y }: FloatPlace) => ({
  ...(x.at !== undefined && { x: x.at }),
  ...(y.at !== undefined && { y: y.at }),
});

/**
 * There are 12,700 EMU to a point and the format wants whole numbers: 72 points give 914400.
 */
const emu = (points: number): number => Math.round(points * 12_700);

/**
 * Tight and through come out as wrapSquare, so no contour is written for them.
 */
const WRAPS = {
  square: 'wrapSquare',
  tight: 'wrapSquare',
  through: 'wrapSquare',
  topBottom: 'wrapTopAndBottom',
  none: 'wrapNone',
};
const KINDS: Record<string, string> = {
  pic: 'http://schemas.openxmlformats.org/drawingml/2006/picture',
  wsp: 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape',
  wgp: 'http://schemas.microsoft.com/office/word/2010/wordprocessingGroup',
  chart: 'http://schemas.openxmlformats.org/drawingml/2006/chart',
};

/**
 * An alignment wins over an offset, as the element holds only one of them. With neither, the
 * offset is 0.
 */
function axisXml(name: string, { from, at, align }: FloatPlace['x']): string {
  const place = align ? `<wp:align>${esc(align)}</wp:align>` : `<wp:posOffset>${emu(at ?? 0)}</wp:posOffset>`;
  return tag(`wp:${name}`, { relativeFrom: from }, place);
}

/** A drawing of a file whose place, wrapping or description has changed. */
export function placedDrawing(xml: string, before: DrawingItem, { object, float }: DrawingItem): string {
  const root = parse(xml);
  const [holder] = root.children;
  if (!holder) return xml;
  const edits: XmlEdit[] = [];
  const replace = (element: XmlElement | null | undefined, value: string) => {
    // The replaced element declares wp itself, because the source may bind that namespace to
    // another prefix. An element that is absent yields no edit.
    if (element) edits.push({ ...placed(element), value: declaredWp(value) });
  };
  const names = kid(holder, 'docPr');
  const { id, alt } = before.object;
  // Only changed keys enter the object. A description that was removed goes in as null, which
  // keeps it apart from one that did not change.
  const named = {
    ...(object.id !== id && { id: object.id }),
    ...(object.alt !== alt && { descr: object.alt ?? null }),
  };
  if (names) edits.push(...attributeEdits(names, named));
  if (float && before.float) {
    const old = before.float;
    const isFixed = (now: FloatPlace['x'], was: FloatPlace['x']) => now.from === was.from && now.align === was.align;
    if (!isFixed(float.x, old.x)) replace(kid(holder, 'positionH'), axisXml('positionH', float.x));
    if (!isFixed(float.y, old.y)) replace(kid(holder, 'positionV'), axisXml('positionV', float.y));
    if (float.behind !== old.behind) edits.push(...attributeEdits(holder, { behindDoc: float.behind ? 1 : 0 }));
    if (float.wrap !== old.wrap || float.side !== old.side) {
      // The wrapping is part of the element's name, so the old one is found by its prefix and
      // replaced whole.
      replace(
        holder.children.find(({ localName }) => localName.startsWith('wrap')),
        wrapXml(float),
      );
    }
  }
  return patch(placed(root).text, edits);
}

/**
 * Only wrapSquare carries a side: 'both' becomes 'bothSides', other values pass unchanged.
 */
const wrapXml = ({ wrap, side = 'both' }: FloatPlace): string =>
  tag(`wp:${WRAPS[wrap]}`, WRAPS[wrap] === 'wrapSquare' ? { wrapText: side.replace('both', 'bothSides') } : {});

/** A drawing that no file has held yet, around its object. */
export function newDrawing({ object, float }: DrawingItem, content: string): string {
  const { id, name, alt, w, h } = object;
  // Takes the root's local name without its prefix, so content starting with <c:chart gives
  // 'chart'. Unknown names fall back to the picture URI below.
  const kind = /^<(?:\w+:)?(\w+)/.exec(content)?.[1] ?? 'pic';
  const inner = [tag('wp:extent', { cx: emu(w), cy: emu(h) }), tag('wp:effectExtent', { l: 0, t: 0, r: 0, b: 0 })];
  const named = [
    tag('wp:docPr', { id, name: name || `Object ${id}`, descr: alt }),
    tag('wp:cNvGraphicFramePr'),
    declared(tag('a:graphic', {}, tag('a:graphicData', { uri: KINDS[kind] ?? KINDS.pic }, content))),
  ];
  if (!float) {
    const distances = { distT: 0, distB: 0, distL: 0, distR: 0 };
    return declared(tag('w:drawing', {}, declaredWp(tag('wp:inline', distances, ...inner, ...named))));
  }
  const { gap, behind } = float;
  const attributes = {
    distT: emu(gap.top),
    distB: emu(gap.bottom),
    distL: emu(gap.left),
    distR: emu(gap.right),
    simplePos: 0,
    relativeHeight: 251_658_240 + Number(id),
    behindDoc: behind ? 1 : 0,
    locked: 0,
    layoutInCell: 1,
    allowOverlap: 1,
  };
  // The schema fixes the order of these children. The wrap element must stand between the extents
  // and docPr, which is why inner and named are separate lists.
  const anchor = tag(
    'wp:anchor',
    attributes,
    '<wp:simplePos x="0" y="0"/>',
    axisXml('positionH', float.x),
    axisXml('positionV', float.y),
    ...inner,
    wrapXml(float),
    ...named,
  );
  return declared(tag('w:drawing', {}, declaredWp(anchor)));
}

const WP = 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing';
/**
 * Matches only at the very start, so the text must begin with its element. Stopping at a slash
 * keeps <wp:wrapNone/> well formed.
 */
const declaredWp = (xml: string): string => xml.replace(/^<[^\s/>]+/, `$& xmlns:wp="${WP}"`);
