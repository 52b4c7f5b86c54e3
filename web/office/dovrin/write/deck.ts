/*
 * Saves a deck by comparing it with the one that was opened and describing its slides, notes
 * pages, masters, layouts and themes as parts with a `write` function. `saveDeck` settles part
 * names first, since parts lead to each other by name, and hands the descriptions to
 * `savePackage`. Changes are found by identity, not by value, so an edit has to replace an object
 * and untouched ones have to be passed on as they are. The main part, with its lists of slides,
 * masters and sections, is changed by `mainXml` through edits on the original text.
 */
import { pt2emu } from '../../suite/core/units.ts';
import { kid, kids, rid } from '../../suite/drawing/read/elements.ts';
import type { WriteContext } from '../../suite/drawing/write/context.ts';
import { newMedia, writeContext } from '../../suite/drawing/write/part-context.ts';
import type { OfficeFormat } from '../../suite/package/formats.ts';
import type { LossDocument } from '../../suite/package/losses.ts';
import { attributeEdits } from '../../suite/package/merge.ts';
import { NS } from '../../suite/package/namespaces.ts';
import type { OutputSession, RelationshipBuilder } from '../../suite/package/output.ts';
import { relative } from '../../suite/package/part-names.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import { parse, patch, placed, type XmlEdit } from '../../suite/package/source-text.ts';
import type { PackageOutput } from '../../suite/package/writer.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { originalOf, type PartPlace } from '../../suite/source/origins.ts';
import { removeLinks } from '../../suite/source/remove-links.ts';
import { replaceItems } from '../../suite/source/replace-list.ts';
import { type DocumentPart, savePackage } from '../../suite/source/save-package.ts';
import type { Deck, Layout, Master, Sheet, Slide } from '../model/deck.ts';
import { partOf } from '../read/deck.ts';
import { adoptedSheets } from './adopted-sheets.ts';
import { copyRelationships } from './copies.ts';
import { withoutDeadLinks } from './links.ts';
import { emptySheet, NOTES_MASTER, notesMasterParts } from './new-deck.ts';
import { sheetXml, slideXml } from './sheet.ts';
import { themePartXml } from './theme.ts';

export interface DeckToSave {
  /**
   * The package that is saved into. Slides and sheets with another source package count as foreign
   * and get new parts.
   */
  pkg: SourcePackage;
  /** The presentation as it was read from the package. */
  opened: Deck;
  /**
   * Has to share its unchanged contents, notes and size with `opened`: an equal but fresh object
   * counts as a change.
   */
  deck: Deck;
  /**
   * A content type that differs from the one in the package is enough to have the main part
   * written again.
   */
  format: OfficeFormat;
  doc: LossDocument;
}

const TYPE = 'application/vnd.openxmlformats-officedocument.presentationml';

/** Free part names of a kind, one after the other. */
function namesFor(pkg: SourcePackage, stem: string): () => string {
  // Names are compared in lower case, so `Slide1.xml` also blocks `slide1.xml`. The set is a
  // snapshot: names given out later are not in it, and only the count keeps them apart.
  const taken = new Set(pkg.names.map((name) => name.toLowerCase()));
  let count = 0;
  return () => {
    // The count rises at least once per call, so a name is not given twice. With slide1 and slide2
    // taken, the calls give slide3, then slide4.
    do count++;
    while (taken.has(`${stem}${count}.xml`.toLowerCase()));
    return `${stem}${count}.xml`;
  };
}

