const OPERANDS: Readonly<Record<string, number>> = { M: 2, L: 2, H: 1, V: 1, C: 6, Q: 4, A: 7 };
/** How far along its tangents a Bézier curve reaches to pass for a quarter circle. */
const KAPPA = 0.5522847498;

/** An SVG path with absolute commands as PDF path operators. Its arcs must be clockwise quarters of a circle. */
export function pdfPath(d: string): string {
  const operators: string[] = [];
  let [x, y] = [0, 0];
  const write = (operator: string, ...operands: number[]) => {
    [x = 0, y = 0] = operands.slice(-2);
    operators.push(`${operands.map((value) => value.toFixed(2)).join(' ')} ${operator}`);
  };
  const writers: Record<string, (...operands: number[]) => void> = {
    M: (toX = 0, toY = 0) => write('m', toX, toY),
    L: (toX = 0, toY = 0) => write('l', toX, toY),
    H: (toX = 0) => write('l', toX, y),
    V: (toY = 0) => write('l', x, toY),
    C: (...operands) => write('c', ...operands),
    Q: (cx = 0, cy = 0, toX = 0, toY = 0) => {
      const third = (from: number, control: number) => from + (2 / 3) * (control - from);
      write('c', third(x, cx), third(y, cy), third(toX, cx), third(toY, cy), toX, toY);
    },
    A: (_rx, _ry, _turn, _large, _sweep, toX = 0, toY = 0) => {
      const [dx, dy] = [toX - x, toY - y];
      const [cornerX, cornerY] = dx > 0 === dy > 0 ? [toX, y] : [x, toY];
      const near = (from: number, corner: number) => from + KAPPA * (corner - from);
      write('c', near(x, cornerX), near(y, cornerY), near(toX, cornerX), near(toY, cornerY), toX, toY);
    },
  };

  for (const [, command = '', rest = ''] of d.matchAll(/([MLHVCQAZ])([^MLHVCQAZ]*)/g)) {
    if (command === 'Z') operators.push('h');
    const operands = rest.match(/-?[\d.]+(?:e-?\d+)?/g)?.map(Number) ?? [];
    const count = OPERANDS[command] ?? 0;
    // One letter may stand before the operands of several commands.
    for (let at = 0; count > 0 && at + count <= operands.length; at += count) {
      const writer = writers[command === 'M' && at > 0 ? 'L' : command];
      writer?.(...operands.slice(at, at + count));
    }
  }
  return operators.join(' ');
}
