/*
 * Turns a presentation package into a `Deck` by following relationships from the main part.
 * Masters come first, then the layouts that each master lists, then the slides, because a slide
 * looks up its layout and master among those already found. Names and types of layouts are read at
 * once, while most contents wait inside `once`. When a content is needed, it pulls in what lies
 * behind it: a slide its layout and master, a layout its master.
 */
import { uid } from '../../suite/core/data.ts';
import type { Theme } from '../../suite/drawing/model.ts';
import { at, emu, kid, num, rid } from '../../suite/drawing/read/elements.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import { tableStyles } from '../../suite/drawing/read/table.ts';
import { listStyle } from '../../suite/drawing/read/text.ts';
import { readTheme } from '../../suite/drawing/read/theme.ts';
import { relationshipType } from '../../suite/package/relationships.ts';
import type { SourcePackage } from '../../suite/package/source-package.ts';
import type { XmlElement } from '../../suite/package/xml-tree.ts';
import { type Deck, type Layout, type Master, once, type Size, type Slide, type TableStyles } from '../model/deck.ts';
import { layoutModel, masterModel, themeOn } from '../model/inheritance.ts';
import { readShowSettings } from './show-settings.ts';
import { readMaster, readSheet, readSlide } from './sheets.ts';

/** The part of a kind that another one leads to. */
export function partOf(pkg: SourcePackage, owner: string, kind: string): string | undefined {
  // The slash makes the last segment of the type match whole, so "theme" is not found in a type
  // that ends in "/xtheme". A relationship to a part that the package lacks is passed over, and
  // the search goes on.
  return pkg.rels(owner).find(({ type, part }) => relationshipType(type)?.endsWith(`/${kind}`) && pkg.has(part ?? ''))
    ?.part;
}

const rootOf = (pkg: SourcePackage, part: string): XmlElement => parse(pkg.text(part) ?? '');

/** The parts that a list of an owner names by relationships. What is missing is left out. */
function partsIn(pkg: SourcePackage, owner: string, list: XmlElement | null): string[] {
  const relationships = new Map(pkg.rels(owner).map((relationship) => [relationship.id, relationship.part]));
  // The list sets the order, not the relationships. With ids a, b, c in the list and no
  // relationship for b, the parts of a and c come out in that order.
  const parts = (list?.children ?? []).flatMap((item) => relationships.get(rid(item)) ?? []);
  // A relationship may still name a part that the package doesn't hold.
  return parts.filter((part) => pkg.has(part));
}

const size = (element: XmlElement | null, dflt: Size): Size => {
  const [w, h] = [emu(at(element, 'cx')), emu(at(element, 'cy'))];
  // Both sides must be positive, or the default is taken whole; a good width is never paired with
  // a default height.
  return w > 0 && h > 0 ? { w, h } : dflt;
};

/** The theme of a part, as its file has it. */
function themeFor(pkg: SourcePackage, owner: string): { theme: Theme; themeName: string } {
  const part = partOf(pkg, owner, 'theme');
  if (!part) return { theme: { colors: {} }, themeName: '' };
  const root = rootOf(pkg, part);
  return { theme: readTheme(root), themeName: at(root, 'name') ?? '' };
}

/** A presentation as its file has it. Slides, layouts and masters are read when they are first needed. */
export function readDeck(pkg: SourcePackage): Deck {
  const main = pkg.main ?? '';
  const root = rootOf(pkg, main);
  const masters = partsIn(pkg, main, kid(root, 'sldMasterIdLst')).map((part) => master(pkg, part));
  const layouts = masters.flatMap((own) => layoutsOf(pkg, own));
  const slides = partsIn(pkg, main, kid(root, 'sldIdLst')).map((part) => slide(pkg, part, masters, layouts));
  // Reads the first master right away, because the default text styles below need its theme. It is
  // undefined when there are no masters, and the styles are then read without a theme.
  const base = masters[0]?.content().theme;
  return {
    size: size(kid(root, 'sldSz'), { w: 720, h: 540 }),
    notesSize: size(kid(root, 'notesSz'), { w: 540, h: 720 }),
    firstNumber: num(root, 'firstSlideNum', 1),
    slides,
    layouts,
    masters,
    textStyles: listStyle(kid(root, 'defaultTextStyle'), base && { theme: base }) ?? [],
    tableStyles: once(() => readTableStyles(pkg, main, base)),
    show: once(() => readShowSettings(pkg, { part: main, root }, partOf(pkg, main, 'presProps'))),
  };
}

function readTableStyles(pkg: SourcePackage, main: string, theme: Theme | undefined): TableStyles {
  const part = partOf(pkg, main, 'tableStyles');
  if (!part) return { styles: {} };
  const root = rootOf(pkg, part);
  const standard = at(root, 'def');
  return {
    styles: Object.fromEntries(tableStyles(root, theme && { theme })),
    ...(standard && { standard }),
  };
}

function master(pkg: SourcePackage, part: string): Master {
  // The part is parsed inside `once`, so listing the masters doesn't read their contents.
  const content = once(() => readMaster({ pkg, part, root: rootOf(pkg, part), ...themeFor(pkg, part) }));
  return { key: part, content, source: { pkg, part } };
}

function layoutsOf(pkg: SourcePackage, { key, content }: Master): Layout[] {
  const list = kid(rootOf(pkg, key), 'sldLayoutIdLst');
  return partsIn(pkg, key, list).map((part): Layout => {
    // Parsed at once for the name and type, which choosing a layout needs; the content below uses
    // the same tree later.
    const root = rootOf(pkg, part);
    const type = at(root, 'type');
    return {
      key: part,
      name: at(kid(root, 'cSld'), 'name') ?? '',
      ...(type && { type }),
      master: key,
      content: once(() => {
        // The master gives both the theme and the models for the layout's placeholders, so its
        // content has to be there first.
        const behind = content();
        return readSheet({ pkg, part, root, theme: behind.theme, model: (held) => masterModel(behind, held) });
      }),
      source: { pkg, part },
    };
  });
}

function slide(pkg: SourcePackage, part: string, masters: readonly Master[], layouts: readonly Layout[]): Slide {
  // A slide whose layout can't be found goes by the first one. Without any layouts the key is
  // empty and no master is found either.
  const layout = layouts.find(({ key }) => key === partOf(pkg, part, 'slideLayout')) ?? layouts[0];
  // The master is reached through the layout, so a slide on the fallback layout gets the master of
  // that one.
  const behind = masters.find(({ key }) => key === layout?.master);
  return {
    key: uid('s'),
    layout: layout?.key ?? '',
    content: once(() => {
      const [near, far] = [layout?.content(), behind?.content()];
      const root = rootOf(pkg, part);
      return readSlide({
        pkg,
        part,
        root,
        ...(far && { theme: themeOn(far.theme, near?.colorMap) }),
        // The layout's model wins; the master is asked only when the layout has none for the
        // placeholder.
        model: (held) => layoutModel(near, held) ?? masterModel(far, held),
      });
    }),
    notes: once(() => {
      const notes = partOf(pkg, part, 'notesSlide');
      if (!notes) return null;
      const above = partOf(pkg, notes, 'notesMaster');
      // Notes take their theme from the notes master, not from the slide's master, and are read
      // without a model for placeholders.
      const [noted, { theme }] = [rootOf(pkg, notes), themeFor(pkg, above ?? '')];
      return readSheet({ pkg, part: notes, root: noted, theme });
    }),
    source: { pkg, part },
  };
}
