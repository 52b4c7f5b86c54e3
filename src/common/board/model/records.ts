// The records of a board. Lengths are board units (pixels at zoom 1), y grows downward, and angles are radians,
// clockwise about the centre of a box. Nothing that takes these records ever changes them.
import type { JsonObject } from '../../json.ts';

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Box extends Point, Size {}

export interface TurnedBox extends Box {
  angle?: number;
}

export type Pair = [x: number, y: number];
export type Side = 'left' | 'right' | 'top' | 'bottom';

export const GEN_MODES = ['text', 'image', 'video', 'music', 'speech', 'ask'] as const;
export const DIAGRAM_KINDS = ['mind', 'tree', 'timeline'] as const;
export const MATERIAL_KINDS = ['icon', 'emoji', 'sticker', 'avatar', 'wire'] as const;
export const MEMO_COLORS = ['1', '2', '3', '4', '5', '6'] as const;
export const SHAPE_COLORS = ['#e03131', '#f08c00', '#f59f00', '#2f9e44', '#1971c2', '#9c36b5'] as const;
export const DEFAULT_INK = '#1e1e1e';

export type GenMode = (typeof GEN_MODES)[number];
export type DiagramKind = (typeof DIAGRAM_KINDS)[number];
export type MaterialKind = (typeof MATERIAL_KINDS)[number];

/** What makes a file card a generation card. */
export interface GenSpec {
  v: 1;
  mode: GenMode;
  prompt?: string;
  model?: string;
  /** The chat session of an "ask" card. */
  sid?: string;
  text?: string;
  /** The folder that holds the outputs of the last run, and the one of them that the card shows. */
  root?: string;
  focus?: string;
  plain?: true;
  /** A generation that is still running at the provider. */
  job?: { action: 'video' | 'music'; model: string; id: string };
}

/** A card, in the form of JSON Canvas with further fields. */
export interface CanvasNode extends TurnedBox {
  id: string;
  /** "text", "file", "link" or "group"; a card of any other type is marked `unknown` and keeps all its fields. */
  type: string;
  unknown?: true;
  color?: string;
  text?: string;
  author?: string;
  diagram?: DiagramKind;
  material?: MaterialKind;
  image?: string;
  file?: string;
  /** The knowledge entry that a file card shows. */
  entry?: string;
  label?: string;
  gen?: GenSpec;
  subpath?: string;
  url?: string;
  lane?: 'v' | 'h';
  /** The document that a section is bound to, which makes it a file zone. */
  doc?: string;
  background?: string;
  locked?: true;
  /** The layer: higher is drawn above. */
  z?: number;
}

/** A connector between two cards or frame shapes. Its path is never stored. */
export interface CanvasEdge {
  id: string;
  fromNode: string;
  toNode: string;
  /** "right" when absent. */
  fromSide?: string;
  /** "left" when absent. */
  toSide?: string;
  label?: string;
  color?: string;
  fromEnd?: 'arrow';
  toEnd?: 'arrow';
  /** Where an elbow folds, as a fraction of the gap between its ends. */
  bend?: number;
  route?: 'curve';
}

export interface Canvas {
  nodes: CanvasNode[];
  edges: CanvasEdge[];
}

/** A part of a picture, in fractions of it. */
export interface Crop {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** A stroke, shape, line, free text or picture. */
export interface DrawingElement extends Box {
  id: string;
  type: string;
  strokeColor: string;
  strokeWidth: number;
  backgroundColor: string;
  strokeStyle?: 'dash' | 'dot';
  /** The stroke colour follows the fill. Only true is ever stored. */
  strokeAuto?: boolean;
  opacity: number;
  angle: number;
  flipX?: true;
  flipY?: true;
  roughness: number;
  known: boolean;
  /** Relative to `x` and `y`. */
  points?: Pair[];
  route?: string;
  heads?: string;
  text?: string;
  fontSize?: number;
  fontColor?: string;
  fileId?: string;
  crop?: Crop;
  z?: number;
  /** An element of a type that is not `known`, as it arrived, so that an export can give it back. */
  raw?: JsonObject;
}

export interface DrawingFile {
  mimeType?: string;
  /** The picture itself until the board is stored; after loading, the address of its attachment. */
  dataURL?: string;
  asset?: string;
  /** The entry that owns the attachment, when that is another board. */
  entry?: string;
}

export interface Drawing {
  type: 'excalidraw';
  version: 2;
  source: string;
  elements: DrawingElement[];
  files: Record<string, DrawingFile>;
}

/** `x` and `y` are the board point at the view's top left corner. */
export interface Camera extends Point {
  zoom: number;
}

export interface BoardLayers {
  doc: Canvas;
  drawing: Drawing;
}

export type Ids = Iterable<string>;

export interface Move extends Point {
  id: string;
}

/** An arrangement to preview. Accepting it applies `moves` if there are any, and else adds `nodes` and `edges`. */
export interface LayoutPatch extends Canvas {
  moves: Move[];
  /** The FreeMind text of a mind map, to keep as a sidecar. */
  mm?: string;
}
