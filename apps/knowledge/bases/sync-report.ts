import { asList, asNumber, asRecord, stringsIn } from '../../../src/common/json.ts';

const COUNTS = ['created', 'updated', 'skipped', 'removed', 'failed'] as const;

export type SyncTotals = Record<(typeof COUNTS)[number], number>;

/** What a sync has done in all sources of a base together. */
export function summarizeSyncReport(report: unknown): SyncTotals {
  const rows = asList(report).map(asRecord);
  const sum = (count: string) => rows.reduce((total, row) => total + (asNumber(row[count]) || 0), 0);
  return Object.fromEntries(COUNTS.map((count) => [count, sum(count)])) as SyncTotals;
}

/** Each names its file. */
export const formatSyncErrors = (report: unknown): string[] =>
  asList(report).flatMap((row) => stringsIn(asRecord(row).errors).filter(Boolean));
