/** Width and height in points, by the file format's numbers. */
const PAPERS: Readonly<Record<number, readonly [width: number, height: number]>> = {
  1: [612, 792],
  3: [792, 1224],
  4: [1224, 792],
  5: [612, 1008],
  6: [396, 612],
  7: [522, 756],
  8: [841.9, 1190.6],
  9: [595.3, 841.9],
  11: [419.5, 595.3],
  12: [708.7, 1000.6],
  13: [515.9, 728.5],
  20: [297, 684],
  27: [311.8, 623.6],
  28: [459.2, 649.1],
  66: [1190.6, 1683.8],
  70: [297.6, 419.5],
  88: [498.9, 708.7],
};

export function paperSize(paper: number, landscape: boolean): { width: number; height: number } {
  // A number that the table lacks gets the size of number 9.
  const [width, height] = PAPERS[paper] ?? [595.3, 841.9];
  // Landscape swaps the two sides, so number 9 becomes 841.9 wide and 595.3 high. Callers get the
  // paper as it lies, and need not turn it themselves.
  return landscape ? { width: height, height: width } : { width, height };
}
