import { commandSandbox, READER_ENV, runCommand } from './run-command.ts';
import type { SourceContext } from './source-context.ts';

const PANDOC_TIMEOUT_MS = 30_000;
/** Without the tags that only lay a page out. */
const HTML = 'html-native_divs-native_spans';

/** Empty when the converter is forbidden, missing or fails. */
export async function pageToMarkdown(html: string, ctx: SourceContext): Promise<string> {
  const { externalTools, maxFileBytes: maxBytes } = ctx.config.knowledge.ingest;
  if (!externalTools) return '';
  const sandbox = commandSandbox(ctx);
  const options = { input: html, timeoutMs: PANDOC_TIMEOUT_MS, maxBytes, env: READER_ENV, sandbox };
  const result = await (ctx.runCommand ?? runCommand)(['pandoc', '-f', HTML, '-t', 'gfm', '--wrap=none'], options);
  return result.ok ? result.stdout.trim() : '';
}
