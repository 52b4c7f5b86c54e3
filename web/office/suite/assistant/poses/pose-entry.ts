import type { PoseState } from './pose-state.ts';

/** Writes what the figure does `t` seconds into the pose. It depends on nothing else. */
export type Pose = (t: number, state: PoseState) => void;

export interface PoseEntry {
  pose: Pose;
  /** Seconds. */
  dur: number;
  /** The stretch that a looping play repeats. */
  seg?: readonly [start: number, end: number];
  /** He is gone when it has ended. */
  hides?: boolean;
  /** Made to be played in a loop. */
  loop?: boolean;
  cat: 'manners' | 'work' | 'feelings' | 'pointing' | 'idle';
  /** The moment that shows best what it is. */
  key: number;
  /** Beyond what the programs ask for: tricks. */
  extra?: boolean;
  desc: string;
  /** Further names that it can be played by. */
  office?: readonly string[];
}
