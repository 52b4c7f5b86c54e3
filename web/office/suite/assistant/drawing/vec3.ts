/**
 * Gives points and directions in the figure's space, x forward, y up and z to the left, the
 * arithmetic that the projection code builds on; no operation changes its inputs.
 */
export type Vec3 = readonly [x: number, y: number, z: number];

const len = (v: Vec3): number => Math.hypot(...v);
const mul = ([x, y, z]: Vec3, k: number): Vec3 => [x * k, y * k, z * k];

export const vec3 = {
  add: (a: Vec3, b: Vec3): Vec3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]],
  sub: (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]],
  mul,
  dot: (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2],
  cross: (a: Vec3, b: Vec3): Vec3 => [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]],
  len,
  // Vectors of almost no length yield the fallback instead of a division by zero.
  norm: (v: Vec3, fallback: Vec3 = [0, 1, 0]): Vec3 => (len(v) > 1e-6 ? mul(v, 1 / len(v)) : fallback),
  mix: (a: Vec3, b: Vec3, k: number): Vec3 => [
    a[0] + (b[0] - a[0]) * k,
    a[1] + (b[1] - a[1]) * k,
    a[2] + (b[2] - a[2]) * k,
  ],
};
