import type { XmlElement } from '../package/xml-tree.ts';
import type { PartPlace } from '../source/origins.ts';
import type { Adjustments, CustomGeometry, TextRect } from './geometry/types.ts';

/**
 * Drawing objects as all three apps have them. Lengths are in points, angles in degrees, shares from 0 to 1. Records are
 * never changed: an edit makes a new one, and the link to what was read (`source/origins.ts`) tells the two apart.
 */

/** A colour as it shows, with what the document says where that is a theme's colour. */
export interface Color {
  /** "#" and six digits. */
  c: string;
  /** Opacity. */
  a: number;
  /** The name of a theme's colour with its changes, so that the object follows the theme. */
  ref?: ColorRef;
}

export interface ColorRef {
  /** As "accent1". */
  scheme: string;
  mods?: { name: string; val: number }[];
}

export interface GradientStop extends Color {
  p: number;
}

export type Fill =
  | { t: 'none' }
  | ({ t: 'solid' } & Color)
  | {
      t: 'grad';
      stops: GradientStop[];
      ang: number;
      path: 'lin' | 'circle' | 'rect' | 'shape';
      /** Where a path's last colour lies, as shares cut off at each side; the middle when absent. */
      focus?: Sides;
    }
  | {
      t: 'img';
      media: string;
      tile: boolean;
      a: number;
      crop?: Sides;
      /** How the tiles lie, where they are not as large as the picture and in rows from the upper left corner. */
      tiling?: Tiling;
      /** Where one that is stretched ends, as shares from each side of the area; beyond it where they are negative. */
      inset?: Sides;
    }
  | { t: 'patt'; prst: string; fg: string; bg: string; fgRef?: ColorRef; bgRef?: ColorRef };

export interface Tiling {
  /** By how much the tiles are moved, in points. */
  x: number;
  y: number;
  /** Their size as shares of the picture's. */
  w: number;
  h: number;
  /** The corner or side of the area that the first one lies at, as "tl", "ctr" or "b". */
  align: string;
  /** The directions in which every other one is mirrored. */
  flip: 'none' | 'x' | 'y' | 'xy';
}

export interface Sides {
  l: number;
  t: number;
  r: number;
  b: number;
}

export interface LineEnd {
  type: string;
  w: string;
  len: string;
}

export type Line =
  | { t: 'none'; w: number }
  | {
      t?: undefined;
      c: string;
      a?: number;
      ref?: ColorRef;
      w: number;
      /** A preset name, as "dash". */
      dash: string;
      /** A pattern of the document's own: dashes and gaps in turn, as multiples of the width. */
      dashes?: number[];
      /** Which ends dashes and the line itself have: "rnd", "sq" or "flat". */
      cap?: string;
      join?: 'round' | 'bevel' | 'miter';
      cmpd?: string;
      head?: LineEnd;
      tail?: LineEnd;
    };

export interface Shadow {
  c: string;
  a: number;
  ref?: ColorRef;
  dx: number;
  dy: number;
  blur: number;
}

/** What an object takes from the theme's styles where it sets nothing itself. */
export interface StyleRefs {
  fill?: Fill;
  line?: Line;
  shadow?: Shadow;
  fontColor?: string;
  fontRef?: ColorRef;
  /** Whether text is in the theme's font for headings or in that for text. */
  font?: 'major' | 'minor';
}

export interface Placement {
  x: number;
  y: number;
  w: number;
  h: number;
  /** Clockwise. */
  rot?: number;
  flipH?: boolean;
  flipV?: boolean;
}

export interface Link {
  /** An address outside the document. */
  url?: string;
  /** A place in it: another part, or a named action. */
  part?: string;
  action?: string;
  tip?: string;
  /** What is heard as it is followed. */
  sound?: { media: string; name?: string };
  /** Other sounds end with it. */
  endsSounds?: boolean;
}

interface ObjectBase extends Placement {
  /** A whole number as text: unique in its drawing, and the same after a save. */
  id: string;
  name: string;
  /** For those who can't see it. */
  alt?: string;
  hidden?: boolean;
  link?: Link;
  /** Followed as soon as the pointer is over it, in a show. */
  hover?: Link;
  placeholder?: Placeholder;
  /** Set while a placeholder stands where its layout has it. */
  placed?: 'by-layout';
}

