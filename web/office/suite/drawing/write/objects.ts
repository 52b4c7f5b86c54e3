import { equal } from '../../core/data.ts';
import { setBox } from '../../package/drawing-box.ts';
import { attributes, type Markup, merge, patchStartTags } from '../../package/merge.ts';
import { parse, patch, placed, type XmlEdit } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import type { XmlElement } from '../../package/xml-tree.ts';
import { basisPlaceOf, isWithin, originalOf } from '../../source/origins.ts';
import { replaceItems, replaceList } from '../../source/replace-list.ts';
import type { Connector, DrawingObject, Group, Picture, Placement, Shape, Tie } from '../model.ts';
import { desc, kid, path } from '../read/elements.ts';
import { naming, objectElements } from '../read/objects.ts';
import { chosen, parse as parseResolved, standing } from '../read/parse.ts';
import type { WriteContext } from './context.ts';
import { geometryXml } from './geometry.ts';
import { lineXml, ownedFill, shadowXml } from './look.ts';
import { a, changeChild, declared, tag, toEmu } from './markup.ts';
import { newObject } from './new-object.ts';
import { tableXml } from './table.ts';
import { bodyPropsXml, EMPTY_BODY, linkXml, matched, textXml } from './text.ts';

type Edit<T extends DrawingObject> = (xml: string, before: T | undefined, after: T, context: WriteContext) => string;

const child = (name: string) => (root: XmlElement) => kid(root, name);

/* ------------------------------------------------------------- what all have */

function namesXml(xml: string, before: DrawingObject | undefined, after: DrawingObject, context: WriteContext): string {
  return changeChild(
    xml,
    (root) => kid(naming(root), 'cNvPr'),
    (cNvPr) => {
      const values = {
        ...(parse(cNvPr).getAttribute('id') !== after.id && { id: after.id }),
        ...(before?.name !== after.name && { name: after.name }),
        ...(before?.alt !== after.alt && { descr: after.alt }),
        ...(before?.hidden !== after.hidden && { hidden: after.hidden ? 1 : undefined }),
      };
      const named = attributes(cNvPr, values);
      const links = {
        ...(!equal(before?.link, after.link) && {
          [a('hlinkClick')]: linkXml('a:hlinkClick', after.link, context),
        }),
        ...(!equal(before?.hover, after.hover) && {
          [a('hlinkHover')]: linkXml('a:hlinkHover', after.hover, context),
        }),
      };
      return Object.keys(links).length > 0 ? merge(named, links, 'a:CT_NonVisualDrawingProps') : named;
    },
  );
}

/** An object that fills another place of its layout than before says so. */
function holdsXml(xml: string, before: DrawingObject | undefined, { placeholder }: DrawingObject): string {
  if (!before?.placeholder || equal(before.placeholder, placeholder)) return xml;
  const { type, idx } = placeholder ?? {};
  return changeChild(
    xml,
    (root) => path(naming(root), 'nvPr', 'ph'),
    (ph) => (placeholder ? attributes(ph, { type: type === 'obj' ? undefined : type, idx }) : ''),
  );
}

const boxOf = ({ x, y, w, h, rot = 0, flipH = false, flipV = false }: Placement) => ({ x, y, w, h, rot, flipH, flipV });

const isAt = (before: Placement | undefined, after: Placement): boolean =>
  before !== undefined && equal(boxOf(before), boxOf(after));

const EMPTY_XFRM = declared('<a:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></a:xfrm>');

/** Writes where an object lies; a placeholder that left its layout's place gets one of its own. */
function placeXml(xml: string, before: DrawingObject | undefined, after: DrawingObject): string {
  if (after.placed || (isAt(before, after) && !before?.placed)) return xml;
  const own = changeChild(xml, child('spPr'), (spPr) =>
    kid(parse(spPr), 'xfrm') ? spPr : merge(spPr, { [a('xfrm')]: EMPTY_XFRM }, 'a:CT_ShapeProperties'),
  );
  return setBox(own, boxOf(after));
}

/* -------------------------------------------------------- shapes and pictures */

type Looks = Pick<Shape, 'geom' | 'adj' | 'path' | 'fill' | 'line' | 'shadow' | 'style' | 'placed'>;

