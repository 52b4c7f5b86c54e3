import { clamp } from '../../../common/clamp.ts';
import { asRecord, asText, type JsonObject } from '../../../common/json.ts';
import { stampedName } from '../artifact-path.ts';
import { pageScript } from '../page-script.ts';
import { saveArtifact } from './artifacts.ts';
import { type Call, frameOf } from './call.ts';

const INLINE_LIMIT = 12_000;
const PREVIEW = 4000;
const SUMMARY_LIMIT = 20_000;

/** The page answers it with one member, named after the form, or with `error`. */
export function extractScript(what: string, { selector, max }: { selector: string; max?: number }): string {
  return pageScript('features/browser/assets/extract.js', { what, selector, max: clamp(max || 100, 1, 2000) });
}

/** Long Markdown and HTML go to a file; everything else is answered as JSON. */
export async function doExtract(call: Call): Promise<{ summary: string; files: string[] }> {
  const { args } = call;
  const { page } = frameOf(call) ?? call;
  const data: JsonObject = asRecord(await page.evaluate(extractScript(args.what, args)));
  if (data.error) throw new Error(asText(data.error));

  const markdown = asText(data.markdown);
  if (markdown.length > INLINE_LIMIT && args.save) {
    const file = saveArtifact(call, stampedName('extract', 'md'), markdown);
    return { summary: `${markdown.slice(0, PREVIEW)}\n…(truncated)`, files: [file] };
  }
  const html = asText(data.html);
  if (html.length > INLINE_LIMIT) {
    return {
      summary: `html saved (${html.length} chars)`,
      files: [saveArtifact(call, stampedName('extract', 'html'), html)],
    };
  }
  return { summary: JSON.stringify(data, null, 2).slice(0, SUMMARY_LIMIT), files: [] };
}
