/** Orders texts by code unit, so the same in every locale; ISO times come oldest first. */
export function compareText(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}

let collator: Intl.Collator | undefined;

/** Orders texts as a person would. The collator is made on first use, as it costs more than most of a start. */
export function collate(a: string, b: string): number {
  collator ??= new Intl.Collator();
  return collator.compare(a, b);
}
