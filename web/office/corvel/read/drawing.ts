/*
 * Reads the drawing part of a sheet into objects, each with the anchor that says where it lies.
 * Every child of the part's root is taken by itself: its anchor is worked out first, and its
 * content is read only if the anchor is of a known kind. Offsets and sizes are converted from EMU
 * to points on the way.
 */
import { emu2pt } from '../../suite/core/units.ts';
import { partContext } from '../../suite/drawing/read/context.ts';
import { readObject } from '../../suite/drawing/read/objects.ts';
import { parse, standing } from '../../suite/drawing/read/parse.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { readFrom } from '../../suite/source/origins.ts';
import type { Anchor, AnchoredObject, AnchorPoint } from '../model/drawings.ts';
import type { Workbook } from '../model/workbook.ts';
import { childOf, numberOf } from './fonts.ts';

/** The objects that lie over a sheet's cells, or fill a chart sheet. */
export function readDrawing(wb: Workbook, part: string | undefined): AnchoredObject[] {
  // No part, or one without text, gives an empty list instead of an error.
  const text = part === undefined ? null : (wb.pkg?.text(part) ?? null);
  if (!wb.pkg || part === undefined || text === null) return [];
  const context = partContext(wb.pkg, part, wb.theme ?? undefined);
  return parse(text).children.flatMap((element) => {
    const anchor = anchorOf(element);
    const held = element.children.find(({ localName }) => !NO_OBJECTS.has(localName));
    const object = anchor && held ? readObject(held, context) : null;
    return anchor && object ? [readFrom({ anchor, object }, standing(element), context.from)] : [];
  });
}

/**
 * Children that describe the anchor itself. The first child with another name is taken as the
 * object, so an anchor yields one at most.
 */
const NO_OBJECTS = new Set(['from', 'to', 'pos', 'ext', 'clientData']);

function pointOf(element: XmlElement | undefined): AnchorPoint {
  // A missing or unreadable number counts as 0, so a point without offsets lies at the corner of
  // its cell.
  const number = (name: string) => Number(childOf(element, name)?.textContent ?? 0) || 0;
  // A point has 12,700 EMU, so an offset of 127,000 becomes 10 points.
  return { r: number('row'), c: number('col'), x: emu2pt(number('colOff')), y: emu2pt(number('rowOff')) };
}

function anchorOf(element: XmlElement): Anchor | null {
  const extent = childOf(element, 'ext');
  const size = { w: emu2pt(numberOf(extent, 'cx')), h: emu2pt(numberOf(extent, 'cy')) };
  const from = pointOf(childOf(element, 'from'));
  switch (element.localName) {
    case 'twoCellAnchor': {
      // "oneCell" keeps the object's size and "absolute" its place as well-defined choices; any
      // other value, or none, leaves "keep" out.
      const keep = { absolute: 'place', oneCell: 'size' }[element.getAttribute('editAs') ?? ''];
      const to = pointOf(childOf(element, 'to'));
      return { type: 'cells', from, to, ...(keep && { keep: keep as 'size' | 'place' }) };
    }
    case 'oneCellAnchor':
      return { type: 'cell', from, ...size };
    case 'absoluteAnchor': {
      const place = childOf(element, 'pos');
      return { type: 'sheet', x: emu2pt(numberOf(place, 'x')), y: emu2pt(numberOf(place, 'y')), ...size };
    }
    // Elements of other kinds get no anchor, and readDrawing leaves them out.
    default:
      return null;
  }
}
