/*
 * Writes the drawing part of a sheet by patching its old text, or an empty drawing when there is
 * none. For each object, the anchor's source text is reused where it came from this same part,
 * with edits only for what changed; otherwise a new anchor is built. Both ways take the position
 * elements from one function, so they agree on which anchor type has which elements.
 */
import { declared, toEmu } from '../../suite/drawing/write/markup.ts';
import { objectXml } from '../../suite/drawing/write/objects.ts';
import type { WriteContext } from '../../suite/drawing/write/context.ts';
import { KNOWN_NS, NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import { basisPlaceOf, originalOf, originOf } from '../../suite/source/origins.ts';
import { replaceList } from '../../suite/source/replace-list.ts';
import type { Anchor, AnchoredObject, AnchorPoint } from '../model/drawings.ts';
import { tag } from './text.ts';

const NEW_DRAWING = `${XML_DECLARATION}<xdr:wsDr xmlns:xdr="${KNOWN_NS.xdr}" xmlns:a="${NS.a}"></xdr:wsDr>`;

/** A drawing part with the objects that lie over a sheet now. `old` is its text and what was read from it. */
export function drawingXml(
  objects: readonly AnchoredObject[],
  context: WriteContext,
  old: { text: string; objects: readonly AnchoredObject[] } | null,
): string {
  const text = old?.text ?? NEW_DRAWING;
  const place = {
    text,
    items: (old?.objects ?? []).flatMap((record) => originOf(record) ?? []),
    start: placed(parse(text)).openEnd,
  };
  return patch(
    text,
    replaceList(place, objects, (record) => anchoredXml(record, context, text)),
  );
}

function anchoredXml(record: AnchoredObject, context: WriteContext, part: string): string {
  const place = basisPlaceOf(record);
  const before = originalOf(record);
  const inside = before && basisPlaceOf(before.object);
  // The old text serves only if anchor and object both come from this part. The anchor type must
  // be the same too, because it decides the name of the outer element, which the edits below leave
  // alone.
  const isHere = place?.text === part && inside?.text === part && before?.anchor.type === record.anchor.type;
  if (!isHere) {
    const [name, ends] = newAnchor(record.anchor);
    return declared(
      `<xdr:${name}>${ends}${objectXml(record.object, context)}<xdr:clientData/></xdr:${name.replace(/ .*/, '')}>`,
    );
  }
  const old = part.slice(place.start, place.end);
  const edits: XmlEdit[] = [];
  // Compared by identity: a change has to put a new object or anchor in the record, as one made in
  // place would go unwritten. With neither replaced, the old text comes back as it was.
  if (before.object !== record.object) {
    // Places count from the start of the part, edits from the start of the slice: an anchor at
    // 1000 with its object at 1200 to 1500 gives 200 to 500.
    const [start, end] = [inside.start - place.start, inside.end - place.start];
    edits.push({ start, end, value: objectXml(record.object, context) });
  }
  if (before.anchor !== record.anchor) {
    // Where the object has alternatives, each of them has the places.
    for (const { 0: element, 1: prefix = '', 2: name = '', index: start } of old.matchAll(ENDS)) {
      const value = endXml(record.anchor, name, prefix);
      if (value !== null) edits.push({ start, end: start + element.length, value });
    }
  }
  return patch(old, edits);
}

/**
 * Only whole-number x, y, cx and cy may stand as attributes, so an ext with a uri, as in extension
 * lists, doesn't match. The closing tag must repeat the prefix and name.
 */
const ENDS = /<((?:\w+:)?)(from|to|pos|ext)(?:\s+(?:x|y|cx|cy)="-?\d+"){0,2}\s*(?:\/>|>[^]*?<\/\1\2>)/g;

const pointXml = ({ r, c, x, y }: AnchorPoint, prefix: string): string =>
  tag(`${prefix}col`, {}, String(c)) +
  tag(`${prefix}colOff`, {}, String(toEmu(x))) +
  tag(`${prefix}row`, {}, String(r)) +
  tag(`${prefix}rowOff`, {}, String(toEmu(y)));

/** One of the elements that say where an object lies; null for one that says something else. */
function endXml(anchor: Anchor, name: string, prefix: string): string | null {
  // Both anchors that hang on a cell have this start; only the one between two cells has an end as
  // well.
  if (name === 'from' && anchor.type !== 'sheet') return tag(`${prefix}from`, {}, pointXml(anchor.from, prefix));
  if (name === 'to' && anchor.type === 'cells') return tag(`${prefix}to`, {}, pointXml(anchor.to, prefix));
  if (name === 'pos' && anchor.type === 'sheet') return tag(`${prefix}pos`, { x: toEmu(anchor.x), y: toEmu(anchor.y) });
  // The drawing vocabulary has an element of that name too.
  if (name === 'ext' && anchor.type !== 'cells' && prefix !== 'a:')
    return tag(`${prefix}ext`, { cx: toEmu(anchor.w), cy: toEmu(anchor.h) });
  return null;
}

function newAnchor(anchor: Anchor): [name: string, ends: string] {
  // The order of the names is the order in the file. Those that don't apply drop out, leaving from
  // and to for "cells", from and ext for "cell", pos and ext for "sheet".
  const ends = ['from', 'to', 'pos', 'ext'].map((name) => endXml(anchor, name, 'xdr:') ?? '').join('');
  if (anchor.type === 'sheet') return ['absoluteAnchor', ends];
  if (anchor.type === 'cell') return ['oneCellAnchor', ends];
  const editAs = anchor.keep && { size: 'oneCell', place: 'absolute' }[anchor.keep];
  // The name may carry an attribute, so the caller cuts it at the first space for the closing tag.
  return [editAs ? `twoCellAnchor editAs="${editAs}"` : 'twoCellAnchor', ends];
}
