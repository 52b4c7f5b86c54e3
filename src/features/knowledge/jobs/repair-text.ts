// Extracts again, on request, the files whose text is missing: empty sheets and slides, and scanned PDF files.
import type { OcrReport } from '../../../common/knowledge/base.ts';
import { isOcrEligibleBody } from '../../../common/knowledge/queued-text.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { extOf } from '../extractors/file-types.ts';
import type { ExtractOutcome, KbRuntime } from '../kernel-api.ts';
import type { Extraction } from './extraction.ts';

export interface OcrTally {
  outcomes: ExtractOutcome[];
  /** The extractions that threw. */
  broken: number;
  skipped: number;
  unavailable: number;
}

export const emptyTally = (): OcrTally => ({ outcomes: [], broken: 0, skipped: 0, unavailable: 0 });

/** Every PDF without text or, with an id, that entry if it has a PDF. */
export function pdfsToRecognise({ store }: KbRuntime, id: string): string[] {
  if (!id) return store.listUnindexedPdfIds();
  return store.listAssets(id).some(({ name }) => extOf(name) === 'pdf') ? [id] : [];
}

/**
 * Works through the ids one at a time, each inside `attempt`. Only the PDF files reach the tally;
 * what a sheet's extraction answers goes no further than `attempt`.
 */
export async function repairText(
  rt: KbRuntime,
  sheets: string[],
  pdfs: string[],
  extraction: Extraction,
): Promise<OcrTally> {
  const tally = emptyTally();

  async function recognise(id: string): Promise<void> {
    const entry = rt.store.getEntry(id);
    // A body that no longer qualifies for recognition is counted and left as it is. An id without
    // an entry goes on to the extraction.
    if (entry && !isOcrEligibleBody(entry.body)) {
      tally.skipped++;
      return;
    }
    try {
      const outcome = await extraction.extractEntryNow(rt, id, { force: true, ocr: true });
      if (outcome) tally.outcomes.push(outcome);
      else tally.unavailable++;
    } catch (error) {
      // Counted before it is thrown again, since `attempt` must still see the failure but knows
      // nothing of the tally.
      tally.broken++;
      throw error;
    }
  }

  // An id in both lists runs once, and as a PDF with recognition.
  const scanned = new Set(pdfs);
  for (const id of new Set([...sheets, ...pdfs])) {
    await extraction.attempt(rt, id, () =>
      scanned.has(id) ? recognise(id) : extraction.extractEntryNow(rt, id, { force: true }),
    );
  }
  return tally;
}

/**
 * Three outcomes, one of them only stored, and one broken extraction give 4 attempted and 2
 * failed. Skipped and unavailable entries are in neither number. `remaining` is counted afresh
 * over the whole base, even after the repair of a single entry.
 */
export function ocrReport(
  { store }: KbRuntime,
  { outcomes, broken, skipped, unavailable }: OcrTally,
  t: Translate,
): OcrReport {
  const truncated = outcomes.filter((outcome) => outcome.truncated);
  return {
    attempted: outcomes.length + broken,
    failed: outcomes.filter(({ stored }) => stored).length + broken,
    skipped,
    skipHint: skipped > 0 ? t('knowledge.pdfOcrSkippedHint') : '',
    remaining: store.listUnindexedPdfIds().length,
    truncated: truncated.length,
    failedPages: outcomes.reduce((sum, { failedPages }) => sum + failedPages, 0),
    hint: outcomes.find(({ hint }) => hint)?.hint ?? '',
    skippedReasons: { body: skipped, unavailable },
    ...(truncated.length > 0 && { maxPages: Math.max(...truncated.map(({ maxPages }) => maxPages)) }),
  };
}
