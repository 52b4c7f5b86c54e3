import type { Adjustments, CustomGeometry } from './geometry/types.ts';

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
  | { t: 'grad'; stops: GradientStop[]; ang: number; path: 'lin' | 'circle' | 'rect' | 'shape' }
  | { t: 'img'; media: string; tile: boolean; a: number }
  | { t: 'patt'; prst: string; fg: string; bg: string };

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
      cmpd?: string;
      head?: LineEnd;
      tail?: LineEnd;
    };

export interface Shadow {
  c: string;
  a: number;
  dx: number;
  dy: number;
  blur: number;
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
}

interface ObjectBase extends Placement {
  /** Unique in its drawing, and the same after a save. */
  id: string;
  name: string;
  /** For those who can't see it. */
  alt?: string;
  hidden?: boolean;
  link?: Link;
}

export interface Shape extends ObjectBase {
  kind: 'shape';
  geom: string;
  adj?: Adjustments;
  path?: CustomGeometry;
  fill?: Fill;
  line?: Line;
  shadow?: Shadow;
  text?: TextBody;
  /** A text box rather than a shape that holds text. */
  textBox?: boolean;
  /** What a presentation's layout gives it: the type and number of its placeholder. */
  placeholder?: { type: string; idx?: number };
}

export interface Picture extends ObjectBase {
  kind: 'picture';
  /** In the page's media registry. */
  media: string;
  /** The shares cut off at each side. */
  crop?: { l: number; t: number; r: number; b: number };
  geom: string;
  adj?: Adjustments;
  line?: Line;
  shadow?: Shadow;
  /** Opacity. */
  a?: number;
  /** A film or a sound that the picture stands for. */
  plays?: { media: string; type: 'video' | 'audio' };
}

export interface Connector extends ObjectBase {
  kind: 'connector';
  geom: string;
  adj?: Adjustments;
  line?: Line;
  shadow?: Shadow;
  /** The objects that the ends are tied to, with the number of the connection site. */
  from?: { id: string; site: number };
  to?: { id: string; site: number };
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
  /** The part that holds it. */
  part: string;
}

export interface TableObject extends ObjectBase {
  kind: 'table';
  table: Table;
}

/** What the app does not edit: it shows the drawing or the picture that the file holds for it, and keeps the rest. */
export interface KeptObject extends ObjectBase {
  kind: 'kept';
  /** As "diagram", "object" or "equation". */
  what: string;
  items?: DrawingObject[];
  media?: string;
}

export type DrawingObject = Shape | Picture | Connector | Group | ChartObject | TableObject | KeptObject;

/* ------------------------------------------------------------------- text */

export interface TextBody {
  /** Space between the shape's text rectangle and its text. */
  insets?: { l: number; t: number; r: number; b: number };
  anchor?: 't' | 'ctr' | 'b';
  wrap?: boolean;
  /** As "vert" or "eaVert". */
  vert?: string;
  /** The text shrinks to fit, or the shape grows; `scale` and `spacing` are what the file says of the former. */
  fit?: { t: 'none' } | { t: 'shape' } | { t: 'text'; scale: number; spacing: number };
  columns?: number;
  paragraphs: Paragraph[];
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
  /** A share of the line's height, or points. */
  lineSpacing?: { share: number } | { points: number };
  before?: { share: number } | { points: number };
  after?: { share: number } | { points: number };
  bullet?: Bullet;
}

export type Bullet =
  | { t: 'none' }
  | { t: 'char'; char: string; font?: string; color?: Color; size?: number }
  | { t: 'number'; form: string; start?: number; font?: string; color?: Color; size?: number }
  | { t: 'picture'; media: string; size?: number };

export interface RunProps {
  font?: string;
  fontEA?: string;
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
  highlight?: string;
  link?: Link;
  lang?: string;
}

export interface Run {
  text: string;
  props: RunProps;
  /** Text that the app works out, as a slide's number: its type. */
  field?: string;
  /** A line break within the paragraph. */
  br?: true;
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
}

export interface TableRow {
  h: number;
  cells: TableCell[];
}

export interface TableCell {
  text: TextBody;
  fill?: Fill;
  borders?: { l?: Line; t?: Line; r?: Line; b?: Line };
  /** How many columns and rows it takes. */
  cols?: number;
  rows?: number;
  /** Hidden under a cell that takes its place. */
  merged?: 'h' | 'v';
}

/* ----------------------------------------------------------------- context */

/** What reading a drawing needs from the document around it. */
export interface DrawingContext {
  /** The theme's colours by name, after the page's own mapping. */
  colors: Readonly<Record<string, string>>;
  fonts?: { major: string; minor: string; majorEA?: string; minorEA?: string };
  /** The colour that a style is applied with. */
  placeholderColor?: string;
  /** The registry's id of what a relationship leads to. */
  media?: (relationshipId: string) => string | null;
  /** The address or part that a relationship leads to. */
  target?: (relationshipId: string) => { url?: string; part?: string } | null;
  groupFill?: Fill;
  /** The theme's lists of fills, lines and effects, which styles name by number. */
  styles?: { fills: unknown[]; lines: unknown[] };
}
