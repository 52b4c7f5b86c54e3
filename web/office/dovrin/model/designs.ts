/*
 * Keeps a table of ready-made designs and puts a design or a background fill on a deck. The
 * functions hand back a changed deck and leave the masters and layouts of the one they were given
 * as they are. A design is written to a master alone, through changeMaster. A background can sit
 * on a slide, a layout or a master, and the nearest one shows, so setMasterBackground also clears
 * the master's layouts and slides, whose own grounds would hide the new fill.
 */
import type { Fill, Theme } from '../../suite/drawing/model.ts';
import { kid } from '../../suite/drawing/read/elements.ts';
import { parse } from '../../suite/drawing/read/parse.ts';
import { mapTheme } from '../../suite/drawing/read/theme.ts';
import { editedFrom } from '../../suite/source/origins.ts';
import { changeSheet } from './changes.ts';
import type { Deck, Master, MasterSheet, Sheet } from './deck.ts';
import { themeOn } from './inheritance.ts';

/**
 * Names that sheets use for colours, each with the theme slot it is read from by themeOn. With
 * "Clear", bg1 reads lt1 and gives #FFFFFF; with "Night", which takes the map below, bg1 reads dk1
 * and gives #16202C.
 */
const LIGHT = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' };
/** "dk1" stays the dark colour and "lt1" the light one here, as the usual styles of tables and shapes rely on it. */
const DARK: typeof LIGHT = { bg1: 'dk1', tx1: 'lt1', bg2: 'dk2', tx2: 'lt2' };
/**
 * These must match names in DESIGNS to the letter: a design that is not listed here gets the light
 * map.
 */
const ON_DARK: ReadonlySet<string> = new Set(['Night', 'Board']);

/** Colours and fonts that go together. */
export interface Design {
  name: string;
  colors: Readonly<Record<string, string>>;
  /** Which of them are the ground and the text. */
  colorMap: Readonly<typeof LIGHT>;
  major: string;
  minor: string;
}

/**
 * The order counts, as the colours of a design are paired with these by position: in "Clear",
 * 1F2933 becomes dk1 and 2F6FB0, the fifth, accent1.
 */
const SLOTS = 'dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink'.split(' ');

export const DESIGNS: readonly Design[] = (
  [
    [
      'Clear',
      'Calibri',
      'Calibri',
      '1F2933 FFFFFF 24425C EEF2F6 2F6FB0 E07A3F 3E9B7C D9A441 7B68B5 C2556B 2563B0 7B5AA6',
    ],
    [
      'Harbour',
      'Georgia',
      'Calibri',
      '12263A FFFFFF 0B4F6C E8F1F5 01718F F2A541 5B8E7D C8553D 7A6C9D 3A506B 01718F 6B5B95',
    ],
    [
      'Forest',
      'Cambria',
      'Calibri',
      '1E2B22 FFFFFF 2F4F3A F1F5EC 4C8C4A C9A227 7A9E7E A65E2E 5B7B9A 8C5E58 2E7D5B 7A6A4F',
    ],
    [
      'Clay',
      'Georgia',
      'Georgia',
      '33261F FFFBF5 6B4226 F6EBDD B5563A D9973D 7D8C5C 4F7C82 8E5572 A67C52 A4472D 7B5A6B',
    ],
    ['Ink', 'Arial', 'Arial', '111111 FFFFFF 333333 F2F2F2 222222 D7263D 6C757D 1B998B F46036 2E294E C01F35 5B5675'],
    [
      'Plum',
      'Calibri',
      'Calibri',
      '2A1B3D FFFFFF 44318D F3EFF9 7A4FBF E98074 3FA7A0 F0B354 A64AC9 5D6DC3 6A3FB5 96558F',
    ],
    [
      'Night',
      'Calibri',
      'Calibri',
      '16202C F3F6FA 223144 C9D6E4 2F86C9 FFB454 6BCB9A F2777A B79CED 8FD3E8 8CC4F0 C3A6E8',
    ],
    [
      'Board',
      'Cambria',
      'Calibri',
      '1F3B33 F7F5EC 2B4D43 DCE8D8 AD7F25 8FCB9B F29E7A 9CC9E3 E3B7D3 CFE08A F2D16B D8C3E8',
    ],
  ] as const
).map(([name, major, minor, colors]) => ({
  name,
  major,
  minor,
  colors: Object.fromEntries(colors.split(' ').map((color, i) => [SLOTS[i] ?? '', `#${color}`])),
  colorMap: ON_DARK.has(name) ? DARK : LIGHT,
}));