/** Writes a presentation. What was not changed goes over byte for byte. */
export async function saveDeck({ pkg, opened, deck, format, doc }: DeckToSave): Promise<PackageOutput> {
  const media = await newMedia();
  const main = pkg.main ?? '';
  const before = new Map(opened.slides.map((slide) => [slide.key, slide]));
  const freeSlide = namesFor(pkg, 'ppt/slides/slide');
  // One namer is kept per stem, as two for the same stem would both start from 1 and give the same
  // names.
  const freeSheets = new Map<string, () => string>();
  const freeNotes = namesFor(pkg, 'ppt/notesSlides/notesSlide');
  // A copied slide still points to the part of its original, so it is treated as having none and
  // gets a free name.
  const ownPart = ({ source, isCopy }: Slide) => (source?.pkg === pkg && !isCopy ? source.part : undefined);
  const names = new Map(deck.slides.map((slide) => [slide.key, ownPart(slide) ?? freeSlide()]));
  // Slides are matched by key, so one that only moved is not deleted.
  const deleted = opened.slides.flatMap((slide) => (names.has(slide.key) ? [] : (ownPart(slide) ?? [])));
  const isGone = (sheet: Master | Layout) => ![...deck.masters, ...deck.layouts].some(({ key }) => key === sheet.key);
  // The notes page of a deleted slide goes with it, as do masters and layouts whose keys the deck
  // no longer has.
  const removed = [
    ...deleted.flatMap((part) => [part, partOf(pkg, part, 'notesSlide') ?? []].flat()),
    ...[...opened.masters, ...opened.layouts].filter(isGone).flatMap(({ source }) => source?.part ?? []),
  ];
  // A link can name a slide by its key or a part by its name, so both are in the set. Removed
  // parts are taken out last, and `withoutDeadLinks` then drops the links to them.
  const alive = new Set([...pkg.names, ...names.keys()]);
  for (const part of removed) alive.delete(part);
  const notesMaster = partOf(pkg, main, 'notesMaster');

  /** What writing the objects of a part needs. Links to slides lead to the parts that these get. */
  function contextFor(session: OutputSession, rels: RelationshipBuilder, from: PartPlace | undefined) {
    const context = writeContext({ session, rels, vocabulary: 'p', media, ...(from && { from }) });
    return {
      ...context,
      // Slide keys are turned into part names here, as a new slide has no part name before this
      // save. Other links pass through unchanged.
      link: (link: Parameters<typeof context.link>[0]) => {
        const part = names.get(link.part ?? '');
        return context.link(part ? { ...link, part } : link);
      },
    };
  }

  function write<S extends Sheet>(
    xml: (text: string, before: S | undefined, after: S, context: WriteContext) => string,
    text: string,
    now: S,
    { session, rels, from }: { session: OutputSession; rels: RelationshipBuilder; from?: PartPlace },
  ): string {
    // The original is looked up with `now`, because `sheet` is a fresh object made only for this
    // writing.
    const sheet = { ...now, objects: withoutDeadLinks(now.objects, alive) };
    return xml(text, originalOf(now), sheet, contextFor(session, rels, from));
  }

  /** Leads to a part of the file that something new relies on. */
  function linkTo(part: string, kind: string, rels: RelationshipBuilder, { writer }: OutputSession): void {
    // When nothing can be carried over, no relationship is added.
    const kept = writer.carry(pkg, part);
    if (kept !== null) rels.list.add(`${NS.rel}/${kind}`, relative(rels.owner, kept));
  }

  // Has to come before the slides are described, since `newLayout` and `slidePart` look up
  // `adopted.names`.
  const adopted = adoptedSheets(
    pkg,
    deck,
    (stem) => {
      const free = freeSheets.get(stem) ?? namesFor(pkg, stem);
      freeSheets.set(stem, free);
      return free();
    },
    (text, sheet, place) => write(sheetXml, text, sheet, place),
  );

  /** The layout that a slide does not lead to yet. */
  function newLayout(slide: Slide): Layout | undefined {
    // Undefined means that the slide's present relationship still holds. An adopted layout is
    // returned in any case, as its part is new; otherwise the part that the slide leads to is
    // compared with the layout's source. A slide on slideLayout2.xml whose layout now comes from
    // slideLayout5.xml gets the latter.
    const layout = deck.layouts.find(({ key }) => key === slide.layout);
    const source = ownPart(slide);
    const old = source === undefined ? undefined : partOf(pkg, source, 'slideLayout');
    return layout && !adopted.names.has(layout.key) && old === layout.source?.part ? undefined : layout;
  }

  // Relies on `hasNewNotes` and `notesNames`, which are constants declared further down, so it
  // can't be called before they are set.
  function slidePart(slide: Slide): DocumentPart {
    const name = names.get(slide.key) ?? '';
    const source = ownPart(slide);
    const layout = newLayout(slide);
    const notes = hasNewNotes(slide) ? notesNames.get(slide.key) : undefined;
    return {
      name,
      ...(source !== undefined && { source }),
      contentType: `${TYPE}.slide+xml`,
      changed: slide.content !== before.get(slide.key)?.content || layout !== undefined || notes !== undefined,
      relates: layout ? ['slideLayout'] : [],
      write: (rels, session) => {
        const from = slide.source;
        // Only a slide that gets a new part from an existing one needs its relationships copied.
        // That copying leaves out the layout and the notes page, which is why both are added
        // below.
        const lost = from && source === undefined ? copyRelationships(from, rels, session) : new Set<string>();
        const adoptedLayout = adopted.names.get(layout?.key ?? '');
        if (adoptedLayout) rels.add(`${NS.rel}/slideLayout`, `/${adoptedLayout}`);
        else if (layout?.source) linkTo(layout.source.part, 'slideLayout', rels, session);
        if (notes) rels.add(`${NS.rel}/notesSlide`, `/${notes}`);
        // A copied or foreign slide starts from its source's text, and one without a source from
        // an empty sheet.
        const text = from?.pkg.text(from.part) ?? emptySheet('sld');
        return removeLinks(write(slideXml, text, slide.content(), { session, rels, ...(from && { from }) }), lost);
      },
    };
  }

  const oldNotes = (slide: Slide) => {
    const part = ownPart(slide);
    return part === undefined ? undefined : partOf(pkg, part, 'notesSlide');
  };
  // Compares the functions without calling them, so notes that were not touched need not be built.
  const isNoted = (slide: Slide) => slide.notes !== before.get(slide.key)?.notes;
  const hasNewNotes = (slide: Slide) => isNoted(slide) && !oldNotes(slide) && slide.notes() !== null;
  // A page that the slide already has keeps its name. Only notes that exist without a page take a
  // free one.
  const notesNames = new Map(
    deck.slides.filter(isNoted).flatMap((slide) => {
      const name = oldNotes(slide) ?? (slide.notes() ? freeNotes() : undefined);
      return name ? [[slide.key, name] as const] : [];
    }),
  );
  const needsMaster = !notesMaster && deck.slides.some(hasNewNotes);

  function notesPart(slide: Slide): DocumentPart[] {
    const name = notesNames.get(slide.key);
    const now = slide.notes();
    if (!name || !now) return [];
    const source = oldNotes(slide);
    const part: DocumentPart = {
      name,
      ...(source !== undefined && { source }),
      contentType: `${TYPE}.notesSlide+xml`,
      changed: true,
      write: (rels, session) => {
        // A page that was in the package already has these relationships. A new one needs its
        // master and the way back to its slide; the slide's link to the page is added in
        // `slidePart`.
        if (!source) {
          if (notesMaster) linkTo(notesMaster, 'notesMaster', rels, session);
          else rels.add(`${NS.rel}/notesMaster`, `/${NOTES_MASTER}`);
          rels.add(`${NS.rel}/slide`, `/${names.get(slide.key) ?? ''}`);
        }
        const from = source === undefined ? undefined : { pkg, part: source };
        const text = (source && pkg.text(source)) || emptySheet('notes');
        return write(sheetXml, text, now, { session, rels, ...(from && { from }) });
      },
    };
    return [part];
  }

  const isSameList =
    deck.slides.length === opened.slides.length && deck.slides.every(({ key }, i) => key === opened.slides[i]?.key);
  // The presentation's own theme is that of its first master.
  const newTheme = deck.masters[0]?.source?.pkg === pkg ? undefined : adopted.masters[0]?.theme;
  // Written again when something that it records differs: the order of slides, the masters, the
  // size or the first number.
  const mainPart: DocumentPart = {
    name: main,
    source: main,
    contentType: format.contentType,
    changed:
      !isSameList ||
      needsMaster ||
      adopted.masters.length > 0 ||
      deck.size !== opened.size ||
      deck.firstNumber !== opened.firstNumber ||
      pkg.type(main) !== format.contentType,
    relates: newTheme === undefined ? [] : ['theme'],
    write: (rels) => {
      if (newTheme !== undefined) rels.add(`${NS.rel}/theme`, `/${newTheme}`);
      const parts = deck.slides.map((slide) => names.get(slide.key) ?? '');
      const master = needsMaster ? rels.add(`${NS.rel}/notesMaster`, `/${NOTES_MASTER}`) : undefined;
      const masters = adopted.masters.map(({ id, part }) => ({
        id,
        rel: rels.add(`${NS.rel}/slideMaster`, `/${part}`),
      }));
      // The link function is passed on rather than called here, so that only slides new to the
      // list get a relationship.
      return mainXml(
        { pkg, main, deck, opened, masters },
        parts,
        (part) => rels.add(`${NS.rel}/slide`, `/${part}`),
        master,
      );
    },
  };
  // Covers sheets that were in the opened deck and have changed. Those without a counterpart there
  // are passed over, and adopted ones come from `adopted.parts`.
  const sheets = [...deck.masters, ...deck.layouts].flatMap(({ key, content, source }): DocumentPart[] => {
    const old = [...opened.masters, ...opened.layouts].find((sheet) => sheet.key === key);
    if (!source || !old || old.content === content) return [];
    return [
      {
        name: source.part,
        source: source.part,
        changed: true,
        write: (rels, session) =>
          write(sheetXml, pkg.text(source.part) ?? '', content(), { session, rels, from: source }),
      },
    ];
  });
  const themes = deck.masters.flatMap(({ key, content, source }): DocumentPart[] => {
    const old = opened.masters.find((master) => master.key === key);
    const part = source && partOf(pkg, source.part, 'theme');
    // The cheap comparison of the content functions comes first; the contents are built only when
    // they differ.
    if (!part || !old || old.content === content || old.content().theme === content().theme) return [];
    const { theme, themeName } = content();
    const writeTheme = () => themePartXml(pkg.text(part) ?? '', theme, themeName);
    return [{ name: part, source: part, changed: true, write: writeTheme }];
  });
  const notes = deck.slides.flatMap(notesPart);
  const parts = [
    mainPart,
    ...deck.slides.map(slidePart),
    ...notes,
    ...sheets,
    ...themes,
    ...adopted.parts,
    ...(needsMaster ? notesMasterParts() : []),
  ];
  return savePackage({ pkg, doc, format, parts, removed });
}

