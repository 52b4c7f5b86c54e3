import type { Point } from '../timing.ts';

type PropNumber =
  | 'o'
  | 'x'
  | 'y'
  | 'r'
  | 's'
  | 't'
  | 'k'
  | 'a'
  | 'd'
  | 'k1'
  | 'k2'
  | 'k3'
  | 'led'
  | 'glow'
  | 'coil'
  | 'sq'
  | 'pop'
  | 'b1'
  | 'b2'
  | 'cl'
  | 'd1'
  | 'd2'
  | 'd3'
  | 'bulb'
  | 'flap'
  | 'stamp'
  | 'wing'
  | 'trail'
  | 'shake'
  | 'lid';

/** What a pose says of a prop in one frame: opacity, place, turn, size, and the prop's own values. */
export type PropState = Partial<Record<PropNumber, number>> & {
  /** Cuts it off at the floor. */
  clip?: boolean;
  /** When something is tapped. */
  hits?: readonly number[];
  /** A colour. */
  c?: string;
};

/** The parts of a drawing by their `data-k` names. */
export type Parts = Partial<Record<string, SVGElement>>;

export interface PropFrame {
  time: number;
  wL: Point;
  wR: Point;
  dirL: number;
  dirR: number;
}

export interface PropSpec {
  layer: 'back' | 'front' | 'fx' | 'head' | 'handL' | 'handR';
  /** Where it is when the pose doesn't say. */
  at?: Point;
  /** What it turns and grows about. */
  pivot?: Point;
  svg: string;
  update?: (parts: Parts, state: PropState, frame: PropFrame, group: SVGElement) => void;
  build?: (group: SVGElement) => void;
  clipToFloor?: boolean;
}
