/*
 * Writes text bodies, paragraphs, runs and their properties as DrawingML, changing only what
 * differs between the record that was read and the record as it is now. textXml pairs paragraphs
 * with their old elements, paragraphXml does the same for runs, and runXml falls back to newRun
 * where nothing old fits. Property writers compare field by field, set attributes first and then
 * merge child elements into the result. Positions belong to one exact text, so code that has
 * changed a text parses it again before it places further edits.
 */
import { equal } from '../../core/data.ts';
import { attributes, type Markup, merge } from '../../package/merge.ts';
import { parse, patch, placed } from '../../package/source-text.ts';
import { raw } from '../../package/standalone.ts';
import { guid } from '../../package/unique-id.ts';
import { esc, type XmlElement } from '../../package/xml-tree.ts';
import { replaceItems } from '../../source/replace-list.ts';
import { basisPlaceOf, originalOf, originOf } from '../../source/origins.ts';
import type { Link, Paragraph, ParagraphProps, Run, RunProps, TextBody } from '../model.ts';
import { kid, kids } from '../read/elements.ts';
import { runElements } from '../read/text.ts';
import type { WriteContext } from './context.ts';
import { colorXml, highlightXml, ownedFill } from './look.ts';
import { a, declared, tag, toEmu } from './markup.ts';

/**
 * Turns a fraction into thousandths of a percent, so 0.5 becomes 50000 and 1.2 becomes 120000.
 */
const share = (value: number): number => Math.round(value * 100_000);
/**
 * Turns points into hundredths of a point, so a size of 20 becomes 2000. An undefined value passes
 * through, to stay apart from a real 0.
 */
const hundredths = (value: number | undefined): number | undefined =>
  value === undefined ? undefined : Math.round(value * 100);
const shareOf = (value: number | undefined) => (value === undefined ? undefined : share(value));
export const emuOf = (value: number | undefined) => (value === undefined ? undefined : toEmu(value));
/**
 * Lets callers write a condition and a tag joined by &&: whatever is falsy becomes an empty list,
 * which stands for no element of that name.
 */
const one = (xml: string | false | undefined): Markup => (xml ? declared(xml) : []);

/** Only those values whose records differ. */
function changes<T extends object>(
  before: T,
  after: T,
  values: Partial<Record<keyof T, () => Record<string, unknown>>>,
): Record<string, unknown> {
  // The values are functions so that they run only for fields that differ. This matters beyond
  // speed: those for links and pictures call the context, which adds relationships to the part,
  // and an unchanged field must not add any.
  const found: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(values) as [keyof T, () => Record<string, unknown>][]) {
    if (!equal(before[key], after[key])) Object.assign(found, value());
  }
  return found;
}

/**
 * A link with neither url nor part, such as one with only an action, gets null from context.link
 * and is written with an empty r:id.
 */
export function linkXml(name: string, link: Link | undefined, context: WriteContext): Markup {
  if (!link) return [];
  const { action, tip, sound, endsSounds } = link;
  const heard = sound && tag('a:snd', { 'r:embed': context.media(sound.media, 'audio'), name: sound.name });
  return declared(tag(name, { 'r:id': context.link(link) ?? '', action, tooltip: tip, endSnd: endsSounds }, heard));
}

/** Brings a run's properties up to date; `old` is their element's text. */
function runPropsXml(old: string, before: RunProps, after: RunProps, context: WriteContext): string {
  const values = changes(before, after, {
    sz: () => ({ sz: hundredths(after.sz) }),
    // Three states are kept apart: true gives 1, false gives 0, which switches off what would be
    // inherited, and undefined says nothing.
    b: () => ({ b: after.b === undefined ? undefined : Number(after.b) }),
    i: () => ({ i: after.i === undefined ? undefined : Number(after.i) }),
    u: () => ({ u: after.u }),
    strike: () => ({ strike: after.strike }),
    baseline: () => ({ baseline: shareOf(after.baseline) }),
    spacing: () => ({ spc: hundredths(after.spacing) }),
    caps: () => ({ cap: after.caps }),
    lang: () => ({ lang: after.lang }),
  });
  const face = (name: string, typeface: string | undefined) => ({
    [a(name)]: one(typeface !== undefined && tag(`a:${name}`, { typeface })),
  });
  // Each field answers with every element name it is in charge of, also when its value is gone, so
  // that merge can take the old element out.
  const owned = changes(before, after, {
    font: () => face('latin', after.font),
    fontEA: () => face('ea', after.fontEA),
    fontSym: () => face('sym', after.fontSym),
    fill: () => ownedFill(after.fill, context.media),
    highlight: () => ({ [a('highlight')]: highlightXml(after.highlight) }),
    link: () => ({ [a('hlinkClick')]: linkXml('a:hlinkClick', after.link, context) }),
    hover: () => ({ [a('hlinkMouseOver')]: linkXml('a:hlinkMouseOver', after.hover, context) }),
  }) as Record<string, Markup>;
  const changed = attributes(old, values);
  return merge(changed, owned, 'a:CT_TextCharacterProperties');
}

