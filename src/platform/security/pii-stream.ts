import { maskPii } from './pii.ts';

/** What keys, addresses and numbers are written with. */
const TOKEN_CHAR = /[\w.%+@-]/;
/** A group of a card or mobile number and the blank after it: the only white space that a finding can span. */
const OPEN_NUMBER = /(?:\d{4}|1[3-9]\d|86)\s$/;
const LOOK_BEHIND = 5;

export interface PiiStream {
  /** Takes the next piece of the text and answers the masked text that has become safe to show, often empty. */
  push(delta: string): string;
  /** Answers what was still held back. All answers, joined, are `maskPii` of the whole text. */
  end(): string;
}

/** Masks a text while it grows, holding back only a tail that may yet turn into something to mask. */
export function createPiiStream(isKnown?: (found: string) => boolean): PiiStream {
  let held = '';
  let recent = '';
  return {
    push(delta) {
      const window = recent + delta;
      const cut = holdStart(window, recent.length) - recent.length;
      recent = window.slice(-LOOK_BEHIND);
      if (cut < 0) {
        held += delta;
        return '';
      }
      const settled = held + delta.slice(0, cut);
      held = delta.slice(cut);
      return maskPii(settled, isKnown);
    },
    end() {
      const rest = held;
      held = recent = '';
      return maskPii(rest, isKnown);
    },
  };
}

/** The masked form of as much of a growing text as no continuation can change. */
export function maskPiiStable(text: string): string {
  return createPiiStream().push(text);
}

/** The last position, at or after `from`, that no finding can straddle whatever follows; -1 when there is none. */
function holdStart(text: string, from: number): number {
  for (let at = text.length; at >= Math.max(from, 1); at--) {
    if (TOKEN_CHAR.test(text.charAt(at - 1))) continue;
    const digitMayFollow = at === text.length || /\d/.test(text.charAt(at));
    if (!digitMayFollow || !OPEN_NUMBER.test(text.slice(Math.max(0, at - LOOK_BEHIND), at))) return at;
  }
  return -1;
}