export interface Shape extends ObjectBase {
  kind: 'shape';
  geom: string;
  adj?: Adjustments;
  path?: CustomGeometry;
  fill?: Fill;
  line?: Line;
  shadow?: Shadow | null;
  style?: StyleRefs;
  text?: TextBody;
  /** The text's place, where the file has one of its own. */
  txRect?: TextRect;
  /** A text box rather than a shape that holds text. */
  textBox?: boolean;
  /** The text of a word processor's text box, which that app reads, paints and writes itself. */
  content?: unknown;
}

/** The type and number by which a slide's object finds its model in the layout. */
export interface Placeholder {
  type: string;
  idx?: number;
}

export interface Picture extends ObjectBase {
  kind: 'picture';
  /** In the page's media registry. */
  media: string;
  /** The shares cut off at each side; negative where there is room around the picture. */
  crop?: Sides;
  geom: string;
  adj?: Adjustments;
  path?: CustomGeometry;
  fill?: Fill;
  line?: Line;
  shadow?: Shadow | null;
  style?: StyleRefs;
  /** Opacity. */
  a?: number;
  effect?: PictureEffect;
  /** A film or a sound that the picture stands for. */
  plays?: { media: string; type: 'video' | 'audio' };
}

/** How a picture's colours are shown. Brightness and contrast run from -1 to 1. */
export interface PictureEffect {
  gray?: boolean;
  /** Black and white, parted at this share. */
  threshold?: number;
  bright?: number;
  contrast?: number;
  /** This colour is transparent. */
  clear?: string;
}

export interface Connector extends ObjectBase {
  kind: 'connector';
  geom: string;
  adj?: Adjustments;
  line?: Line;
  shadow?: Shadow | null;
  style?: StyleRefs;
  /** The objects that the ends are tied to, with the number of the connection site. */
  from?: Tie;
  to?: Tie;
}

export interface Tie {
  id: string;
  site: number;
}

export interface Group extends ObjectBase {
  kind: 'group';
  /** The space in which the members' places count. */
  inner: { x: number; y: number; w: number; h: number };
  items: DrawingObject[];
  fill?: Fill;
}

export interface ChartObject extends ObjectBase {
  kind: 'chart';
  /** The part that holds it; empty for a new one. */
  part: string;
  /** The chart itself once it has been edited, as `charts/` has it. */
  chart?: unknown;
  /** The package that has the part, of a chart that was copied from another document. */
  source?: string;
}

export interface TableObject extends ObjectBase {
  kind: 'table';
  table: Table;
}

/** What the app does not edit: it shows the drawing or the picture that the file holds for it, and keeps the rest. */
export interface KeptObject extends ObjectBase {
  kind: 'kept';
  what: 'diagram' | 'object' | 'ink' | 'other';
  items?: DrawingObject[];
  media?: string;
}

export type DrawingObject = Shape | Picture | Connector | Group | ChartObject | TableObject | KeptObject;

/* ------------------------------------------------------------------- text */

export interface TextBody {
  /** Space between the shape's text rectangle and its text. */
  insets?: Partial<Sides>;
  anchor?: 't' | 'ctr' | 'b';
  /** The text as a whole stands in the middle, however its paragraphs are aligned. */
  center?: boolean;
  wrap?: boolean;
  /** As "vert" or "eaVert". */
  vert?: string;
  /** The text shrinks to fit, or the shape grows; `scale` and `spacing` are what the file says of the former. */
  fit?: { t: 'none' } | { t: 'shape' } | { t: 'text'; scale: number; spacing: number };
  columns?: number;
  columnGap?: number;
  /** Clockwise, beyond the shape's own turn. */
  rot?: number;
  styles?: ListStyle;
  paragraphs: Paragraph[];
}

/** How paragraphs look by their level, from 0 to 8. */
export type ListStyle = readonly (LevelStyle | undefined)[];

export interface LevelStyle {
  paragraph: ParagraphProps;
  run: RunProps;
}

/** Only what is set here itself; the rest comes from the shape's styles. */
export interface ParagraphProps {
  /** 0 is the first. */
  level?: number;
  align?: 'l' | 'ctr' | 'r' | 'just' | 'dist';
  rtl?: boolean;
  marginLeft?: number;
  marginRight?: number;
  indent?: number;
  tabs?: { at: number; align: string }[];
  /** A share of the line's height, or points. */
  lineSpacing?: { share: number } | { points: number };
  before?: { share: number } | { points: number };
  after?: { share: number } | { points: number };
  bullet?: Bullet;
  /** Of bullets; "text" is that of the paragraph's text. */
  bulletFont?: string;
  bulletColor?: Color | 'text';
  bulletSize?: { share: number } | { points: number };
}