/**
 * The shape of the value picks the unit: a share of 1.5 gives a:spcPct with 150000, and 6 points
 * give a:spcPts with 600.
 */
const spacingXml = (name: string, value: ParagraphProps['before']): Markup =>
  one(
    value &&
      tag(
        `a:${name}`,
        {},
        'share' in value
          ? tag('a:spcPct', { val: share(value.share) })
          : tag('a:spcPts', { val: hundredths(value.points) }),
      ),
  );

/**
 * All four names are returned, and those that do not apply hold an empty list. When a bullet goes
 * from char to number, the old a:buChar is thereby dropped as a:buAutoNum comes in.
 */
function bulletXml({ bullet }: ParagraphProps, context: WriteContext): Record<string, Markup> {
  const kinds: Record<string, string | undefined> = {
    buNone: bullet?.t === 'none' ? tag('a:buNone') : undefined,
    buChar: bullet?.t === 'char' ? tag('a:buChar', { char: bullet.char }) : undefined,
    buAutoNum: bullet?.t === 'number' ? tag('a:buAutoNum', { type: bullet.form, startAt: bullet.start }) : undefined,
    buBlip:
      bullet?.t === 'picture'
        ? tag('a:buBlip', {}, tag('a:blip', { 'r:embed': context.media(bullet.media) }))
        : undefined,
  };
  return Object.fromEntries(Object.entries(kinds).map(([name, xml]) => [a(name), one(xml)]));
}

function bulletLook({ bulletFont, bulletColor, bulletSize }: ParagraphProps) {
  // A size of exactly 1 means as large as the text, which has an element of its own, a:buSzTx. A
  // share of 0.75 goes to a:buSzPct as 75000 instead.
  const isText = bulletSize && 'share' in bulletSize && bulletSize.share === 1;
  // The functions are spread into the table that changes walks, so the keys must be the field
  // names of ParagraphProps. Each covers all forms of its setting, which exclude one another.
  return {
    bulletFont: () => ({
      [a('buFontTx')]: one(bulletFont === 'text' && tag('a:buFontTx')),
      [a('buFont')]: one(
        bulletFont !== undefined && bulletFont !== 'text' && tag('a:buFont', { typeface: bulletFont }),
      ),
    }),
    bulletColor: () => ({
      [a('buClrTx')]: one(bulletColor === 'text' && tag('a:buClrTx')),
      [a('buClr')]: one(
        bulletColor !== undefined && bulletColor !== 'text' && tag('a:buClr', {}, colorXml(bulletColor)),
      ),
    }),
    bulletSize: () => ({
      [a('buSzTx')]: one(isText && tag('a:buSzTx')),
      [a('buSzPct')]: one(
        !isText && bulletSize && 'share' in bulletSize && tag('a:buSzPct', { val: share(bulletSize.share) }),
      ),
      [a('buSzPts')]: one(
        bulletSize && 'points' in bulletSize && tag('a:buSzPts', { val: hundredths(bulletSize.points) }),
      ),
    }),
  };
}

function paragraphPropsXml(old: string, before: ParagraphProps, after: ParagraphProps, context: WriteContext): string {
  const values = changes(before, after, {
    // Level 0 is the default, and so it gives undefined instead of a written 0.
    level: () => ({ lvl: after.level || undefined }),
    align: () => ({ algn: after.align }),
    rtl: () => ({ rtl: after.rtl === undefined ? undefined : Number(after.rtl) }),
    marginLeft: () => ({ marL: emuOf(after.marginLeft) }),
    marginRight: () => ({ marR: emuOf(after.marginRight) }),
    indent: () => ({ indent: emuOf(after.indent) }),
  });
  // An empty list of tabs is still truthy and so leads to an empty a:tabLst, whereas undefined
  // leads to none at all.
  const tabs = after.tabs?.map((tab) => tag('a:tab', { pos: toEmu(tab.at), algn: tab.align }));
  const owned = changes(before, after, {
    lineSpacing: () => ({ [a('lnSpc')]: spacingXml('lnSpc', after.lineSpacing) }),
    before: () => ({ [a('spcBef')]: spacingXml('spcBef', after.before) }),
    after: () => ({ [a('spcAft')]: spacingXml('spcAft', after.after) }),
    bullet: () => bulletXml(after, context),
    ...bulletLook(after),
    tabs: () => ({ [a('tabLst')]: one(tabs && tag('a:tabLst', {}, ...tabs)) }),
  }) as Record<string, Markup>;
  const changed = attributes(old, values);
  return merge(changed, owned, 'a:CT_TextParagraphProperties');
}

