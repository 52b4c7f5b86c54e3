// Recognises the text of a scanned PDF, one rendered page at a time.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { clamp } from '../../../common/clamp.ts';
import type { KnowledgeConfig } from '../../../common/config.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { CommandResult, CommandRunner } from './run-command.ts';
import { discard, withScratchDir } from './scratch-dir.ts';

export const PDF_OCR_TOOL = 'pdf-ocr-tesseract';
const PDF_OCR_DEFAULT_LANG = 'chi_sim+eng';
const PDF_OCR_MAX_PAGES = 200;
const PDF_OCR_DPI_MIN = 72;
const PDF_OCR_DPI_MAX = 400;

interface OcrFailure {
  failedTool: 'pdfinfo' | 'pdftoppm' | 'tesseract';
  reason: 'missing' | 'timeout' | 'failed' | 'no-pages' | 'lang' | 'empty';
}

/** With a failure exactly when there is no text. */
export interface OcrOutcome extends Partial<OcrFailure> {
  text: string;
  /** How many were attempted. */
  pages: number;
  totalPages: number;
  maxPages: number;
  truncated: boolean;
  /**
   * Page numbers counted from 1, including pages given up without a try because a program is
   * missing.
   */
  failedPages: number[];
}

interface OcrOptions {
  run: CommandRunner;
  cfg: Pick<KnowledgeConfig['ingest'], 'pdfOcrMaxPages' | 'pdfOcrDpi'>;
  t: Translate;
  timeoutMs: number;
  maxBytes: number;
  lang: string;
}

/**
 * Text such as `"150"` is accepted and fractions are rounded. What is not a finite number, such as
 * undefined, gives the fallback, while a number out of range gives the nearer bound.
 */
function clampInt(value: unknown, min: number, max: number, fallback: number): number {
  const number = Number(value);
  return Number.isFinite(number) ? clamp(Math.round(number), min, max) : fallback;
}

/** Only language names pass, so that no other text can reach the argument vector. */
export function pdfOcrLang(value = ''): string {
  const lang = value.trim();
  // `chi_sim+eng` passes; `-l`, `Eng`, a name with a digit and an empty value all give the
  // default.
  return /^[a-z_]+(?:\+[a-z_]+)*$/.test(lang) ? lang : PDF_OCR_DEFAULT_LANG;
}

function failureOf(failedTool: OcrFailure['failedTool'], { missing, timeout, error }: CommandResult): OcrFailure {
  if (missing) return { failedTool, reason: 'missing' };
  // Tesseract reports a missing language only in its error text, so this is checked before the
  // general reasons.
  if (failedTool === 'tesseract' && /Failed loading language|Error opening data file/i.test(error)) {
    return { failedTool, reason: 'lang' };
  }
  return { failedTool, reason: timeout ? 'timeout' : 'failed' };
}

async function countPages(path: string, { run, timeoutMs }: OcrOptions): Promise<number | OcrFailure> {
  const info = await run(['pdfinfo', path], { timeoutMs: Math.min(timeoutMs, 30_000), maxBytes: 1024 * 1024 });
  if (!info.ok) return failureOf('pdfinfo', info);
  // A missing `Pages:` line gives NaN and a count of zero gives 0; both are falsy and end as
  // `no-pages`, so a number returned from here is at least 1.
  return Number(/^Pages:[ \t]*(\d+)/m.exec(info.stdout)?.[1]) || { failedTool: 'pdfinfo', reason: 'no-pages' };
}