/** A design as the page calls it. Names of other themes are the document's own. */
export const designLabel = (name: string): string =>
  DESIGNS.some((design) => design.name === name) ? `${name}|design` : name;

/**
 * The new content is worked out once, here, so later calls of content() return the same object.
 * With a key that no master has, the masters stay as they were.
 */
function changeMaster(deck: Deck, key: string, change: (sheet: MasterSheet) => MasterSheet): Deck {
  const masters = deck.masters.map((master): Master => {
    if (master.key !== key) return master;
    const before = master.content();
    const after = editedFrom(change(before), before);
    return { ...master, content: () => after };
  });
  return { ...deck, masters };
}

/** Gives a master, and with it its layouts and slides, other colours and fonts. */
export function applyDesign(deck: Deck, { key, source }: Master, design: Design): Deck {
  const { name, colors, colorMap, major, minor } = design;
  // A master without a source has no map of its own to pass on, so mapping is then undefined.
  const mapping = source && kid(parse(source.pkg.text(source.part) ?? ''), 'clrMap');
  return changeMaster(deck, key, (sheet) => {
    const { theme } = sheet;
    // The old values are spread first, so colours and fonts that the design doesn't name survive.
    const next: Theme = {
      ...theme,
      colors: { ...theme.colors, ...colors },
      fonts: { ...theme.fonts, major, minor },
    };
    // themeOn has to come last: it reads dk1, lt1 and the like from the finished theme and
    // overwrites bg1, tx1, bg2 and tx2 with the design's choice.
    return { ...sheet, theme: themeOn(mapTheme(next, mapping), colorMap), themeName: name, colorMap };
  });
}

function withoutGround<S extends Sheet>(sheet: S): S {
  const { background: _, ...rest } = sheet;
  return rest as S;
}

/** Gives slides a ground of their own; null shows again what lies behind. */
export function setBackground(deck: Deck, keys: ReadonlySet<string>, fill: Fill | null): Deck {
  return deck.slides
    .filter(({ key }) => keys.has(key))
    .reduce((changed, { key }) => {
      // With null, a slide that has no ground of its own gets back the very same sheet.
      return changeSheet(changed, key, (sheet) =>
        fill ? { ...sheet, background: { fill } } : sheet.background ? withoutGround(sheet) : sheet,
      );
    }, deck);
}

/** Gives all slides of a master the same ground, those to come as well. */
export function setMasterBackground(deck: Deck, { key }: Master, fill: Fill): Deck {
  const layouts = deck.layouts.map((layout) => {
    if (layout.master !== key) return layout;
    const before = layout.content();
    if (!before.background) return layout;
    const after = editedFrom(withoutGround(before), before);
    return { ...layout, content: () => after };
  });
  // Slides name only their layout, so those of this master are found by way of its layouts' keys.
  const own = new Set(layouts.filter(({ master }) => master === key).map((layout) => layout.key));
  const slides = new Set(deck.slides.filter(({ layout }) => own.has(layout)).map((slide) => slide.key));
  const grounded = changeMaster({ ...deck, layouts }, key, (sheet) => ({ ...sheet, background: { fill } }));
  // This builds on the deck that already has the new layouts and master; starting from the
  // original would lose both.
  return setBackground(grounded, slides, null);
}