/** Brings geometry, fill, line and shadow up to date. */
function looksXml(xml: string, before: Looks | undefined, after: Looks, context: WriteContext): string {
  const differs = (...keys: (keyof Looks)[]) => !before || keys.some((key) => !equal(before[key], after[key]));
  return changeChild(xml, child('spPr'), (spPr) => {
    const root = parse(spPr);
    const old = (name: string) => {
      const element = kid(root, name);
      return element && raw(element);
    };
    const owned: Record<string, Markup> = {};
    // A new placeholder that stands in its layout's place has its form from there, too.
    if (differs('geom', 'adj', 'path') && (before || !after.placed)) {
      const geometry = declared(geometryXml(after));
      owned[a('prstGeom')] = after.geom === 'custom' ? [] : geometry;
      owned[a('custGeom')] = after.geom === 'custom' ? geometry : [];
    }
    if (differs('fill')) Object.assign(owned, ownedFill(after.fill, context.media));
    if (differs('line')) {
      owned[a('ln')] = after.line ? lineXml(old('ln'), before?.line ?? before?.style?.line, after.line) : [];
    }
    if (differs('shadow')) {
      const list = old('effectLst') ?? declared('<a:effectLst/>');
      const effects = merge(list, { [a('outerShdw')]: shadowXml(after.shadow) }, 'a:CT_EffectList');
      const isEmpty = parse(effects).children.length === 0;
      owned[a('effectLst')] = after.shadow === undefined && isEmpty ? [] : effects;
    }
    return merge(spPr, owned, 'a:CT_ShapeProperties');
  });
}

/** Puts a text's element after what stands before it in every shape. */
function withBody(xml: string): string {
  const root = parse(xml);
  if (kid(root, 'txBody')) return xml;
  const before = kid(root, 'style') ?? kid(root, 'spPr');
  const at = before ? placed(before).end : placed(root).openEnd;
  const name = `${root.prefix ? `${root.prefix}:` : ''}txBody`;
  return patch(placed(root).text, [{ start: at, end: at, value: declared(`<${name}>${EMPTY_BODY}</${name}>`) }]);
}

const shapeXml: Edit<Shape> = (xml, before, after, context) => {
  const looked = looksXml(xml, before, after, context);
  const { text, content } = after;
  if (equal(before?.text, text) && before?.content === content) return looked;
  if (parse(looked).localName !== 'wsp') {
    if (!text) return changeChild(looked, child('txBody'), () => '');
    return changeChild(withBody(looked), child('txBody'), (body) => textXml(body, before?.text, text, context));
  }
  const placedText = changeChild(looked, child('bodyPr'), (props) =>
    text ? bodyPropsXml(props, before?.text ?? {}, text) : props,
  );
  return before?.content === content ? placedText : contentXml(placedText, content, context);
};

/** The word processor writes its own paragraphs, which stand before the properties of the text. */
function contentXml(xml: string, content: unknown, context: WriteContext): string {
  const root = parse(xml);
  const old = kid(root, 'txbx');
  const next = kid(root, 'bodyPr');
  const value = context.content?.(content, old && raw(old)) ?? '';
  const at = next ? placed(next).start : xml.lastIndexOf('</');
  return patch(placed(root).text, [old ? { ...placed(old), value } : { start: at, end: at, value }]);
}

const SHARE = 100_000;
const share = (value: number) => Math.round(value * SHARE);

function blipXml(xml: string, before: Picture | undefined, after: Picture, context: WriteContext): string {
  const owned: Record<string, Markup> = {};
  let changed = xml;
  if (before?.media !== after.media) {
    changed = attributes(changed, { 'r:embed': context.media(after.media), 'r:link': undefined });
    // There a file keeps the same picture in other forms.
    owned[a('extLst')] = [];
  }
  if (before?.a !== after.a) {
    owned[a('alphaModFix')] = after.a === undefined ? [] : declared(tag('a:alphaModFix', { amt: share(after.a) }));
  }
  if (!equal(before?.effect, after.effect)) {
    const { gray, threshold, bright = 0, contrast = 0, clear } = after.effect ?? {};
    const clearTo = (opacity: string) => `<a:srgbClr val="${clear?.slice(1)}">${opacity}</a:srgbClr>`;
    const effects = {
      grayscl: gray && tag('a:grayscl'),
      biLevel: threshold !== undefined && tag('a:biLevel', { thresh: share(threshold) }),
      lum: (bright || contrast) && tag('a:lum', { bright: share(bright), contrast: share(contrast) }),
      clrChange:
        clear &&
        `<a:clrChange><a:clrFrom>${clearTo('')}</a:clrFrom><a:clrTo>${clearTo('<a:alpha val="0"/>')}</a:clrTo></a:clrChange>`,
    };
    for (const [name, effect] of Object.entries(effects)) owned[a(name)] = effect ? declared(effect) : [];
  }
  return merge(changed, owned, 'a:CT_Blip');
}

