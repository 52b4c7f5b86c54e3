import { RESTING_PAWS } from '../figure/rig.ts';
import type { HeldItemState } from '../props/held-items.ts';
import type { PropState } from '../props/prop.ts';
import type { Point } from '../timing.ts';

export interface HeldRecord {
  /** In front of the arms, or behind them. */
  layer?: 'F' | 'B';
  items: Readonly<Record<string, HeldItemState>>;
}

/** The pencil that writes on a held thing by itself. */
export interface WriteRecord {
  on: string;
  /** The place on the thing's face. */
  uv: Point;
  lift?: number;
  r: number;
  s?: number;
}

/** The figure as it stands, with every number that a pose may change. */
const REST = {
  /** The whole figure: place, turn, size. Up is negative; angles are degrees, clockwise. */
  x: 0,
  y: 0,
  rot: 0,
  sx: 1,
  sy: 1,
  scale: 1,
  opacity: 1,
  lean: 0,
  breath: 0,
  /** The rug and the shadow on it. */
  mat: 1,
  matO: 1,
  shadow: 1,
  /** The head, and where the face on it is turned to. */
  hx: 0,
  hy: 0,
  hr: 0,
  turn: 0,
  faceY: 0,
  lookX: 0,
  lookY: 0,
  /** Upper and lower lids, 1 being shut; `happy` shuts the eyes to arcs. */
  lidL: 0,
  lidR: 0,
  lowL: 0,
  lowR: 0,
  happy: 0,
  eyeS: 1,
  browL: 0,
  browR: 0,
  browTL: 0.18,
  browTR: 0.18,
  mouth: 0,
  smile: 0,
  tongue: 0,
  tongueX: 0,
  sniff: 0,
  earL: 5,
  earR: 5,
  /** Paws: size, and how far their pads show. */
  pawSL: 1,
  pawSR: 1,
  padsL: 0,
  padsR: 0,
  /** What the paws' targets are measured from. */
  absL: 0,
  absR: 0,
  wRL: 0,
  /** The near hind leg behind the ear, and its scratching. */
  kR: 0,
  scrR: 0,
  tail: 35,
  /** How far and how often the tail wags. At 0 it may wag a little by itself. */
  wag: 0,
  wagHz: 3,
  autoBlink: 1,
};

export type PoseNumber = keyof typeof REST;

export interface PoseState extends Record<PoseNumber, number> {
  /** Where the front paws reach. */
  wL: Point;
  wR: Point;
  held: HeldRecord | null;
  write: WriteRecord | null;
  props: Record<string, PropState>;
  /** How far the wag has come, so that a new frequency makes no jump. */
  wagPh?: number;
}

export const newPoseState = (): PoseState => ({
  ...REST,
  wL: RESTING_PAWS.L,
  wR: RESTING_PAWS.R,
  held: null,
  write: null,
  props: {},
});

/** All that moves over from one pose to the next, the paws apart. */
export const BLENDED = (Object.keys(REST) as PoseNumber[]).filter((name) => name !== 'wagHz' && name !== 'autoBlink');
