/** A token count as "60K" or "1.5M"; what is not a number counts as 0. */
export function fmtTokens(tokens: unknown): string {
  const count = Number(tokens) || 0;
  if (count < 1_000_000) return `${Math.round(count / 1000)}K`;
  if (count % 1_000_000 === 0) return `${count / 1_000_000}M`;
  return `${(Math.round(count / 100_000) / 10).toFixed(1)}M`;
}

/** A rough token count, for when no provider has reported one. */
export function estimateTokens(text: string | null | undefined): number {
  return Math.ceil((text?.length ?? 0) / 4);
}
