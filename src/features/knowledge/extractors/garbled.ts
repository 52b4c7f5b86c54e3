/** A program's data that was taken for a text, which would only fill the index with noise. */
export function isGarbled(text: string): boolean {
  const start = text.slice(0, 20_000);
  // oxlint-disable-next-line no-control-regex
  const strange = start.match(/[\0-\x08\x0e-\x1f\x7f\ufffd]/g)?.length ?? 0;
  return strange > start.length / 20;
}
