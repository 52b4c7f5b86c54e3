// The outside programs that turn documents into text. Every one of them is optional.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { extOf } from './file-types.ts';
import { isGarbled } from './garbled.ts';
import { libreOfficeProfile } from './libreoffice-profile.ts';
import { OOXML_EXTS, ooxmlTextAsync } from './ooxml/in-worker.ts';
import { fillOnce } from './placeholders.ts';
import { type CommandResult, commandSandbox, READER_ENV, runCommand } from './run-command.ts';
import { withScratchDir } from './scratch-dir.ts';
import type { SourceContext } from './source-context.ts';
import type { SourceFile } from './source-file.ts';

type Template = [program: string, ...args: string[]];

const PDFTOTEXT: Template = ['pdftotext', '-layout', '{path}', '-'];
const PANDOC: Template = ['pandoc', '-t', 'gfm', '--wrap=none', '{path}'];
const PANDOC_BOOK: Template = ['pandoc', '-f', 'epub-raw_html', '-t', 'gfm', '--wrap=none', '{path}'];
const TEXTUTIL: Template = ['textutil', '-convert', 'txt', '-stdout', '{path}'];

/** Commas, double quotes and UTF-8. Left to choose, LibreOffice writes "?" for what its encoding lacks. */
const UTF8_CSV = 'csv:Text - txt - csv (StarCalc):44,34,76';

const officeTo = (format: string) =>
  ['libreoffice', 'soffice'].map((program): Template => [
    program,
    '--headless',
    '--convert-to',
    format,
    '--outdir',
    '{out}',
    '{path}',
  ]);

/** The argument vectors to try for an extension, in order. `{out}` stands for a fresh output directory. */
export function documentCommands(ext: string, platform = process.platform): Template[] {
  const textutil = platform === 'darwin' ? [TEXTUTIL] : [];
  if (ext === 'pdf') return [PDFTOTEXT];
  if (ext === 'epub') return [PANDOC_BOOK];
  if (ext === 'doc') return [...textutil, ...officeTo('txt:Text')];
  // Pandoc passes over text boxes, and with them over the whole text of some documents.
  if (ext === 'docx') return [PANDOC, ...textutil, ...officeTo('txt:Text')];
  // Pandoc loses the heading rows of the tables in the one and letters in the other, and plain text loses the tables.
  if (ext === 'odt' || ext === 'rtf') return [...officeTo('html'), ...officeTo('txt:Text'), PANDOC, ...textutil];
  // LibreOffice can't write slides as text, nor more than one sheet, but it writes the formats that we read ourselves.
  if (['xls', 'ods', 'numbers'].includes(ext)) return [...officeTo('xlsx'), ...officeTo(UTF8_CSV)];
  if (['ppt', 'pptx', 'pptm', 'odp', 'key'].includes(ext)) return officeTo('pptx');
  if (ext === 'xlsx' || ext === 'xlsm') return officeTo(UTF8_CSV);
  return officeTo('txt:Text');
}

async function readOutputFile(dir: string): Promise<string> {
  const name = (await readdir(dir)).find((file) => /\.(?:txt|csv|html|pptx|xlsx)$/i.test(file));
  if (!name) return '';
  const [path, ext] = [join(dir, name), extOf(name)];
  if (OOXML_EXTS.has(ext)) return (await ooxmlTextAsync(path, ext)).text;
  const text = await readFile(path, 'utf8');
  if (ext !== 'html') return text;
  const { htmlToText } = await import('../../../platform/net/html-text.ts');
  return htmlToText(text).text;
}

function convertWith(template: Template, path: string, ctx: SourceContext): Promise<CommandResult> {
  const { commandTimeoutMs: timeoutMs, maxFileBytes: maxBytes } = ctx.config.knowledge.ingest;
  const writesFile = template.includes('{out}');
  return withScratchDir('ostrel-kb-doc-', async (out) => {
    const argv = template.map((arg) => fillOnce(arg, { path, out }));
    const confined = commandSandbox(ctx, writesFile ? [out] : []);
    // LibreOffice does not start unless it can put a socket in /tmp or /var/tmp, whatever TMPDIR says.
    const sandbox = confined && { ...confined, ownVarTmp: writesFile };
    // Only LibreOffice writes files.
    const env = writesFile ? { ...READER_ENV, ...(await libreOfficeProfile(join(out, 'profile'))) } : READER_ENV;
    const result = await (ctx.runCommand ?? runCommand)(argv, { timeoutMs, maxBytes, env, sandbox });
    return result.ok && writesFile ? { ...result, stdout: await readOutputFile(out) } : result;
  });
}

/** Books wrap all they say in tags for their looks. In code, they are what the book is about. */
function withoutWrappers(markdown: string): string {
  const wrapper = /(^```[^]*?^```|^ {4}.*|`[^`\n]+`)|<\/?(?:div|span)(?: [^>]*)?>/gm;
  return markdown.replace(wrapper, (_, code: string | undefined) => code ?? '');
}

function whyNoText({ missing, timeout, error }: CommandResult): string {
  if (missing) return 'missing';
  return timeout ? 'timeout' : error?.slice(0, 60) || 'empty';
}

/** The text of the first converter that gives any, or else a note on each attempt. */
export async function convertDocument(
  { path, ext }: SourceFile,
  ctx: SourceContext,
): Promise<{ text: string; tool: string } | { tried: string[] }> {
  const tried: string[] = [];
  let hasLibreOffice = false;
  for (const template of documentCommands(ext)) {
    const [program] = template;
    // It goes by either name, and would only fail again.
    if (program === 'soffice' && hasLibreOffice) continue;
    const result = await convertWith(template, path, ctx);
    hasLibreOffice ||= program === 'libreoffice' && !result.missing;
    const output = result.ok ? result.stdout : '';
    const text = (ext === 'epub' ? withoutWrappers(output) : output).trim();
    // LibreOffice opens any file as a text.
    if (text && !isGarbled(text)) return { text, tool: program };
    tried.push(`${program} (${whyNoText(result)})`);
  }
  return { tried };
}