export type Bullet =
  | { t: 'none' }
  | { t: 'char'; char: string }
  /** `form` as "arabicPeriod". */
  | { t: 'number'; form: string; start?: number }
  | { t: 'picture'; media: string };

export interface RunProps {
  /** A font's name, or "+mn-lt" and the like for one of the theme's. */
  font?: string;
  fontEA?: string;
  fontSym?: string;
  /** Points. */
  sz?: number;
  b?: boolean;
  i?: boolean;
  /** A preset name, as "sng". */
  u?: string;
  strike?: string;
  /** Above the line when positive, in shares of the size. */
  baseline?: number;
  spacing?: number;
  caps?: 'none' | 'small' | 'all';
  fill?: Fill;
  highlight?: Color;
  link?: Link;
  hover?: Link;
  lang?: string;
}

export interface Run {
  text: string;
  props: RunProps;
  /** Text that the app works out, as a slide's number: its type. */
  field?: string;
  /** A line break within the paragraph. */
  br?: true;
  /** An equation or the like, which is shown as text and kept whole. */
  kept?: true;
}

export interface Paragraph {
  props: ParagraphProps;
  runs: Run[];
  /** How text typed into an empty paragraph looks. */
  endProps?: RunProps;
}

/* ------------------------------------------------------------------ tables */

export interface Table {
  columns: number[];
  rows: TableRow[];
  /** Which parts the table's style treats on their own. */
  bands: {
    firstRow?: boolean;
    lastRow?: boolean;
    firstCol?: boolean;
    lastCol?: boolean;
    rows?: boolean;
    cols?: boolean;
  };
  style?: string;
  /** Of a table that runs from right to left. */
  rtl?: boolean;
}

export interface TableRow {
  h: number;
  cells: TableCell[];
}

export interface TableCell {
  text: TextBody;
  fill?: Fill;
  borders?: { l?: Line; t?: Line; r?: Line; b?: Line; down?: Line; up?: Line };
  /** How many columns and rows it takes. */
  cols?: number;
  rows?: number;
  /** Hidden under a cell beside it, above it, or both. */
  merged?: 'h' | 'v' | 'both';
}

/** What a table's style says of one of its parts. */
export interface TablePartStyle {
  fill?: Fill;
  borders?: { l?: Line; t?: Line; r?: Line; b?: Line; insideH?: Line; insideV?: Line };
  text?: RunProps;
}

export type TablePart =
  | 'wholeTbl'
  | 'band1H'
  | 'band2H'
  | 'band1V'
  | 'band2V'
  | 'firstRow'
  | 'lastRow'
  | 'firstCol'
  | 'lastCol'
  | 'nwCell'
  | 'neCell'
  | 'swCell'
  | 'seCell';

export type TableStyle = Partial<Record<TablePart, TablePartStyle>>;

/* ----------------------------------------------------------------- context */

export interface Theme {
  /** By name, as "accent1". Names that a page maps for itself, as "tx1" and "bg1", may be among them. */
  colors: Readonly<Record<string, string>>;
  fonts?: ThemeFonts;
  /** The lists of fills, lines and effects that styles name by number. */
  styles?: ThemeStyles;
}

export interface ThemeFonts {
  major: string;
  minor: string;
  majorEA?: string;
  minorEA?: string;
}

export interface ThemeStyles {
  fills: readonly XmlElement[];
  backgrounds: readonly XmlElement[];
  lines: readonly XmlElement[];
  effects: readonly XmlElement[];
}

/** What reading a drawing needs from the document around it. */
export interface DrawingContext {
  theme?: Theme;
  /** The colour that a style is applied with. */
  phClr?: string;
  phRef?: ColorRef;
  /** The registry's id of the picture, sound or film that a relationship leads to. */
  media?: (relationshipId: string) => string | null | undefined;
  groupFill?: Fill;
  /** The address or part that a relationship leads to. */
  target?: (relationshipId: string) => { url?: string; part?: string } | null;
  /** The drawing that the file holds for a diagram, by the relationship to its data. */
  diagram?: (relationshipId: string) => { root: XmlElement; context: DrawingContext } | null;
  /** The layout's model of a placeholder. */
  model?: (placeholder: Placeholder) => Shape | Picture | undefined;
  /** What the word processor makes of a text box's content. */
  content?: (element: XmlElement) => unknown;
  /** Where the drawing stands, so that its objects can be copied to other places. */
  from?: PartPlace;
}
