interface WrittenLink {
  start: number;
  end: number;
  label: string;
  address: string;
}

const ADDRESS = /[^)\s]*/y;

/** What follows an address, by the form that a double quote has in the text: a title or none, and the bracket. */
const ENDINGS = {
  plain: /(?:\s+"[^"]*")?\)/y,
  escaped: /(?:\s+&quot;(?:(?!&quot;).)*&quot;)?\)/sy,
};

/**
 * The links `[label](address "title")` of a text, or with the opener "![" its images, which need no label.
 * One pattern for all of it would read the rest of the text again from every bracket that leads nowhere.
 */
export function* findLinks(text: string, opener: '[' | '![', form: keyof typeof ENDINGS): Generator<WrittenLink, void> {
  /** An address that begins before this place runs into it, and no link ends there. */
  let deadEnd = -1;
  let next = 0;
  for (let start; (start = text.indexOf(opener, next)) >= 0;) {
    const labelEnd = text.indexOf(']', start);
    if (labelEnd < 0) return;
    // The openers inside the label share its end, and so its fate.
    next = labelEnd + 1;
    const label = text.slice(start + opener.length, labelEnd);
    const from = labelEnd + 2;
    if (text[next] !== '(' || from <= deadEnd || (!label && opener === '[')) continue;

    const address = matchAt(ADDRESS, text, from);
    if (!address) continue;
    const ending = matchAt(ENDINGS[form], text, from + address.length);
    if (ending) {
      next = from + address.length + ending.length;
      yield { start, end: next, label, address };
    } else {
      deadEnd = from + address.length;
    }
  }
}

function matchAt(sticky: RegExp, text: string, index: number): string {
  sticky.lastIndex = index;
  return sticky.exec(text)?.[0] ?? '';
}
