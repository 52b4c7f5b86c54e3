import { asNumber, asRecord, asText } from '../../../common/json.ts';
import { stampedName } from '../artifact-path.ts';
import type { Page } from '../input/page.ts';
import { pageScript } from '../page-script.ts';
import { saveArtifact } from './artifacts.ts';
import type { Call } from './call.ts';

const EVAL_INLINE_LIMIT = 2400;
const EVAL_PREVIEW = 2000;
const EVAL_CHUNK = 256 * 1024;
const EVAL_MAX_TOTAL = 16 * 1024 * 1024;

interface Evaluation {
  text: string;
  files: string[];
}

/**
 * Runs the call's expression once. A failure of the evaluation is never a reason to run it again: one that timed out
 * or navigated may have done its work.
 */
export async function smartEval(call: Call): Promise<Evaluation> {
  const { args, page } = call;
  const answer = asRecord(await page.evaluate(evalWrapper(args.expression)));
  const text = asText(answer.text);
  switch (answer.kind) {
    case 'whole':
      return { text, files: [] };
    case 'long': {
      const total = asNumber(answer.total);
      const capped = total > EVAL_MAX_TOTAL ? `; capped at ${EVAL_MAX_TOTAL} of ${total} chars` : '';
      return truncated(call, await pull(page, Math.min(total, EVAL_MAX_TOTAL)), { preview: text, total, capped });
    }
    case 'forbidden':
      return evaluateDirectly(call);
    default:
      throw new Error(text || 'evaluate failed');
  }
}

function evalWrapper(expression: string): string {
  const request = { expression, inlineLimit: EVAL_INLINE_LIMIT, previewLength: EVAL_PREVIEW };
  return pageScript('features/browser/assets/evaluate.js', request);
}

/** For a page that forbids evaluating text. The result then comes in one message, however long it is. */
async function evaluateDirectly(call: Call): Promise<Evaluation> {
  const value = await call.page.evaluate(call.args.expression);
  const text = typeof value === 'string' ? value : (JSON.stringify(value, null, 2) ?? String(value));
  if (text.length <= EVAL_INLINE_LIMIT) return { text, files: [] };
  return truncated(call, text, { preview: text.slice(0, EVAL_PREVIEW), total: text.length, capped: '' });
}

/** Fetches the text that the wrapper left in the page. A navigation takes it away, and ends the pull early. */
async function pull(page: Page, length: number): Promise<string> {
  let text = '';
  try {
    while (text.length < length) {
      const end = Math.min(text.length + EVAL_CHUNK, length);
      const slice = asText(await page.evaluate(`globalThis.__ostrelEval?.slice(${text.length}, ${end})`));
      if (!slice) break;
      text += slice;
    }
    return text;
  } finally {
    await page.tidy('Runtime.evaluate', { expression: 'delete globalThis.__ostrelEval' });
  }
}

function truncated(call: Call, text: string, note: { preview: string; total: number; capped: string }): Evaluation {
  const file = saveArtifact(call, stampedName('eval', 'txt'), text);
  return {
    text: `${note.preview}\n…(truncated ${note.total} chars, full output: ${file}${note.capped})`,
    files: [file],
  };
}
