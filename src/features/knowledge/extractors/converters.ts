// The outside programs that turn documents into text. Every one of them is optional.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ooxmlTextAsync } from './ooxml/in-worker.ts';
import { fillOnce } from './placeholders.ts';
import { type CommandResult, commandSandbox, runCommand } from './run-command.ts';
import { withScratchDir } from './scratch-dir.ts';
import type { SourceContext } from './source-context.ts';
import type { SourceFile } from './source-file.ts';

type Template = [program: string, ...args: string[]];

const PDFTOTEXT: Template = ['pdftotext', '-layout', '{path}', '-'];
const PANDOC: Template = ['pandoc', '-t', 'gfm', '--wrap=none', '{path}'];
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
  if (ext === 'epub') return [PANDOC];
  if (ext === 'doc') return [...textutil, ...officeTo('txt:Text')];
  if (['docx', 'rtf', 'odt', 'html', 'htm'].includes(ext)) return [PANDOC, ...textutil];
  // Some workbooks convert to no text at all; CSV gives at least their first sheet.
  if (['xlsx', 'xlsm', 'xls', 'ods'].includes(ext)) return [...officeTo('txt:Text'), ...officeTo(UTF8_CSV)];
  // LibreOffice cannot write slides as text, but it can write them in the format that we read ourselves.
  if (['ppt', 'odp', 'key'].includes(ext)) return [...officeTo('txt:Text'), ...officeTo('pptx')];
  return officeTo('txt:Text');
}

async function readOutputFile(dir: string): Promise<string> {
  const name = (await readdir(dir)).find((file) => /\.(?:txt|csv|pptx)$/i.test(file));
  if (!name) return '';
  const path = join(dir, name);
  return name.endsWith('.pptx') ? (await ooxmlTextAsync(path, 'pptx')).text : readFile(path, 'utf8');
}

function convertWith(template: Template, path: string, ctx: SourceContext): Promise<CommandResult> {
  const { commandTimeoutMs: timeoutMs, maxFileBytes: maxBytes } = ctx.config.knowledge.ingest;
  const writesFile = template.includes('{out}');
  return withScratchDir('ostrel-kb-doc-', async (out) => {
    const argv = template.map((arg) => fillOnce(arg, { path, out }));
    const confined = commandSandbox(ctx, writesFile ? [out] : []);
    // LibreOffice does not start unless it can put a socket in /tmp or /var/tmp, whatever TMPDIR says.
    const sandbox = confined && { ...confined, ownVarTmp: writesFile };
    const result = await (ctx.runCommand ?? runCommand)(argv, { timeoutMs, maxBytes, sandbox });
    return result.ok && writesFile ? { ...result, stdout: await readOutputFile(out) } : result;
  });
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
  for (const template of documentCommands(ext)) {
    const result = await convertWith(template, path, ctx);
    const text = result.ok ? result.stdout.trim() : '';
    if (text) return { text, tool: template[0] };
    tried.push(`${template[0]} (${whyNoText(result)})`);
  }
  return { tried };
}
