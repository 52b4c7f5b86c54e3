/**
 * Noncharacters that stand for the marks of whole quotations. A mark that closes a quotation must never be read as one
 * that opens a value: whatever follows would be masked with it, and a command could hide behind `"API_KEY="`.
 */
const [OPEN_DOUBLE, CLOSE_DOUBLE, OPEN_SINGLE, CLOSE_SINGLE] = [0xfdd0, 0xfdd1, 0xfdd2, 0xfdd3] as const;
export const CLOSING_MARKS = '\uFDD1\uFDD3';

const [DOUBLE, SINGLE, BACKSLASH] = [0x22, 0x27, 0x5c] as const;
/** A comment, a here-document and `$'…'` hold quotation marks that quote nothing, or do so in some shells only. */
const UNSURE_QUOTING = /(?:^|[\s;&|()])#|<<|\$'/;

/** A dollar sign or a backtick that begins no command of its own, as `$(…)` does, also within double quotes. */
const INERT = String.raw`\$(?!\()|${'`'}(?![^${'`'}\uFDD0-\uFDD3]*${'`'})`;

/**
 * A shell argument, or its beginning when a command or another file follows within it. A mark without a partner quotes
 * only what can hold no second command.
 */
export const SHELL_ARGUMENT = `(?:${[
  `\uFDD0[^\uFDD1$\`]*(?:(?:${INERT})[^\uFDD1$\`]*)*\uFDD1?`,
  '\uFDD2[^\uFDD3]*\uFDD3',
  String.raw`"[^"\\;|&\r\n$${'`'}\uFDD1\uFDD3]*(?:(?:\\[^\uFDD1\uFDD3]|${INERT})[^"\\;|&\r\n$${'`'}\uFDD1\uFDD3]*)*"?`,
  String.raw`'[^';|&\r\n\uFDD1\uFDD3]*'?`,
  String.raw`\\[^\uFDD1\uFDD3]?`,
  String.raw`[^\s"'\\|;&<>$${'`'}\uFDD0-\uFDD3]+`,
  INERT,
].join('|')})+`;

/** Runs `redact` on the text with its quotations marked, also those within another one, as in `sh -c 'echo "a"'`. */
export function withQuotations(text: string, redact: (marked: string) => string): string {
  if (!/["']/.test(text)) return redact(text);
  const plain = text.replace(/[\uFDD0-\uFDD3]/g, '\uFFFD');
  const redacted = redact(UNSURE_QUOTING.test(plain) ? plain : markQuotations(plain));
  return redacted.replace(/[\uFDD0\uFDD1]/g, '"').replace(/[\uFDD2\uFDD3]/g, "'");
}

function markQuotations(text: string): string {
  const units = new Uint16Array(text.length).map((_, at) => text.charCodeAt(at));
  markWithin(units, 0, units.length);
  return Buffer.from(units.buffer).toString('utf16le');
}

function markWithin(units: Uint16Array, start: number, end: number): void {
  for (let at = start; at < end; at++) {
    const quote = units[at];
    if (quote === BACKSLASH) at++;
    if (quote !== DOUBLE && quote !== SINGLE) continue;
    let close = at + 1;
    while (close < end && units[close] !== quote) close += quote === DOUBLE && units[close] === BACKSLASH ? 2 : 1;
    // Without its partner it quotes all the rest, so nothing there is certain.
    if (close >= end) return;
    markWithin(units, at + 1, close);
    units[at] = quote === DOUBLE ? OPEN_DOUBLE : OPEN_SINGLE;
    units[close] = quote === DOUBLE ? CLOSE_DOUBLE : CLOSE_SINGLE;
    at = close;
  }
}