const pictureXml: Edit<Picture> = (xml, before, after, context) =>
  changeChild(looksXml(xml, before, after, context), child('blipFill'), (fill) => {
    const shown = changeChild(fill, child('blip'), (blip) => blipXml(blip, before, after, context));
    if (equal(before?.crop, after.crop)) return shown;
    const { l = 0, t = 0, r = 0, b = 0 } = after.crop ?? {};
    const cut = {
      l: share(l) || undefined,
      t: share(t) || undefined,
      r: share(r) || undefined,
      b: share(b) || undefined,
    };
    return merge(
      shown,
      { [a('srcRect')]: after.crop ? declared(tag('a:srcRect', cut)) : [] },
      'a:CT_BlipFillProperties',
    );
  });

/* ------------------------------------------------------- connectors and groups */

const tieXml = (name: string, tie: Tie | undefined): Markup =>
  tie ? declared(tag(name, { id: tie.id, idx: tie.site })) : [];

const connectorXml: Edit<Connector> = (xml, before, after, context) => {
  const looked = looksXml(xml, before, after, context);
  if (equal(before?.from, after.from) && equal(before?.to, after.to)) return looked;
  const ties = { [a('stCxn')]: tieXml('a:stCxn', after.from), [a('endCxn')]: tieXml('a:endCxn', after.to) };
  return changeChild(
    looked,
    (root) => kid(naming(root), 'cNvCxnSpPr') ?? kid(naming(root), 'cNvCnPr'),
    (ends) => merge(ends, ties, 'a:CT_NonVisualConnectorProperties'),
  );
};

const groupXml: Edit<Group> = (xml, before, after, context) => {
  const { x, y, w, h } = after.inner;
  const sized = equal(before?.inner, after.inner)
    ? xml
    : changeChild(
        xml,
        (root) => path(root, 'grpSpPr', 'xfrm'),
        (xfrm) =>
          patchStartTags(xfrm, ({ localName }) => {
            if (localName === 'chOff') return { x: toEmu(x), y: toEmu(y) };
            return localName === 'chExt' ? { cx: toEmu(w), cy: toEmu(h) } : null;
          }),
      );
  if (before?.items === after.items) return sized;
  // Members stand in alternatives here as well as anywhere.
  const root = parseResolved(sized);
  const { text } = placed(root);
  const elements = objectElements(root).map(standing);
  // A group that comes from another part has left its members there.
  const { same } = matched(elements, elements.length > 0 ? (before?.items ?? []) : [], after.items);
  const props = kid(root, 'grpSpPr');
  const start = props ? placed(props).end : placed(root).openEnd;
  const place = { text, items: elements.map(placed), start };
  return patch(
    text,
    replaceItems(place, after.items, same, (item) => objectXml(item, context, true)),
  );
};

/** What a group says of itself. */
function withoutMembers(xml: string): string {
  const root = parseResolved(xml);
  return patch(
    placed(root).text,
    objectElements(root).map((element) => ({ ...placed(standing(element)), value: '' })),
  );
}

/* ------------------------------------------------------------------- any object */

/** Leads to another part that holds the chart, or to none. */
const withChart = (xml: string, id: string | null): string =>
  changeChild(
    xml,
    // In a text, the chart's element has none around it that tells of its name and place.
    (root) => (root.localName === 'chart' ? root : desc(root, 'chart')),
    (chart) => attributes(chart, { 'r:id': id }),
  );

/** Takes out what is written anew: the members of a changed group, each with its own parts, and a changed chart. */
function withoutChanged(before: DrawingObject, after: DrawingObject): ((xml: string) => string) | undefined {
  if (before.kind === 'group' && after.kind === 'group' && before.items !== after.items) return withoutMembers;
  const isNew = before.kind === 'chart' && after.kind === 'chart' && before.chart !== after.chart;
  return isNew ? (xml) => withChart(xml, null) : undefined;
}