interface MainPart {
  pkg: SourcePackage;
  main: string;
  deck: Deck;
  opened: Deck;
  /** Those that came from another presentation. */
  masters: readonly { id: number; rel: string }[];
}

/** The presentation's own part: its list of slides, and the sections that they stand in. */
function mainXml(
  { pkg, main, deck, opened, masters }: MainPart,
  parts: readonly string[],
  link: (part: string) => string,
  notesMaster: string | undefined,
): string {
  // All edits below hold positions in this original text and are applied together at the end, so
  // none has to allow for the shift that another causes.
  const root = parse(pkg.text(main) ?? '');
  const { text } = placed(root);
  const list = kid(root, 'sldIdLst');
  const items = kids(list, 'sldId');
  const byId = new Map(pkg.rels(main).map((relationship) => [relationship.id, relationship.part]));
  const old = items.map((item) => byId.get(rid(item)));
  // The floor of 255 makes 256 the first id, the lowest that the format allows for a slide. With
  // 256 and 260 in the list, a new slide gets 261.
  let highest = Math.max(255, ...items.map((item) => Number(item.getAttribute('id'))));
  const ids = parts.map((part) => items[old.indexOf(part)]?.getAttribute('id') ?? String(++highest));
  // The place of each slide in the old list, or -1 for a new one.
  const olds = parts.map((part) => old.indexOf(part));
  const relations = namesIn(root, NS.rel) ?? 'r';
  const prefix = root.prefix ? `${root.prefix}:` : '';
  const item = (at: number) => {
    const known = items[olds[at] ?? -1];
    // A known entry is copied as it was written, with whatever else it holds. Calling `link` adds
    // a relationship, so only new slides get that far.
    if (known) return text.slice(placed(known).start, placed(known).end);
    return `<${prefix}sldId id="${ids[at]}" ${relations}:id="${link(parts[at] ?? '')}"/>`;
  };

  const edits: XmlEdit[] = [];
  const indexes = parts.map((_, at) => at);
  // `openEnd` lies just behind the start tag, so two characters back stands the slash of a
  // self-closed list. Such a list has no inside to edit and is replaced as a whole below.
  if (list && placed(list).text[placed(list).openEnd - 2] !== '/') {
    const place = { text, items: items.map(placed), start: placed(list).openEnd };
    edits.push(...replaceItems(place, indexes, olds, item));
  } else {
    // The schema fixes the order of these lists, so a new list of slides goes behind the last of
    // them that is there.
    const before = kid(root, 'handoutMasterIdLst') ?? kid(root, 'notesMasterIdLst') ?? kid(root, 'sldMasterIdLst');
    const written = `<${prefix}sldIdLst>${indexes.map(item).join('')}</${prefix}sldIdLst>`;
    const at = list ? placed(list) : { start: before ? placed(before).end : placed(root).openEnd };
    edits.push({ start: at.start, end: 'end' in at ? at.end : at.start, value: parts.length > 0 ? written : '' });
  }
  const masterList = kid(root, 'sldMasterIdLst');
  if (masterList && masters.length > 0) {
    // New masters go in front of the existing ones, right behind the list's start tag.
    const at = placed(masterList).openEnd;
    const value = masters.map(({ id, rel }) => `<${prefix}sldMasterId id="${id}" ${relations}:id="${rel}"/>`).join('');
    edits.push({ start: at, end: at, value });
  }
  if (notesMaster) {
    // The schema wants the notes master directly after the list of masters.
    const after = kid(root, 'sldMasterIdLst');
    const at = after ? placed(after).end : placed(root).openEnd;
    const value = `<${prefix}notesMasterIdLst><${prefix}notesMasterId ${relations}:id="${notesMaster}"/></${prefix}notesMasterIdLst>`;
    edits.push({ start: at, end: at, value });
  }
  const size = kid(root, 'sldSz');
  if (size && deck.size !== opened.size) {
    // 960 points become 12192000 units, at 12700 to the point. `type` names a preset size, which
    // need not fit the new measures.
    edits.push(...attributeEdits(size, { cx: pt2emu(deck.size.w), cy: pt2emu(deck.size.h), type: null }));
  }
  if (deck.firstNumber !== opened.firstNumber) {
    // 1 is the default of the attribute, so it is not written out.
    edits.push(...attributeEdits(root, { firstSlideNum: deck.firstNumber === 1 ? null : deck.firstNumber }));
  }
  edits.push(
    ...sectionEdits(
      root,
      items.map((known) => known.getAttribute('id') ?? ''),
      ids,
    ),
  );
  return patch(text, edits);
}

