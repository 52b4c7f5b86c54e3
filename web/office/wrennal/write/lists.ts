/*
 * Writes the numbering part from the list model. listsXml compares the present templates and uses
 * with the original records, turns the new or replaced ones into XML, and then patches them into
 * the old text or builds a fresh part around them. Templates and uses both render their levels
 * through levelXml, and the character positions kept for the original records decide where each
 * piece goes.
 */
import { tag } from '../../suite/drawing/write/markup.ts';
import { XML_DECLARATION } from '../../suite/package/relationships.ts';
import { NS } from '../../suite/package/namespaces.ts';
import { patch, type XmlEdit } from '../../suite/package/source-text.ts';
import { originalOf, originOf } from '../../suite/source/origins.ts';
import type { ListLevel, Lists, ListTemplate, ListUse } from '../model/document.ts';
import { type PropsContext, propsXml } from './properties.ts';

/**
 * Only undefined is left out, so a 0 is written, as a restart value may need.
 */
const val = (name: string, value: string | number | undefined): string =>
  value === undefined ? '' : tag(`w:${name}`, { 'w:val': value });

/**
 * The children follow the order of the schema. A tab after the number is the format's default, so
 * suff is omitted for it.
 */
function levelXml(level: ListLevel, at: number, context: PropsContext): string {
  const { start, format, restart, style, legal, after, text, align = 'left', pPr, rPr } = level;
  return tag(
    'w:lvl',
    { 'w:ilvl': at },
    val('start', start),
    val('numFmt', format),
    val('lvlRestart', restart),
    val('pStyle', style),
    legal && '<w:isLgl/>',
    val('suff', after === 'tab' ? undefined : after),
    val('lvlText', text),
    val('lvlJc', align),
    propsXml('pPr', pPr, context),
    propsXml('rPr', rPr, context),
  );
}

/**
 * Gaps in levels are skipped but the index still counts: levels at 0 and 2 keep w:ilvl 0 and 2.
 */
function templateXml(id: string, { levels, style, styleLink }: ListTemplate, context: PropsContext): string {
  return tag(
    'w:abstractNum',
    { 'w:abstractNumId': id },
    val('multiLevelType', 'hybridMultilevel'),
    val('styleLink', style),
    val('numStyleLink', styleLink),
    ...levels.map((level, at) => level && levelXml(level, at, context)),
  );
}

/**
 * The keys of overrides are level numbers held as strings, hence the conversion for levelXml.
 */
function useXml(id: string, { template, overrides }: ListUse, context: PropsContext): string {
  const own = Object.entries(overrides).map(([at, { start, level }]) =>
    tag('w:lvlOverride', { 'w:ilvl': at }, val('startOverride', start), level && levelXml(level, Number(at), context)),
  );
  return tag('w:num', { 'w:numId': id }, val('abstractNumId', template), ...own);
}

/** The part of the lists. Templates stand before their uses, whatever is new. */
export function listsXml(text: string, lists: Lists, context: PropsContext): string {
  const before = originalOf(lists);
  const origin = before && originOf(before);
  // Entries are compared by identity, so a change must put a new object under the id; one altered
  // in place would go unnoticed. With no original, every entry counts as changed.
  const changed = <T extends object>(old: Readonly<Record<string, T>> | undefined, now: Readonly<Record<string, T>>) =>
    Object.entries(now).filter(([id, entry]) => old?.[id] !== entry);
  const templates = changed(before?.templates, lists.templates);
  const uses = changed(before?.nums, lists.nums);
  const xml = {
    templates: templates.map(([id, entry]) => [before?.templates[id], templateXml(id, entry, context)] as const),
    uses: uses.map(([id, entry]) => [before?.nums[id], useXml(id, entry, context)] as const),
  };
  // Keeps entries with no earlier record under their id; replaced ones are handled as edits in
  // place.
  const added = (entries: readonly (readonly [object | undefined, string])[]) =>
    entries.flatMap(([old, written]) => (old ? [] : [written])).join('');
  if (!origin || !text.includes('numbering')) {
    const content = added(xml.templates) + added(xml.uses);
    return `${XML_DECLARATION}<w:numbering xmlns:w="${NS.w}" xmlns:r="${NS.rel}">${content}</w:numbering>`;
  }

  const edits: XmlEdit[] = [...xml.templates, ...xml.uses].flatMap(([old, value]) => {
    const place = old && originOf(old);
    return place ? [{ start: place.start, end: place.end, value }] : [];
  });
  // Gives the end of the last record that has a place in the text, or -1 if there is none.
  const ends = (records: Readonly<Record<string, object>>) =>
    Math.max(-1, ...Object.values(records).map((record) => originOf(record)?.end ?? -1));
  const isEmpty = text[origin.end - 2] === '/';
  // A self-closing root has no inside to insert into, so its final /> is replaced by >, the new
  // entries and a closing tag.
  if (isEmpty) {
    const value = `>${added(xml.templates)}${added(xml.uses)}</w:numbering>`;
    return patch(text, [{ start: origin.end - 2, end: origin.end, value }]);
  }
  const rootEnd = text.lastIndexOf('</', origin.end - 1);
  const [lastTemplate, lastUse] = [ends(before.templates), ends(before.nums)];
  // Falls back to the root's closing tag when no use has a place in the text.
  const firstUse = Math.min(rootEnd, ...Object.values(before.nums).map((use) => originOf(use)?.start ?? rootEnd));
  // New templates go after the last old one, or before the first use if there is none. With
  // templates ending at 400 and uses ending at 600, they go in at 400 and new uses at 600.
  const atTemplates = lastTemplate < 0 ? firstUse : lastTemplate;
  const atUses = lastUse < 0 ? Math.max(atTemplates, lastUse) : lastUse;
  // At a shared position one edit carries both, which fixes templates ahead of uses without
  // relying on how patch orders equal positions.
  if (atTemplates === atUses) edits.push({ start: atUses, end: atUses, value: added(xml.templates) + added(xml.uses) });
  else {
    edits.push({ start: atTemplates, end: atTemplates, value: added(xml.templates) });
    edits.push({ start: atUses, end: atUses, value: added(xml.uses) });
  }
  return patch(text, edits);
}
