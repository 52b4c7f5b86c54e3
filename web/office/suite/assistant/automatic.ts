import type { PoseState } from './poses/pose-state.ts';
import { addPair, closeLids, openMouth } from './poses/gestures.ts';
import { clamp, ease, plateau } from './timing.ts';

/** What goes on besides the pose. Times are seconds. */
export interface Moment {
  clock: number;
  sinceBlink: number;
  sinceSway: number;
  isPlaying: boolean;
  /** How far the change to the present pose has come. */
  blended: number;
  isTalking: boolean;
  balloon: { age: number; side: number; above: number } | null;
  walk: { progress: number; hops: number; direction: number } | null;
}

/** What he does without being told: he blinks, talks, wags, looks at his own words, and hops as he walks. */
export function automaticLayer(state: PoseState, moment: Moment): void {
  const { clock, sinceBlink, sinceSway, isPlaying, balloon, walk } = moment;
  if (sinceBlink < 0.17) closeLids(state, Math.sin((Math.PI * sinceBlink) / 0.17) * state.autoBlink);
  if (moment.isTalking) {
    openMouth(state, 0.18 + 0.5 * Math.abs(Math.sin(12.5 * clock)) * (0.65 + 0.35 * Math.sin(3.1 * clock)));
  }
  if (isPlaying && state.wag === 0) {
    state.wag = 2.5 * ease.io(moment.blended);
    state.wagHz = 0.35;
  } else if (!isPlaying && sinceSway < 3.2) {
    state.wag = 7 * plateau(sinceSway, 0, 0.7, 2.3, 3.2);
    state.wagHz = 0.45;
  }
  if (balloon && !isPlaying) {
    const k = clamp(balloon.age / 0.35);
    state.lookY -= 0.55 * balloon.above * k;
    state.lookX += 0.45 * balloon.side * k;
    addPair(state, 'brow', 0.12 * k);
    state.hr += 2 * balloon.side * k;
  }
  if (walk) {
    const height = Math.abs(Math.sin(Math.PI * walk.progress * walk.hops));
    state.y -= 9 * height;
    state.sy *= 1 + 0.05 * height;
    state.lean += 5 * walk.direction;
    state.lookX += 0.9 * walk.direction;
    state.turn += 0.4 * walk.direction;
    addPair(state, 'ear', 22 * height);
    state.wag = 18;
    state.wagHz = 5;
    state.smile += 0.5;
  }
}
