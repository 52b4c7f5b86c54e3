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
  readonly show: () => ShowSettings;
}

/** How the file wants its show to run. */
export interface ShowSettings {
  /** The parts of the slides of each custom show, by its id. */
  readonly customShows: ReadonlyMap<string, readonly string[]>;
  /** The first and the last slide to show, counted from 1. */
  readonly range?: readonly [first: number, last: number];
  /** The custom show that is shown in place of all slides. */
  readonly custom?: string;
  /** Set for a show without a speaker: the milliseconds after which an abandoned one begins anew. */
  readonly restart?: number;
  /** Set for a show that leaves the rest of the screen alone. */
  readonly inWindow?: true;
  /** Begins anew after the last slide. */
  readonly loops: boolean;
  /** Slides go on by themselves when their time is over. */
  readonly byTime: boolean;
  readonly isAnimated: boolean;
  readonly isNarrated: boolean;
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
  /** The names of colours that this sheet maps otherwise than its master, or than its own file, as "bg1" to "dk1". */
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

/** The slide that a link leads to, by its key or by the part that it was read from. A copy is another slide. */
export const slideOfLink = (slides: readonly Slide[], part: string | undefined): Slide | undefined =>
  part === undefined
    ? undefined
    : slides.find(({ key, source, isCopy }) => key === part || (!isCopy && source?.part === part));

export const layoutOf = (deck: Deck, { layout }: Slide): Layout | undefined =>
  deck.layouts.find(({ key }) => key === layout);

export const masterOf = (deck: Deck, layout: Layout | undefined): Master | undefined =>
  deck.masters.find(({ key }) => key === layout?.master) ?? deck.masters[0];