function ownXml(xml: string, before: DrawingObject | undefined, after: DrawingObject, context: WriteContext): string {
  /** The old record, as far as it is of the same kind. */
  const was = <K extends DrawingObject['kind']>(kind: K) =>
    before?.kind === kind ? (before as Extract<DrawingObject, { kind: K }>) : undefined;
  switch (after.kind) {
    case 'shape':
      return shapeXml(xml, was('shape'), after, context);
    case 'picture':
      return pictureXml(xml, was('picture'), after, context);
    case 'connector':
      return connectorXml(xml, was('connector'), after, context);
    case 'group':
      return groupXml(xml, was('group'), after, context);
    case 'table':
      return changeChild(
        xml,
        (root) => desc(root, 'tbl'),
        (table) =>
          was('table')?.table === after.table ? table : tableXml(table, was('table')?.table, after.table, context),
      );
    case 'chart':
      return before && was('chart')?.chart === after.chart ? xml : withChart(xml, context.chart(after));
    case 'kept':
      return xml;
  }
}

/** Whether an object only lies elsewhere than before, so that all alternatives of it can go along. */
function isOnlyMoved(before: DrawingObject, after: DrawingObject): boolean {
  const still = (object: DrawingObject) => ({ ...object, ...boxOf(before), placed: undefined });
  return equal(still(before), still(after));
}

/**
 * Changes the alternative that the apps read. The others say what the object was, and what was deleted in it might go
 * on there unseen, so they are given up; but not for one that only stands in for something that the apps can't read.
 */
export function inAlternatives(xml: string, keepOthers: boolean, edit: (xml: string) => string): string {
  const root = parse(xml);
  if (root.localName !== 'AlternateContent') return edit(xml);
  const branch = chosen(root);
  const [object] = branch?.children ?? [];
  if (!branch || !object) return xml;
  const edits: XmlEdit[] = [{ ...placed(object), value: inAlternatives(raw(object), keepOthers, edit) }];
  if (!keepOthers && branch.localName === 'Choice') {
    for (const other of root.children) if (other !== branch) edits.push({ ...placed(other), value: '' });
  }
  return patch(placed(root).text, edits);
}

/** Whether the object still is what the parts hold that its old text leads to. */
function keepsParts(before: DrawingObject, object: DrawingObject): boolean {
  if (object.kind === 'chart') return before.kind === 'chart' && before.chart === object.chart;
  // Members that have changed are written one by one.
  if (object.kind === 'group') return before.kind === 'group' && before.items === object.items;
  return object.kind === 'kept';
}

/** An object's element. What was read from a file keeps all that did not change. A copy is told by its number. */
export function objectXml(
  object: DrawingObject,
  context: WriteContext,
  inGroup = false,
  isCopy = originalOf(object)?.id !== object.id,
): string {
  const place = basisPlaceOf(object);
  const before = place && originalOf(object);
  const needsParts = place && before && (isCopy || !isWithin(place, context.from)) && keepsParts(before, object);
  const onlyMoved = before !== undefined && isOnlyMoved(before, object);
  const without = before && withoutChanged(before, object);
  const cut = without && ((xml: string) => inAlternatives(xml, onlyMoved, without));
  const start = place && before ? context.carry(place, needsParts, cut) : newObject(object, context, inGroup);
  const changed = inAlternatives(start, onlyMoved, (xml) =>
    ownXml(holdsXml(namesXml(xml, before, object, context), before, object), before, object, context),
  );
  return placeXml(changed, before, object);
}

/** Brings the objects of a part's shape tree up to date in the part's text. */
export function writeObjects(text: string, objects: readonly DrawingObject[], context: WriteContext): string {
  const root = parseResolved(text);
  const tree = desc(root, 'spTree') ?? root;
  const place = {
    text: placed(root).text,
    items: objectElements(tree).map((element) => placed(standing(element))),
    start: placed(kid(tree, 'grpSpPr') ?? tree)[kid(tree, 'grpSpPr') ? 'end' : 'openEnd'],
  };
  return patch(
    place.text,
    replaceList(place, objects, (object) => objectXml(object, context)),
  );
}
