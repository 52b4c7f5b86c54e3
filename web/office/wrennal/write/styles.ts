/*
 * Brings the styles part up to date by edits to its old text. `stylesXml` sorts the present styles
 * by the places of the old ones and lets `replaceList` work out the edits, calling `styleXml` for
 * the XML of a style. That function merges changed properties into the old element, or fills a new
 * one for a style without a usable original. The document defaults are replaced by an edit of
 * their own.
 */
import { equal } from '../../suite/core/data.ts';
import { kid } from '../../suite/drawing/read/elements.ts';
import { tag } from '../../suite/drawing/write/markup.ts';
import { elementAt } from '../../suite/drawing/write/part-context.ts';
import { merge } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import { basisPlaceOf, originalOf, originOf } from '../../suite/source/origins.ts';
import { replaceList } from '../../suite/source/replace-list.ts';
import type { Style, Styles, TablePartStyle, TableStyle } from '../model/document.ts';
import { type PropsContext, propsXml } from './properties.ts';

const w = (name: string): string => `{${NS.w}}${name}`;
/**
 * Only undefined removes the element, so a priority of 0 is still written.
 */
const val = (name: string, value: string | number | undefined): string | string[] =>
  value === undefined ? [] : tag(`w:${name}`, { 'w:val': value });
const flag = (name: string, isSet: boolean | undefined): string | string[] => (isSet ? `<w:${name}/>` : []);

const NOTHING = {};

function tablePart({ tblPr, trPr, tcPr }: TablePartStyle, context: PropsContext): Record<string, string> {
  return {
    tblPr: propsXml('tblPr', tblPr ?? NOTHING, context),
    trPr: propsXml('trPr', trPr ?? NOTHING, context),
    tcPr: propsXml('tcPr', tcPr ?? NOTHING, context),
  };
}

/** What a table style has beyond its text, by the names of the elements. */
function tableXml(table: TableStyle, context: PropsContext): Record<string, string | string[]> {
  const parts = Object.entries(table.parts).map(([type, part]) => {
    // The paragraph and run properties come first, then those of table, row and cell in the key
    // order of `tablePart`. The schema asks for this sequence, and `tag` receives the pieces
    // already in it.
    const text = [propsXml('pPr', part.pPr ?? NOTHING, context), propsXml('rPr', part.rPr ?? NOTHING, context)];
    return tag('w:tblStylePr', { 'w:type': type }, ...text, ...Object.values(tablePart(part, context)));
  });
  return { ...tablePart(table, context), tblStylePr: parts };
}

function styleXml(style: Style, context: PropsContext): string {
  const place = basisPlaceOf(style);
  const before = originalOf(style);
  // One that was made from another is written whole.
  const base = before?.id === style.id ? before : undefined;
  const made = { 'xmlns:w': NS.w, 'w:type': style.type, 'w:customStyle': 1, 'w:styleId': style.id };
  // Without a base the start is an empty element with its own id and type. As `base` is then
  // undefined, each property that is set counts as changed and is written.
  const old = place && base ? context.carry(place) : tag('w:style', made);
  const owned: Record<string, string | string[]> = {};
  const set = (name: string, key: keyof Style, xml: string | string[]) => {
    if (!equal(base?.[key], style[key])) owned[w(name)] = xml;
  };
  set('name', 'name', val('name', style.name));
  set('basedOn', 'basedOn', val('basedOn', style.basedOn));
  set('next', 'next', val('next', style.next));
  set('link', 'linked', val('link', style.linked));
  set('uiPriority', 'priority', val('uiPriority', style.priority));
  set('semiHidden', 'hidden', flag('semiHidden', style.hidden));
  set('qFormat', 'quick', flag('qFormat', style.quick));
  // Compared by identity, so an edit has to replace the object; a change made inside it would go
  // unnoticed. Properties that yield an empty string become an empty list, which leaves no empty
  // element behind.
  if (base?.pPr !== style.pPr) owned[w('pPr')] = propsXml('pPr', style.pPr, context) || [];
  if (base?.rPr !== style.rPr) owned[w('rPr')] = propsXml('rPr', style.rPr, context) || [];
  // No command changes a table style, so it is only written for a document that lacked it.
  if (style.table && !base)
    for (const [name, xml] of Object.entries(tableXml(style.table, context))) owned[w(name)] = xml || [];
  return merge(old, owned, 'w:CT_Style');
}

/** The part of the styles, in which only those differ that were changed. */
export function stylesXml(text: string, styles: Styles, context: PropsContext): string {
  const before = originalOf(styles);
  const origin = before && originOf(before);
  if (!before || !origin) return text;
  // The places come from the original styles, not the present ones, so a deleted style still has
  // its place in the list and can be taken out of the text.
  const items = Object.values(before.byId)
    .flatMap((style) => originOf(style) ?? [])
    .sort((a, b) => a.start - b.start);
  const root = elementAt(origin);
  // Of a file that has no such part, or one in which nothing stands, there is nothing to keep.
  if (root.children.length === 0) {
    const all = Object.values(styles.byId).map((style) => styleXml(style, context));
    return XML_DECLARATION + tag('w:styles', { 'xmlns:w': NS.w, 'xmlns:r': NS.rel }, ...all);
  }
  // Ranks the places by their offset: with old styles at 500 and 900 the ranks are 0 and 1. A
  // style with no place looks up -1, finds nothing and gets 2, behind the others. The sort is
  // stable, so several such styles keep their order in `byId`.
  const order = new Map(items.map((item, i) => [item.start, i]));
  const placeOf = (style: Style) => order.get(basisPlaceOf(style)?.start ?? -1) ?? items.length;
  const now = Object.values(styles.byId).sort((a, b) => placeOf(a) - placeOf(b));
  const lastItem = items.at(-1);
  // New styles go behind the last old one. If there is none, they must follow the latent styles,
  // which themselves stand after the defaults; hence the order of these fallbacks.
  const start = lastItem?.end ?? placed(kid(root, 'latentStyles') ?? kid(root, 'docDefaults') ?? root).end;
  const edits: XmlEdit[] = replaceList({ text, items, start }, now, (style) => styleXml(style, context));
  const defaults = kid(root, 'docDefaults');
  // Also compared by identity. The element is replaced whole, with run defaults before paragraph
  // defaults as the schema has them, and it lies outside the styles, so this edit overlaps none of
  // theirs.
  if (defaults && before.defaults !== styles.defaults) {
    const { pPr, rPr } = styles.defaults;
    const value = `<w:docDefaults><w:rPrDefault>${propsXml('rPr', rPr, context)}</w:rPrDefault><w:pPrDefault>${propsXml('pPr', pPr, context)}</w:pPrDefault></w:docDefaults>`;
    edits.push({ ...placed(defaults), value });
  }
  return patch(text, edits);
}
