import { plainText } from '../../../common/knowledge/plain-text.ts';

/** An excerpt around the first of the query's tokens that occurs in the text. */
export function makeSnippet(text: string, queryTokens: readonly string[] = [], maxChars = 300): string {
  const plain = plainText(text);
  if (plain.length <= maxChars) return plain;
  const lower = plain.toLowerCase();
  const hits = queryTokens.map((token) => lower.indexOf(token.toLowerCase())).filter((at) => at >= 0);
  const start = hits.length > 0 ? Math.max(0, Math.min(...hits) - Math.floor(maxChars / 3)) : 0;
  const end = start + maxChars;
  return (start > 0 ? '…' : '') + plain.slice(start, end) + (end < plain.length ? '…' : '');
}
