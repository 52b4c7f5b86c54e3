/** Orders texts by code unit, so the same in every locale; ISO times come oldest first. */
export function compareText(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}
