/*
 * Gets the text out of document files, picking a reader by extension and moving on when one yields
 * nothing. Web pages are decoded and converted first, the OOXML formats go to the reader in the
 * worker, and the rest go to outside programs, with OCR as the last step for a PDF. A file that
 * gives no text is still stored, and `tool` records which reader handled it where that is known.
 */
import { readFile } from 'node:fs/promises';
import type { JsonObject } from '../../../common/json.ts';
import { isOcrEligibleBody } from '../../../common/knowledge/queued-text.ts';
import { decodePage } from '../../../platform/net/page-charset.ts';
import type { ExtractInput, Extraction, Extractor } from '../contracts.ts';
import { convertDocument } from './converters.ts';
import { isDamagedDocument } from './damage.ts';
import { OOXML_EXTS, ooxmlTextAsync } from './ooxml/in-worker.ts';
import { pageToMarkdown } from './page-markdown.ts';
import { ocrPdfWithTesseract, PDF_OCR_TOOL, pdfOcrHint, pdfOcrLang } from './pdf-ocr.ts';
import { runCommand } from './run-command.ts';
import type { SourceContext } from './source-context.ts';
import { extracted, fileInfo, matchFiles, type SourceFile, storeOnly } from './source-file.ts';

const textBy = (tool: string, file: SourceFile, text: string) => ({ ...extracted(file, 'document', text), tool });

const isPage = ({ ext }: SourceFile) => ext === 'html' || ext === 'htm';

/** The converter is handed the page as a text, as it would take any file for UTF-8. */
async function readPage(file: SourceFile, ctx: SourceContext): Promise<Extraction> {
  const page = decodePage(await readFile(file.path));
  // An empty result leads to the plain HTML reader below, so a page can be read without the
  // converter.
  const markdown = await pageToMarkdown(page, ctx);
  if (markdown) return textBy('pandoc', file, markdown);
  const { htmlToText } = await import('../../../platform/net/html-text.ts');
  return textBy('html', file, htmlToText(page).text);
}

async function recognise(file: SourceFile, { config, t, runCommand: run = runCommand }: SourceContext) {
  const cfg = config.knowledge.ingest;
  const lang = pdfOcrLang(cfg.pdfOcrLang);
  const limits = { timeoutMs: cfg.commandTimeoutMs, maxBytes: cfg.maxFileBytes };
  const outcome = await ocrPdfWithTesseract(file.path, { run, cfg, t, lang, ...limits });
  const { text, truncated, maxPages, failedPages } = outcome;
  const hint = pdfOcrHint(outcome, { t, lang });
  // Without recognised text the file is only stored, but the result still reports the page limit
  // and the failed pages.
  const result = text ? extracted(file, 'document', text) : storeOnly(file, 'document');
  return { ...result, tool: PDF_OCR_TOOL, truncated, maxPages, failedPages, ...(hint && { hint }) };
}

async function readByPrograms(file: SourceFile, input: ExtractInput, ctx: SourceContext): Promise<Extraction> {
  const { externalTools, pdfOcr } = ctx.config.knowledge.ingest;
  // This setting also rules out OCR, even when the call asks for it.
  if (!externalTools) return storeOnly(file, 'document', ctx.t('knowledge.externalToolsOff'));

  const converted = await convertDocument(file, ctx);
  if ('text' in converted) return textBy(converted.tool, file, converted.text);
  const wantsOcr = input.ocr === true || pdfOcr === 'tesseract';
  // Reached only after the converters found no text in the PDF. The call or the settings must ask
  // for OCR, and the entry's present body must allow it.
  if (file.ext === 'pdf' && wantsOcr && isOcrEligibleBody(input.body)) return recognise(file, ctx);

  // The note lists each attempt with its reason, such as `pandoc (missing), libreoffice
  // (timeout)`.
  return storeOnly(file, 'document', ctx.t('knowledge.docExtractFailed', { tried: converted.tried.join(', ') }));
}

export function createDocumentExtractor(_spec: JsonObject, ctx: SourceContext): Extractor {
  return {
    kind: 'extractor',
    type: 'document',
    match: matchFiles('document'),
    async extract(input) {
      const file = await fileInfo(input, ctx.config.knowledge.ingest.maxFileBytes, ctx.t);
      // Pages leave here, before the damage check and the converters.
      if (isPage(file)) return readPage(file, ctx);
      // Every converter would be started in vain.
      if (isDamagedDocument(file.path, file.ext)) {
        return { ...storeOnly(file, 'document', ctx.t('knowledge.fileDamaged')), tool: 'ooxml' };
      }
      if (!OOXML_EXTS.has(file.ext)) return readByPrograms(file, input, ctx);

      const { text, skipped } = await ooxmlTextAsync(file.path, file.ext, { signal: input.signal, logger: ctx.logger });
      if (text.trim()) return textBy('ooxml', file, text);
      // Blank text isn't final, as the outside programs may still find some. If they don't, and
      // the first reader skipped something, the result is returned unaltered, because the file
      // can't be called empty.
      const result = await readByPrograms(file, input, ctx);
      // Naming the reader tells the kernel that the file is truly empty, and need not be read at every opening.
      return result.stored && !skipped ? { ...result, tool: 'ooxml' } : result;
    },
  };
}