/** The text of a child, or of an empty one by that name. */
const rawKid = (parent: XmlElement | null, name: string): string => {
  const child = kid(parent, name);
  return child ? raw(child) : declared(tag(`a:${name}`));
};

/**
 * Namespace declarations do not count as content: an a:rPr that holds only xmlns attributes is
 * empty, one with b set is not. Callers use this to leave out properties that say nothing.
 */
const isEmpty = (xml: string): boolean => /^<a:\w+(?:\s+xmlns(?::\w+)?="[^"]*")*\/>$/.test(xml);

/** The text of an element in which there is room for children. */
function opening(text: string, root: XmlElement): string {
  // In a self-closed a:p, written with six characters, openEnd is 6 and the slash stands at 4. The
  // text becomes an opening and a closing tag, and its content starts at 5, one less than openEnd,
  // which is what contentStart allows for.
  const { openEnd } = placed(root);
  return text[openEnd - 2] === '/' ? `${text.slice(0, openEnd - 2)}></${root.nodeName}>` : text;
}

/** Where the children of such an element begin. */
const contentStart = (text: string, root: XmlElement): number =>
  placed(root).openEnd - (text === placed(root).text ? 0 : 1);

/** Puts an element's properties, which stand before all else in it, in the place of its old ones. */
function withProps(xml: string, name: string, props: string): string {
  const root = parse(xml);
  const { text } = placed(root);
  const old = kid(root, name);
  if (old) return patch(text, [{ ...placed(old), value: props }]);
  // Nothing is added for empty properties, so an element that had none stays as it was.
  if (isEmpty(props)) return text;
  const opened = opening(text, root);
  const start = contentStart(opened, root);
  return patch(opened, [{ start, end: start, value: props }]);
}

const RUN_TAGS = { br: 'a:br', field: 'a:fld', text: 'a:r' };

function newRun(run: Run, context: WriteContext): string {
  // A kept run whose place in a source is known is carried over as markup, since its record need
  // not hold all that the element says.
  const place = run.kept && basisPlaceOf(run);
  if (place) return context.carry(place);
  // Comparing with an empty record makes each property that is set count as changed, so all of
  // them are written.
  const props = runPropsXml(declared(tag('a:rPr')), {}, run.props, context);
  const written = isEmpty(props) ? '' : props;
  if (run.br) return declared(tag(RUN_TAGS.br, {}, written));
  const text = `<a:t>${esc(run.text)}</a:t>`;
  if (run.field === undefined) return declared(tag(RUN_TAGS.text, {}, written, text));
  return declared(tag(RUN_TAGS.field, { id: guid(), type: run.field }, written, text));
}

function runXml(run: Run, old: Old<Run> | undefined, context: WriteContext): string {
  // Breaks, fields and plain runs are different elements, so a run that changes its kind cannot be
  // patched and is written anew.
  if (!old || old.record.br !== run.br || old.record.field !== run.field) return newRun(run, context);
  const { element, record } = old;
  const props = equal(record.props, run.props)
    ? null
    : runPropsXml(rawKid(element, 'rPr'), record.props, run.props, context);
  const xml = props === null ? raw(element) : withProps(raw(element), 'rPr', props);
  if (record.text === run.text || run.br) return xml;
  // The properties may have been replaced just above, which shifts what follows them, so a:t is
  // looked up in a fresh parse. A run without an a:t is written as a new one.
  const root = parse(xml);
  const text = kid(root, 't');
  const value = tag(text?.nodeName ?? 'a:t').replace('/>', `>${esc(run.text)}</${text?.nodeName ?? 'a:t'}>`);
  return text ? patch(placed(root).text, [{ ...placed(text), value }]) : newRun(run, context);
}

export interface Old<T> {
  element: XmlElement;
  record: T;
}

/** Finds the old records of a list, with their elements, in what the list is now. */
export function matched<T extends object>(elements: readonly XmlElement[], before: readonly T[], after: readonly T[]) {
  // Records are found by identity and not by content, so two equal paragraphs stay distinct. The
  // lists elements and before must run in step, because one index serves both.
  const places = new Map(before.map((record, i) => [record, i]));
  // An edited record leads back to the one it was made from. Two records may share an original, as
  // when a paragraph is split, and then both start from the same old element.
  const indexOf = (record: T) => places.get(originalOf(record) ?? record) ?? -1;
  return {
    /** The old place of each record that is as it was read, and -1 for the others. */
    same: after.map((record) => (originOf(record) ? indexOf(record) : -1)),
    oldOf(record: T): Old<T> | undefined {
      const [element, old] = [elements[indexOf(record)], before[indexOf(record)]];
      return element && old ? { element, record: old } : undefined;
    },
  };
}

