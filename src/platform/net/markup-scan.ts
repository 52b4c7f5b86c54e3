// Steps for flattening untrusted markup. Each costs in proportion to the text, however it is malformed.

/** Where a global pattern next matches, or -1. */
export function searchFrom(text: string, pattern: RegExp, from: number): number {
  pattern.lastIndex = from;
  return pattern.exec(text)?.index ?? -1;
}

/** Replaces everything from an opening to the nearest closing. What is never closed stays. */
function replaceSpans(text: string, opening: RegExp, closing: RegExp, by: string): string {
  let kept = '';
  let done = 0;
  for (;;) {
    const start = searchFrom(text, opening, done);
    if (start < 0 || searchFrom(text, closing, opening.lastIndex) < 0) return kept + text.slice(done);
    kept += text.slice(done, start) + by;
    done = closing.lastIndex;
  }
}

export function replaceScriptsAndStyles(html: string, by: string): string {
  const scriptless = replaceSpans(html, /<script\b/gi, /<\/script>/gi, by);
  return replaceSpans(scriptless, /<style\b/gi, /<\/style>/gi, by);
}

export function removeComments(html: string): string {
  return replaceSpans(html, /<!--/g, /-->/g, '');
}

/** Puts a space in place of each tag. */
export function blankTags(html: string): string {
  // Past the last ">" the pattern would run to the end of the text once for every "<".
  const end = html.includes('>') ? html.lastIndexOf('>') + 1 : 0;
  return html.slice(0, end).replace(/<[^>]+>/g, ' ') + html.slice(end);
}

export function collapseSpace(text: string): string {
  // Most runs are one plain space already, and leaving those alone is several times faster.
  return text.replace(/\s\s+|[^\S ]/g, ' ').trim();
}

/** Empty for a number that names no character. */
function characterOf(codePoint: number): string {
  return codePoint > 0 && codePoint <= 0x10ffff ? String.fromCodePoint(codePoint).toWellFormed() : '';
}

export function decodeDecimalReferences(text: string): string {
  return text.replace(/&#(\d+);/g, (_, digits: string) => characterOf(Number(digits)));
}

export function decodeHexReferences(text: string): string {
  return text.replace(/&#x([\da-f]+);/gi, (_, digits: string) => characterOf(parseInt(digits, 16)));
}
