/** Each row of 8 × 8 dots as a byte, the leftmost dot first. */
const ROWS: readonly (readonly [name: string, label: string, bytes: string])[] = [
  ['pct5', '5%', '80 00 00 00 08 00 00 00'],
  ['pct10', '10%', '80 00 08 00 80 00 08 00'],
  ['pct20', '20%', '88 00 22 00 88 00 22 00'],
  ['pct25', '25%', '88 22 88 22 88 22 88 22'],
  ['pct30', '30%', 'AA 44 AA 11 AA 44 AA 11'],
  ['pct40', '40%', 'AA 55 AA 51 AA 55 AA 15'],
  ['pct50', '50%', 'AA 55 AA 55 AA 55 AA 55'],
  ['pct60', '60%', 'EE 55 BB 55 EE 55 BB 55'],
  ['pct70', '70%', '77 DD 77 DD 77 DD 77 DD'],
  ['pct75', '75%', '77 FF DD FF 77 FF DD FF'],
  ['pct80', '80%', 'EF FF FE FF EF FF FE FF'],
  ['pct90', '90%', 'FF FF FF F7 FF FF FF 7F'],
  ['horz', 'Horizontal', 'FF 00 00 00 00 00 00 00'],
  ['vert', 'Vertical', '80 80 80 80 80 80 80 80'],
  ['ltHorz', 'Light horizontal', 'FF 00 00 00 FF 00 00 00'],
  ['ltVert', 'Light vertical', '88 88 88 88 88 88 88 88'],
  ['dkHorz', 'Dark horizontal', 'FF FF 00 00 FF FF 00 00'],
  ['dkVert', 'Dark vertical', 'CC CC CC CC CC CC CC CC'],
  ['narHorz', 'Narrow horizontal', 'FF 00 FF 00 FF 00 FF 00'],
  ['narVert', 'Narrow vertical', '55 55 55 55 55 55 55 55'],
  ['dashHorz', 'Dashed horizontal', 'F0 00 00 00 0F 00 00 00'],
  ['dashVert', 'Dashed vertical', '80 80 80 80 08 08 08 08'],
  ['cross', 'Cross', 'FF 80 80 80 80 80 80 80'],
  ['dnDiag', 'Downward diagonal', '80 40 20 10 08 04 02 01'],
  ['upDiag', 'Upward diagonal', '01 02 04 08 10 20 40 80'],
  ['ltDnDiag', 'Light downward diagonal', '88 44 22 11 88 44 22 11'],
  ['ltUpDiag', 'Light upward diagonal', '11 22 44 88 11 22 44 88'],
  ['dkDnDiag', 'Dark downward diagonal', 'CC 66 33 99 CC 66 33 99'],
  ['dkUpDiag', 'Dark upward diagonal', '33 66 CC 99 33 66 CC 99'],
  ['wdDnDiag', 'Wide downward diagonal', 'C1 E0 70 38 1C 0E 07 83'],
  ['wdUpDiag', 'Wide upward diagonal', '83 07 0E 1C 38 70 E0 C1'],
  ['dashDnDiag', 'Dashed downward diagonal', '00 00 88 44 22 11 00 00'],
  ['dashUpDiag', 'Dashed upward diagonal', '00 00 11 22 44 88 00 00'],
  ['diagCross', 'Diagonal cross', '81 42 24 18 18 24 42 81'],
  ['smCheck', 'Small checker board', '99 66 66 99 99 66 66 99'],
  ['lgCheck', 'Large checker board', 'F0 F0 F0 F0 0F 0F 0F 0F'],
  ['smGrid', 'Small grid', 'FF 88 88 88 FF 88 88 88'],
  ['lgGrid', 'Large grid', 'FF 80 80 80 80 80 80 80'],
  ['dotGrid', 'Dotted grid', 'AA 00 80 00 80 00 80 00'],
  ['smConfetti', 'Small confetti', '80 08 40 02 10 01 20 04'],
  ['lgConfetti', 'Large confetti', 'B1 30 03 1B D8 C0 0C 8D'],
  ['horzBrick', 'Horizontal brick', 'FF 80 80 80 FF 08 08 08'],
  ['diagBrick', 'Diagonal brick', '01 02 04 08 18 24 42 81'],
  ['solidDmnd', 'Solid diamond', '10 38 7C FE 7C 38 10 00'],
  ['openDmnd', 'Outlined diamond', '82 44 28 10 28 44 82 01'],
  ['dotDmnd', 'Dotted diamond', '80 00 22 00 08 00 22 00'],
  ['plaid', 'Plaid', 'AA 55 AA 55 F0 F0 F0 F0'],
  ['sphere', 'Sphere', '77 89 8F 8F 77 98 F8 F8'],
  ['weave', 'Weave', '88 54 22 45 88 14 22 51'],
  ['divot', 'Divot', '00 10 08 10 00 80 01 80'],
  ['shingle', 'Shingle', '03 84 48 30 0C 02 01 01'],
  ['wave', 'Wave', '00 18 25 C0 00 18 25 C0'],
  ['trellis', 'Trellis', 'FF 66 FF 99 FF 66 FF 99'],
  ['zigZag', 'Zig zag', '81 42 24 18 81 42 24 18'],
];

/** The preset pattern fills. A set bit shows the foreground. */
export const PATTERNS: Readonly<Record<string, readonly number[]>> = Object.fromEntries(
  ROWS.map(([name, , bytes]) => [name, bytes.split(' ').map((byte) => Number.parseInt(byte, 16))]),
);

/** English. */
export const PATTERN_NAMES: Readonly<Record<string, string>> = Object.fromEntries(
  ROWS.map(([name, label]) => [name, label]),
);

/** The foreground's dots as path data for one tile of 8 × 8. */
export function patternPath(bytes: readonly number[]): string {
  // Grows by one closed square for each set bit, row by row and from left to right. Neighbouring
  // squares are not merged, so eight bytes give at most 64 figures; an empty list, or bytes
  // without a set bit, leave the path empty.
  let path = '';
  // A byte's place in the list is its y, so the first byte is the top row. The length is not
  // checked: a ninth byte would be drawn at y 8, below the tile.
  for (const [row, byte] of bytes.entries()) {
    // The column is both the x of the dot and the number of places the mask is shifted. Eight
    // columns cover the low eight bits of a byte, and higher bits would be ignored.
    for (let column = 0; column < 8; column++) {
      // The mask starts at the highest bit, so column 0 tests 128 and column 7 tests 1. A byte of
      // 0x88 in row 2 matches at columns 0 and 4 and adds squares at 0,2 and 4,2. Each square goes
      // right, down and left, and z draws the last side back up. All wind the same way and touch
      // without overlapping, so the fill rule makes no difference. A byte that is NaN counts as 0
      // in the bitwise test and draws nothing.
      if (byte & (128 >> column)) path += `M${column},${row}h1v1h-1z`;
    }
  }
  // The figures need no separator, because each starts with an absolute M and ends with z.
  return path;
}