function paragraphXml(paragraph: Paragraph, old: Old<Paragraph> | undefined, context: WriteContext): string {
  const before: Paragraph = old?.record ?? { props: {}, runs: [] };
  let xml = old ? raw(old.element) : declared('<a:p/>');
  // The paragraph's properties come first because they change the length of the text; the runs are
  // placed by the parse that follows.
  if (!equal(before.props, paragraph.props)) {
    xml = withProps(xml, 'pPr', paragraphPropsXml(rawKid(parse(xml), 'pPr'), before.props, paragraph.props, context));
  }
  const root = parse(xml);
  // Positions from root stay true for the opened text: only a self-closed paragraph is altered,
  // and that has no children whose places could shift.
  const text = opening(xml, root);
  const elements = runElements(root);
  const { same, oldOf } = matched(elements, before.runs, paragraph.runs);
  const [pPr, end] = [kid(root, 'pPr'), kid(root, 'endParaRPr')];
  // New runs go behind a:pPr where there is one, since the properties have to stay in front.
  const place = { text, items: elements.map(placed), start: pPr ? placed(pPr).end : contentStart(text, root) };
  const edits = replaceItems(place, paragraph.runs, same, (run) => runXml(run, oldOf(run), context));
  const { endProps } = paragraph;
  if (endProps && !equal(before.endProps, endProps)) {
    const value = runPropsXml(rawKid(root, 'endParaRPr'), before.endProps ?? {}, endProps, context);
    const close = text.lastIndexOf('</');
    // It stands behind the runs, also where those are new: of insertions at one place, the last comes first.
    edits.unshift(end ? { ...placed(end), value } : { start: close, end: close, value });
  }
  return patch(text, edits);
}

const FITS = { none: 'noAutofit', shape: 'spAutoFit', text: 'normAutofit' };

/** Brings the element that says how a text lies in its shape up to date. */
export function bodyPropsXml(old: string, before: Partial<TextBody>, after: TextBody): string {
  const { insets = {}, fit } = after;
  const values = changes<Partial<TextBody>>(before, after, {
    insets: () => ({ lIns: emuOf(insets.l), tIns: emuOf(insets.t), rIns: emuOf(insets.r), bIns: emuOf(insets.b) }),
    anchor: () => ({ anchor: after.anchor }),
    center: () => ({ anchorCtr: after.center === undefined ? undefined : Number(after.center) }),
    wrap: () => ({ wrap: after.wrap === undefined ? undefined : after.wrap ? 'square' : 'none' }),
    vert: () => ({ vert: after.vert }),
    columns: () => ({ numCol: after.columns }),
    columnGap: () => ({ spcCol: emuOf(after.columnGap) }),
    // Degrees become 60000ths of a degree, so 45 is written as 2700000.
    rot: () => ({ rot: after.rot === undefined ? undefined : Math.round(after.rot * 60_000) }),
  });
  const changed = attributes(old, values);
  if (equal(before.fit, fit)) return changed;
  // Values that change nothing are left out: a scale of 1 and a spacing of 0 give undefined, while
  // a scale of 0.9 gives 90000 and a spacing of 0.2 gives 20000.
  const shrunk =
    fit?.t === 'text'
      ? { fontScale: fit.scale < 1 ? share(fit.scale) : undefined, lnSpcReduction: share(fit.spacing) || undefined }
      : {};
  // All three names are listed, so choosing one fit clears the element of another.
  const owned = Object.entries(FITS).map(
    ([kind, name]) => [a(name), one(fit?.t === kind && tag(`a:${name}`, shrunk))] as const,
  );
  return merge(changed, Object.fromEntries(owned), 'a:CT_TextBodyProperties');
}

/** Brings a text up to date. Paragraphs that did not change keep their own text to the letter. */
export function textXml(old: string, before: TextBody | undefined, after: TextBody, context: WriteContext): string {
  const root = parse(old);
  const { text } = placed(root);
  const elements = kids(root, 'p');
  const { same, oldOf } = matched(elements, before?.paragraphs ?? [], after.paragraphs);
  const place = { text, items: elements.map(placed), start: text.lastIndexOf('</') };
  const edits = replaceItems(place, after.paragraphs, same, (record) => paragraphXml(record, oldOf(record), context));
  const body = kid(root, 'bodyPr');
  const props = rawKid(root, 'bodyPr');
  const changed = bodyPropsXml(props, before ?? {}, after);
  // Unchanged properties come back as the same string and cause no edit. A text without an
  // a:bodyPr does not get one here.
  if (body && changed !== props) edits.push({ ...placed(body), value: changed });
  return patch(text, edits);
}

/**
 * It holds no paragraph; textXml puts those in before the closing tag of the body.
 */
export const EMPTY_BODY = '<a:bodyPr/><a:lstStyle/>';
