import type { DrawingObject, Fill, ListStyle, TableStyle, Theme } from '../../suite/drawing/model.ts';
import type { PartPlace } from '../../suite/source/origins.ts';

/**
 * A presentation. Its records are never changed: an edit makes new ones, which share all that stayed as it was. So undo
 * costs nothing, and a save knows what to write. Lengths are in points.
 */
export interface Deck {
  readonly size: Size;
  readonly notesSize: Size;
  /** The number on the first slide. */
  readonly firstNumber: number;
  readonly slides: readonly Slide[];
  readonly layouts: readonly Layout[];
  readonly masters: readonly Master[];
  /** How text looks that neither a placeholder's master nor the text itself says anything of. */
  readonly textStyles: ListStyle;
  readonly tableStyles: () => TableStyles;
}

export interface Size {
  readonly w: number;
  readonly h: number;
}

export interface TableStyles {
  readonly styles: Readonly<Record<string, TableStyle>>;
  /** That of new tables. */
  readonly standard?: string;
}

/** What a slide, a layout and a master have alike: objects on a ground. It holds only what it sets itself. */
export interface Sheet {
  readonly objects: readonly DrawingObject[];
  /** Absent where the ground of the sheet behind shows. */
  readonly background?: Background;
  /** Set where the objects of the sheets behind don't show. */
  readonly covers?: true;
  /** The names of colours that this sheet maps otherwise than its master, as "bg1" to "dk1". */
  readonly colorMap?: Readonly<Record<string, string>>;
}

export interface Background {
  readonly fill: Fill;
}

export interface Slide {
  /** The same through all edits, and of no other slide of the window. */
  readonly key: string;
  readonly layout: string;
  /** Read when it is first asked for. A slide with the same function here shows the same. */
  readonly content: () => SlideSheet;
  /** The page of the speaker's notes; null for a slide without one. */
  readonly notes: () => Sheet | null;
  /** Where the slide was read, or that which it is a copy of. */
  readonly source?: PartPlace;
  readonly isCopy?: true;
}

export interface SlideSheet extends Sheet {
  readonly hidden?: true;
  readonly transition?: KeptXml;
  /** The tree of its animations. */
  readonly timing?: KeptXml;
}

/** What the file says of something, as text that can be parsed by itself. An edit makes a new record. */
export interface KeptXml {
  readonly xml: string;
}

export interface Layout {
  readonly key: string;
  readonly name: string;
  /** As "titleOnly". */
  readonly type?: string;
  readonly master: string;
  readonly content: () => Sheet;
  readonly source?: PartPlace;
}

export interface Master {
  readonly key: string;
  readonly content: () => MasterSheet;
  readonly source?: PartPlace;
}

export interface MasterSheet extends Sheet {
  /** Its colours have the names that this master gives them, too. */
  readonly theme: Theme;
  readonly themeName: string;
  /** How the text of its placeholders looks. */
  readonly titles: ListStyle;
  readonly bodies: ListStyle;
  readonly others: ListStyle;
}

/** Reads something when it is first asked for. */
export function once<T>(read: () => T): () => T {
  let known: { value: T } | undefined;
  return () => {
    known ??= { value: read() };
    return known.value;
  };
}

export const slideAt = (deck: Deck, key: string): Slide | undefined => deck.slides.find((slide) => slide.key === key);

export const layoutOf = (deck: Deck, { layout }: Slide): Layout | undefined =>
  deck.layouts.find(({ key }) => key === layout);

export const masterOf = (deck: Deck, layout: Layout | undefined): Master | undefined =>
  deck.masters.find(({ key }) => key === layout?.master) ?? deck.masters[0];
