import type { CustomGeometry, PathCommand, SubPath } from './types.ts';

/** A coordinate as path data has it: at most two decimals, and no negative zero. */
export function roundCoord(value: number): string {
  if (Math.abs(value) < 1e-9) return '0';
  return String(Math.round(value * 100) / 100 + 0);
}

const point = (x: number, y: number) => `${roundCoord(x)},${roundCoord(y)}`;

/** The ellipse's own angle at which it lies in a direction seen from its centre, turn for turn the same. */
function ellipseAngle(direction: number, rx: number, ry: number): number {
  const angle = Math.atan2(rx * Math.sin(direction), ry * Math.cos(direction));
  return angle + Math.round((direction - angle) / (2 * Math.PI)) * 2 * Math.PI;
}

const radians = (degrees: number) => (degrees * Math.PI) / 180;

/** Turns commands into path data, stretched by the two factors. */
export function pathData(commands: readonly PathCommand[], sx = 1, sy = 1): string {
  const pieces: string[] = [];
  let [x, y] = [0, 0];
  let start: readonly [number, number] = [0, 0];
  const to = (letter: string, ...coordinates: number[]) => {
    const points: string[] = [];
    for (let i = 0; i < coordinates.length; i += 2) {
      points.push(point((coordinates[i] ?? 0) * sx, (coordinates[i + 1] ?? 0) * sy));
    }
    pieces.push(letter + points.join(' '));
    [x = 0, y = 0] = coordinates.slice(-2);
  };

  /** The arc begins where the path stands, so the centre follows from the start angle. */
  function arc(wR: number, hR: number, stAng: number, swAng: number): void {
    const [rx, ry] = [wR * sx, hR * sy];
    const from = ellipseAngle(radians(stAng), rx, ry);
    const sweep = ellipseAngle(radians(stAng + swAng), rx, ry) - from;
    const [cx, cy] = [x * sx - rx * Math.cos(from), y * sy - ry * Math.sin(from)];
    const count = Math.min(4, Math.max(1, Math.ceil(Math.abs(sweep) / Math.PI - 1e-6)));
    for (let k = 1; k <= count; k++) {
      const angle = from + (sweep * k) / count;
      const [ex, ey] = [cx + rx * Math.cos(angle), cy + ry * Math.sin(angle)];
      const flat = rx <= 0 || ry <= 0;
      pieces.push(flat ? `L${point(ex, ey)}` : `A${point(rx, ry)} 0 0 ${sweep > 0 ? 1 : 0} ${point(ex, ey)}`);
      [x, y] = [ex / (sx || 1), ey / (sy || 1)];
    }
  }

  for (const command of commands) {
    const [letter, ...values] = command;
    if (letter === 'Z') {
      pieces.push('Z');
      [x, y] = start;
    } else if (letter === 'A') arc(...(values as [number, number, number, number]));
    else {
      to(letter, ...values);
      if (letter === 'M') start = [x, y];
    }
  }
  return pieces.join(' ');
}

/** The figures of a shape that a document draws itself, at the shape's size. */
export function customParts({ paths }: CustomGeometry, w: number, h: number): SubPath[] {
  return paths.map((path) => {
    const d = pathData(path.cmds, path.w ? w / path.w : 1, path.h ? h / path.h : 1);
    const open = !d.endsWith('Z');
    return { d, fill: path.fill ?? 'norm', stroke: path.stroke !== false, ...(open && { open }) };
  });
}
