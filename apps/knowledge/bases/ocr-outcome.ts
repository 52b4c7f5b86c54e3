/*
 * Turns the counts of a text recognition report into one notification. The checks run from the
 * gravest result to the mildest and the first match wins, so success is left for a report in which
 * none of them applies.
 */
import type { OcrReport } from '../../../src/common/knowledge/base.ts';
import type { Tr } from '../texts/dictionary.ts';

export interface Outcome {
  title: string;
  body?: string;
  type: 'success' | 'info' | 'warn';
}

/** What the user is told when the text in a document's scanned pages has been looked for. */
export function ocrOutcome(tr: Tr, report: Partial<OcrReport> = {}): Outcome {
  const { attempted = 0, failed = 0, skipped = 0, skipHint = '', hint = '', truncated = 0, failedPages = 0 } = report;
  const unavailable = report.skippedReasons?.unavailable ?? 0;
  // With one failure and three skipped documents only the failure is told. A hint counts as a
  // failure only if nothing was attempted.
  if (failed > 0 || (attempted === 0 && hint)) return { title: tr('ocrNoText'), body: hint, type: 'warn' };
  if (skipped > 0) return { title: tr('ocrSkipped', { n: skipped }), body: skipHint, type: 'warn' };
  if (unavailable > 0) {
    return { title: tr('ocrUnavailable', { n: unavailable }), body: tr('ocrUnavailableHint'), type: 'warn' };
  }
  if (attempted === 0) return { title: tr('ocrNone'), type: 'info' };
  if (failedPages > 0) return { title: tr('ocrPageFailed', { n: failedPages }), type: 'warn' };
  // The number shown is the page limit, not how many documents were cut short.
  if (truncated > 0) return { title: tr('ocrPartial', { n: report.maxPages ?? 0 }), type: 'warn' };
  return { title: tr('ocrDone'), type: 'success' };
}
