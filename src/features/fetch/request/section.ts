import { MAX_OUTPUT } from '../../../agent/tools/result.ts';
import { humanSize } from '../../../common/human-size.ts';
import type { DeliveredFile } from '../../../common/message/record.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import type { FetchRequestSpec } from './spec.ts';

/** How much is shown of a body that was saved instead. */
export const FETCH_PREVIEW_CHARS = 4000;

/** One request's section of the result. */
export interface FetchOutcome {
  isError: boolean;
  lines: string[];
  file?: DeliveredFile;
}

interface Head {
  url: string;
  status: number;
  statusText: string;
  elapsed: number;
  contentType: string;
  location?: string | null;
  /** Given only where it is another than the address asked for. */
  finalUrl?: string;
}

export function failedOutcome(...lines: string[]): FetchOutcome {
  return { isError: true, lines };
}

export function statusBlock(head: Head, { method, format, include_headers }: FetchRequestSpec, t: Translate): string[] {
  const { url, status, statusText, elapsed, contentType, location, finalUrl } = head;
  const lines = [t('builtin.fetchStatusLine', { method, url, status, statusText, elapsed })];
  if (include_headers) {
    if (contentType) lines.push(`Content-Type: ${contentType}`);
    if (location) lines.push(`Location: ${location}`);
    if (finalUrl) lines.push(`Final-URL: ${finalUrl}`);
    lines.push(t('builtin.fetchFormatLine', { format }));
  }
  if (status === 403) lines.push(t('builtin.fetchForbiddenHint'));
  return lines;
}

export function previewOf(text: string): string {
  return text.slice(0, FETCH_PREVIEW_CHARS).toWellFormed();
}

/** The beginning of a text that is too long to show, and where the whole of it lies. */
export function savedLongLines(text: string, path: string, bytes: number, t: Translate): string[] {
  const saved = { path, size: humanSize(bytes), chars: text.length, preview: FETCH_PREVIEW_CHARS };
  return [previewOf(text), '', t('builtin.fetchSavedLong', saved)];
}

export function truncateFetchOutput(text: string, t: Translate): string {
  const count = text.length - MAX_OUTPUT;
  return count > 0 ? text.slice(0, MAX_OUTPUT).toWellFormed() + t('builtin.fetchOutputTruncated', { count }) : text;
}
