export const BREAKDOWN_IDS = ['system', 'tools', 'messages', 'mcp', 'skills'] as const;

export type BreakdownId = (typeof BREAKDOWN_IDS)[number];

/** What one kind of content takes up of the model's context. */
export interface BreakdownEntry {
  id: BreakdownId;
  tokens: number;
  /** The share of the window in percent, to one decimal. */
  pct: number;
}