/** The prefix that an element has for a namespace. */
const namesIn = (element: XmlElement, namespace: string): string | undefined =>
  element.attributes.find(({ prefix, value }) => prefix === 'xmlns' && value === namespace)?.localName;

/** Sections list all slides by number. A new slide belongs to the section of the one before it. */
function sectionEdits(root: XmlElement, before: readonly string[], after: readonly string[]): XmlEdit[] {
  // Sections stand in an extension with a namespace of its own, hence the search by local name
  // alone.
  const lists = root.getElementsByTagNameNS('*', 'section').flatMap((section) => kid(section, 'sldIdLst') ?? []);
  if (lists.length === 0) return [];
  const sectionOf = new Map(
    lists.flatMap((list, at) => kids(list, 'sldId').map((item) => [item.getAttribute('id'), at])),
  );
  const members = lists.map((): string[] => []);
  // Starts at 0, so a new slide at the very front joins the first section. With sections 256, 257
  // and 258, 259, the order 256, 257, 258, 261, 259 puts 261 in the second.
  let current = 0;
  for (const id of after) {
    current = sectionOf.get(id) ?? current;
    members[current]?.push(id);
  }
  const isSame = String(before) === String(after);
  return lists.flatMap((list, at): XmlEdit[] => {
    const old = kids(list, 'sldId').map((item) => item.getAttribute('id'));
    if (isSame || String(old) === String(members[at])) return [];
    const name = list.nodeName;
    // Taking the name from the list keeps its prefix, so `p14:sldIdLst` gives `p14:sldId`.
    const item = name.replace('sldIdLst', 'sldId');
    const value = `<${name}>${(members[at] ?? []).map((id) => `<${item} id="${id}"/>`).join('')}</${name}>`;
    return [{ ...placed(list), value }];
  });
}