async function recognisePage(
  path: string,
  page: string,
  dir: string,
  options: OcrOptions,
): Promise<string | OcrFailure> {
  const { run, cfg, timeoutMs, maxBytes, lang } = options;
  const dpi = String(clampInt(cfg.pdfOcrDpi, PDF_OCR_DPI_MIN, PDF_OCR_DPI_MAX, 200));
  const images = async () => (await readdir(dir)).filter((name) => /\.png$/i.test(name));
  try {
    const render = ['pdftoppm', '-png', '-r', dpi, '-f', page, '-l', page, path, join(dir, `p${page}`)];
    const rendered = await run(render, { timeoutMs, maxBytes });
    if (!rendered.ok) return failureOf('pdftoppm', rendered);
    // pdftoppm adds its own page suffix to the given prefix, with a padding that depends on the
    // document, so the image is looked up by prefix. `p1` would also match `p10`, but the images
    // of one page are deleted before the next is rendered.
    const image = (await images()).find((name) => name.startsWith(`p${page}`));
    if (!image) return { failedTool: 'pdftoppm', reason: 'no-pages' };
    const read = await run(['tesseract', join(dir, image), 'stdout', '-l', lang, '--psm', '3'], {
      timeoutMs,
      maxBytes,
      // Its threads spin while they wait for each other: on a busy machine, a page takes ten times as long.
      env: { OMP_THREAD_LIMIT: '1' },
    });
    return read.ok ? read.stdout.trim() : failureOf('tesseract', read);
  } finally {
    // Runs after failures too, so the scratch directory holds the images of one page at most,
    // however long the document is.
    for (const name of await images()) await discard(join(dir, name));
  }
}

export async function ocrPdfWithTesseract(path: string, options: OcrOptions): Promise<OcrOutcome> {
  const maxPages = clampInt(options.cfg.pdfOcrMaxPages, 1, PDF_OCR_MAX_PAGES, 50);
  const totalPages = await countPages(path, options);
  if (typeof totalPages !== 'number') {
    return { text: '', pages: 0, totalPages: 0, maxPages, truncated: false, failedPages: [], ...totalPages };
  }

  // With 120 pages and a limit of 50, pages 1 to 50 are attempted and `truncated` is set.
  const pages = Math.min(totalPages, maxPages);
  const chunks: string[] = [];
  const failedPages: number[] = [];
  let firstFailure: OcrFailure | undefined;
  await withScratchDir('ostrel-kb-pdf-ocr-', async (dir) => {
    // Set once a program turns out to be missing. The remaining pages then take over this failure
    // without starting anything; after a timeout or another error, the next page is still tried.
    let hopeless: OcrFailure | undefined;
    for (let page = 1; page <= pages; page++) {
      const result: string | OcrFailure = hopeless ?? (await recognisePage(path, String(page), dir, options));
      if (typeof result !== 'string') {
        failedPages.push(page);
        firstFailure ??= result;
        if (result.reason === 'missing') hopeless = result;
      } else if (result) {
        // The heading carries the page's real number, so gaps left by other pages stay visible. A
        // page that was read but holds no text gets no heading and does not count as failed.
        chunks.push(`## ${options.t('knowledge.pdfOcrPage', { n: page })}\n\n${result}`);
      }
    }
  });

  const outcome = {
    text: chunks.join('\n\n'),
    pages,
    totalPages,
    maxPages,
    truncated: totalPages > maxPages,
    failedPages,
  };
  // The first failure overrides the default `empty`. Three blank pages give `empty`, but if the
  // second of them timed out, the outcome says `timeout` with the tool that did.
  return outcome.text ? outcome : { ...outcome, failedTool: 'tesseract', reason: 'empty', ...firstFailure };
}

/** Tells the user why there is no text, or what the text lacks. */
export function pdfOcrHint(outcome: OcrOutcome, { t, lang }: Pick<OcrOptions, 't' | 'lang'>): string {
  const {
    text,
    pages,
    totalPages,
    maxPages,
    truncated,
    failedPages,
    failedTool = 'pdfinfo',
    reason = 'failed',
  } = outcome;
  // Text means at least partial success, so only the cut and the failed pages are mentioned; when
  // neither applies, the hint is an empty string.
  if (text) {
    const cut = truncated && t('knowledge.pdfOcrTruncated', { pages: totalPages, max: maxPages });
    const failed = failedPages.length > 0 && t('knowledge.pdfOcrPagesFailed', { n: failedPages.length });
    return [cut, failed].filter(Boolean).join('\n');
  }
  if (reason === 'missing') return t('knowledge.pdfOcrMissing', { tool: failedTool });
  if (reason === 'lang') return t('knowledge.pdfOcrLangMissing', { lang });
  if (reason === 'empty') return t('knowledge.pdfOcrEmpty', { pages });
  return t('knowledge.pdfOcrFailed', { tool: failedTool, error: reason });
}
