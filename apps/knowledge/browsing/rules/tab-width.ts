import { clamp } from '../../../../src/common/clamp.ts';

const [LEAST, USUAL, GAP] = [36, 240, 2];

/** How wide each of the tabs is that share a strip; as usual while the strip isn't measured. In pixels. */
export const docTabWidth = (available: number, count: number): number =>
  available > 0 && count > 0 ? clamp(Math.floor(available / count) - GAP, LEAST, USUAL) : USUAL;
