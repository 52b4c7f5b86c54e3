/*
 * Plays the poses of the library at many moments and checks what they leave in the state, then
 * tries solveLimb at the limits of its reach. Each frame starts from a new state, as the poses add
 * to and multiply what they find there.
 */
import { expect, test } from 'vitest';
import { solveLimb } from '../figure/outlines.ts';
import { heldItems } from '../props/held-items.ts';
import { scoutProps } from '../props/props.ts';
import { scoutPoses } from './library.ts';
import { newPoseState, type PoseState } from './pose-state.ts';

function frame(name: string, t: number): PoseState {
  const state = newPoseState();
  scoutPoses[name]?.pose(t, state);
  return state;
}

/** The figure without what is drawn beside it. */
function numbers(state: PoseState): number[] {
  const { wL, wR, props: _props, held: _held, write: _write, ...others } = state;
  return [...Object.values(others), ...wL, ...wR].map((value) => Math.round(value * 1000) / 1000);
}

test.each(Object.keys(scoutPoses))('%s can be sought, ends at rest and shows only things that exist', (name) => {
  const { dur, seg, hides } = scoutPoses[name] ?? { dur: 0 };
  for (let t = 0; t <= dur + 0.5; t += 0.07) {
    const state = frame(name, t);
    // Fails if a pose uses chance or remembers an earlier frame.
    expect(frame(name, t)).toEqual(state);
    expect(numbers(state).every(Number.isFinite)).toBe(true);
    expect(Object.keys(state.props).filter((prop) => !scoutProps[prop])).toEqual([]);
    const items = Object.keys(state.held?.items ?? {});
    expect(items.filter((item) => item !== 'book' && !heldItems[item])).toEqual([]);
  }
  // The repeated stretch must end as it began, to a thousandth, or the figure would jump.
  if (seg) expect(numbers(frame(name, seg[1]))).toEqual(numbers(frame(name, seg[0])));
  const { opacity, mat, y, scale, wR } = frame(name, dur);
  // A hiding pose ends where diveAway leaves him: invisible, at a tenth of his size and 34 lower.
  expect([opacity, mat, scale, y]).toEqual(hides ? [0, 0, expect.closeTo(0.1), 34] : [1, 1, 1, expect.closeTo(0)]);
  if (!hides) expect(wR).toEqual(newPoseState().wR);
});

test('a limb reaches as far as it can, and folds up for what is too near', () => {
  // The limb stops 0.4 short of 20 + 10, and below 0.6 more than 20 - 10.
  expect(solveLimb([0, 0], [0, 90], 1, 20, 10).W).toEqual([0, 29.6]);
  expect(solveLimb([0, 0], [0, 0], 1, 20, 10).W).toEqual([0, 10.6]);
  const { E, W } = solveLimb([0, 0], [18, 0], -1, 20, 10);
  expect([Math.hypot(...E), Math.hypot(W[0] - E[0], W[1] - E[1])]).toEqual([expect.closeTo(20), expect.closeTo(10)]);
});
