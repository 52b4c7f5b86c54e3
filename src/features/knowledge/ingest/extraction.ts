// The slow half of an import: turns the file or page into the entry's text.
import { asNumber, asText } from '../../../common/json.ts';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { isOcrEligibleBody } from '../../../common/knowledge/queued-text.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { ExtractInput, Extraction, Extractor, MatchCriteria } from '../contracts.ts';
import { builtinExtractors } from '../extractors/factories.ts';
import { extOf, MD_TITLE_EXTS, modalityOf, stemOf } from '../extractors/file-types.ts';
import { PDF_OCR_TOOL } from '../extractors/pdf-ocr.ts';
import type { EntryChange, ExtractJob, ExtractOutcome, ExtractSpec } from '../kernel-api.ts';
import { takeMarkdownTitle } from '../text/frontmatter.ts';
import { type ExtensionSetup, pctxFor } from './operation.ts';
import { readablePath } from './path-check.ts';
import { storeAttachment } from './staging.ts';

function accepts(extractor: Extractor, criteria: MatchCriteria): boolean {
  try {
    return extractor.match(criteria);
  } catch {
    // A broken plug-in must not keep the source from the extractors after it.
    return false;
  }
}

/** Somebody wrote into the entry while it waited. */
function editedMeanwhile({ replaceBody, placeholder }: ExtractSpec, { body }: Entry): boolean {
  return !replaceBody && placeholder !== undefined && body.trim() !== placeholder.trim() && !isOcrEligibleBody(body);
}

function titleAndBody(spec: ExtractSpec, result: Extraction, current: Entry, untitled: string) {
  const ext = spec.url ? '' : extOf(spec.name || spec.path);
  const title = spec.title || result.title || stemOf(spec.name || spec.path) || spec.url || untitled;
  const text = asText(result.text);
  if (MD_TITLE_EXTS.has(ext)) {
    const taken = takeMarkdownTitle(text, { title: spec.title, fallback: title });
    return { title: taken.title, body: taken.body };
  }
  // An empty recognition never clears a body, and nothing replaces the text that a PDF already has.
  const keepBody = (spec.ocr && !text.trim()) || (ext === 'pdf' && !isOcrEligibleBody(spec.placeholder));
  return { title, body: keepBody ? current.body : text };
}

/** The source itself may lie under a name that says nothing to the user; what else an extractor made has its own. */
function attachmentsOf({ name, path }: ExtractSpec, { attachments = [] }: Extraction) {
  return attachments
    .map((file) => (name && file.path === path ? { ...file, name } : file))
    .filter((file) => file.name && file.path);
}

function outcomeOf(result: Extraction, extractor: Extractor): ExtractOutcome {
  const { truncated = false, maxPages = 0, hint = '', stored = false, tool, failedPages } = result;
  return {
    truncated,
    maxPages,
    hint,
    stored,
    extractor: tool || (stored ? 'store-only' : extractor.type),
    failedPages: Array.isArray(failedPages) ? failedPages.length : asNumber(failedPages),
  };
}

function ocrTrouble({ stored, hint, failedPages }: ExtractOutcome): string {
  if (stored) return hint || 'ocr-empty';
  return failedPages > 0 ? hint || `${failedPages} pages failed` : '';
}

/** Runs one queued extraction. Gives nothing when the entry has gone. */
export async function finishExtract(
  { kernel, registry, logger, t }: ExtensionSetup,
  { kb, id, title: queuedTitle, extract: spec }: ExtractJob,
): Promise<ExtractOutcome | undefined> {
  const opened = await kernel.requireRuntime(kb);
  if (!opened.store.hasEntry(id)) return undefined;
  const pctx = pctxFor(kernel, opened);

  const { url = '', name, ocr } = spec;
  const isAddress = spec.kind === 'url' || url !== '';
  const path = isAddress ? '' : readablePath(pctx.security, spec.path);
  const modality = isAddress ? 'url' : modalityOf(name || path) || 'document';
  const input: ExtractInput = isAddress ? { url } : { path, name, ocr, body: spec.placeholder };
  const criteria = { ext: extOf((path && name) || path || (URL.parse(url)?.pathname ?? '')), mime: '', modality };
  const extractor = [...registry.resolveExtractors(pctx), ...builtinExtractors(pctx)].find((one) =>
    accepts(one, criteria),
  );
  if (!extractor) throw new Error(t('knowledge.noExtractor', { path: path || url || 'content' }));
  const result = await extractor.extract(input);

  // Extraction takes its time: the base may have been reopened, and the entry edited or removed.
  const rt = await kernel.requireRuntime(kb);
  const current = rt.store.getEntry(id);
  if (!current) return undefined;
  const outcome = outcomeOf(result, extractor);
  const renamed = !!queuedTitle && queuedTitle !== current.title;
  // Storing the source again would bring back its name from before a rename, or its content from before a later save.
  const sourceIsStored = renamed || !!spec.sourceSha;
  for (const file of attachmentsOf(spec, result)) {
    if (!sourceIsStored || file.path !== path) storeAttachment(rt, id, file, logger);
  }
  const { title, source } = renamed ? current : spec;
  const written: EntryChange = {
    ...(spec.sourceSha && { sourceBlob: spec.sourceSha }),
    modality: result.modality || modality,
    extractor: outcome.extractor,
    ...(!editedMeanwhile(spec, current) && {
      ...titleAndBody({ ...spec, title }, result, current, t('knowledge.untitled')),
      // Tags that were added while the entry waited stay.
      tags: [...current.tags, ...spec.tags],
      source: result.source || source || path || url,
    }),
  };
  await kernel.updateEntry(kb, id, written, { author: 'import' });

  const error = (ocr || result.tool === PDF_OCR_TOOL) && ocrTrouble(outcome);
  if (error) logger.warn(EVENTS.knowledge.indexError, { kb, id, phase: 'ocr', error });
  return outcome;
}
