import { readFile } from 'node:fs/promises';
import type { JsonObject } from '../../../common/json.ts';
import { isOcrEligibleBody } from '../../../common/knowledge/queued-text.ts';
import { decodePage } from '../../../platform/net/page-charset.ts';
import type { ExtractInput, Extraction, Extractor } from '../contracts.ts';
import { convertDocument } from './converters.ts';
import { OOXML_EXTS, ooxmlTextAsync } from './ooxml/in-worker.ts';
import { ocrPdfWithTesseract, PDF_OCR_TOOL, pdfOcrHint, pdfOcrLang } from './pdf-ocr.ts';
import { runCommand } from './run-command.ts';
import type { SourceContext } from './source-context.ts';
import { extracted, fileInfo, matchFiles, type SourceFile, storeOnly } from './source-file.ts';

const textBy = (tool: string, file: SourceFile, text: string) => ({ ...extracted(file, 'document', text), tool });

async function readHtml(file: SourceFile): Promise<Extraction | undefined> {
  if (file.ext !== 'html' && file.ext !== 'htm') return undefined;
  const { htmlToText } = await import('../../../platform/net/html-text.ts');
  return textBy('html', file, htmlToText(decodePage(await readFile(file.path))).text);
}

async function recognise(file: SourceFile, { config, t, runCommand: run = runCommand }: SourceContext) {
  const cfg = config.knowledge.ingest;
  const lang = pdfOcrLang(cfg.pdfOcrLang);
  const limits = { timeoutMs: cfg.commandTimeoutMs, maxBytes: cfg.maxFileBytes };
  const outcome = await ocrPdfWithTesseract(file.path, { run, cfg, t, lang, ...limits });
  const { text, truncated, maxPages, failedPages } = outcome;
  const hint = pdfOcrHint(outcome, { t, lang });
  const result = text ? extracted(file, 'document', text) : storeOnly(file, 'document');
  return { ...result, tool: PDF_OCR_TOOL, truncated, maxPages, failedPages, ...(hint && { hint }) };
}

/** The text that outside programs give, with the built-in HTML conversion as the last resort. */
async function readByPrograms(file: SourceFile, input: ExtractInput, ctx: SourceContext): Promise<Extraction> {
  const { externalTools, pdfOcr } = ctx.config.knowledge.ingest;
  if (!externalTools) return (await readHtml(file)) ?? storeOnly(file, 'document', ctx.t('knowledge.externalToolsOff'));

  const converted = await convertDocument(file, ctx);
  if ('text' in converted) return textBy(converted.tool, file, converted.text);
  const wantsOcr = input.ocr === true || pdfOcr === 'tesseract';
  if (file.ext === 'pdf' && wantsOcr && isOcrEligibleBody(input.body)) return recognise(file, ctx);

  const html = await readHtml(file);
  if (html?.text) return html;
  return storeOnly(file, 'document', ctx.t('knowledge.docExtractFailed', { tried: converted.tried.join(', ') }));
}

export function createDocumentExtractor(_spec: JsonObject, ctx: SourceContext): Extractor {
  return {
    kind: 'extractor',
    type: 'document',
    match: matchFiles('document'),
    async extract(input) {
      const file = await fileInfo(input, ctx.config.knowledge.ingest.maxFileBytes, ctx.t);
      if (!OOXML_EXTS.has(file.ext)) return readByPrograms(file, input, ctx);

      const { text, skipped } = await ooxmlTextAsync(file.path, file.ext, { signal: input.signal, logger: ctx.logger });
      if (text.trim()) return textBy('ooxml', file, text);
      const result = await readByPrograms(file, input, ctx);
      // Naming the reader tells the kernel that the file is truly empty, and need not be read at every opening.
      return result.stored && !skipped ? { ...result, tool: 'ooxml' } : result;
    },
  };
}
