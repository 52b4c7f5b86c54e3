const ANGLE = 60_000;
const RADIANS = Math.PI / (180 * ANGLE);

export type Guides = Map<string, number>;

/** A guide's name, operator and operands. */
export type GuideFormula = readonly [name: string, operator: string, ...operands: string[]];

const OPERATORS: Record<string, (x: number, y: number, z: number) => number> = {
  val: (x) => x,
  '*/': (x, y, z) => (z === 0 ? 0 : (x * y) / z),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (z === 0 ? 0 : (x + y) / z),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: (x) => Math.abs(x),
  at2: (x, y) => Math.atan2(y, x) / RADIANS,
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
  cos: (x, y) => x * Math.cos(y * RADIANS),
  sin: (x, y) => x * Math.sin(y * RADIANS),
  tan: (x, y) => x * Math.tan(y * RADIANS),
  max: (x, y) => Math.max(x, y),
  min: (x, y) => Math.min(x, y),
  mod: (x, y, z) => Math.hypot(x, y, z),
  pin: (x, y, z) => (y < x ? x : y > z ? z : y),
  sqrt: (x) => Math.sqrt(Math.max(0, x)),
};

const PARTS = [2, 3, 4, 5, 6, 8, 10, 12, 16, 32];

/** The names that every shape has: its sides, centre, fractions of its size, and turns. */
export function shapeGuides(w: number, h: number): Guides {
  const ss = Math.min(w, h);
  const guides: Guides = new Map(
    Object.entries({
      w,
      h,
      l: 0,
      t: 0,
      r: w,
      b: h,
      hc: w / 2,
      vc: h / 2,
      ls: Math.max(w, h),
      ss,
    }),
  );
  const turn = 360 * ANGLE;
  const turns = { cd2: 1 / 2, cd4: 1 / 4, cd8: 1 / 8, '3cd4': 3 / 4, '3cd8': 3 / 8, '5cd8': 5 / 8, '7cd8': 7 / 8 };
  for (const [name, part] of Object.entries(turns)) guides.set(name, part * turn);
  for (const n of PARTS) {
    guides.set(`wd${n}`, w / n);
    guides.set(`hd${n}`, h / n);
    guides.set(`ssd${n}`, ss / n);
  }
  return guides;
}

/** The value of a guide's name, or of a plain number. */
export function valueOf(guides: Guides, operand: string | undefined): number {
  if (operand === undefined) return 0;
  return guides.get(operand) ?? (Number.parseFloat(operand) || 0);
}

/** Works the formulas out in their order, so that each may use those before it. */
export function evaluate(guides: Guides, formulas: readonly GuideFormula[]): Guides {
  for (const [name, operator, x, y, z] of formulas) {
    const work = OPERATORS[operator];
    const result = work ? work(valueOf(guides, x), valueOf(guides, y), valueOf(guides, z)) : 0;
    guides.set(name, Number.isFinite(result) ? result : 0);
  }
  return guides;
}
