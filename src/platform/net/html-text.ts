import { Tokenizer, type TokenizerCallbacks } from 'htmlparser2';

const names = (list: string): ReadonlySet<string> => new Set(list.split(' '));

const UNSEEN = names('script style noscript template svg iframe object canvas select textarea title');
const PARAGRAPHS = names('p h1 h2 h3 h4 h5 h6 pre blockquote table figure dl hr section article header footer main');
const LINES = names('div li tr dt dd ul ol nav aside form fieldset address caption figcaption details summary');

/** Gathers text, and turns any number of requests for blanks and line breaks into the largest one. */
function createWriter() {
  const pieces: string[] = [];
  let [breaks, gap, marker] = [0, '', ''];
  return {
    breakLines: (count: number) => void (breaks = Math.max(breaks, count)),
    newLine: () => void (breaks = Math.min(2, breaks + 1)),
    separate: (by: string) => void (gap = by.length > gap.length ? by : gap),
    /** What the next text begins with, such as a bullet. */
    mark: (text: string) => void (marker = text),
    write(text: string): void {
      if (!text) return;
      if (pieces.length > 0) pieces.push(breaks > 0 ? '\n'.repeat(breaks) : gap);
      pieces.push(marker, text);
      [breaks, gap, marker] = [0, '', ''];
    },
    text: () => pieces.join('').trim(),
  };
}

const collapse = (text: string) => text.replace(/\s+/g, ' ');

/** Reports tags and decoded text in order. No tree is built, so the cost is linear however the page nests. */
function scan(html: string, on: { tag: (name: string, opens: boolean) => void; text: (text: string) => void }): void {
  const nameAt = (start: number, end: number) => html.slice(start, end).toLowerCase();
  const ignore = () => {};
  let opened = '';
  const callbacks: TokenizerCallbacks = {
    onopentagname: (start, end) => void (opened = nameAt(start, end)),
    onopentagend: () => on.tag(opened, true),
    onselfclosingtag() {
      on.tag(opened, true);
      on.tag(opened, false);
    },
    onclosetag: (start, end) => on.tag(nameAt(start, end), false),
    ontext: (start, end) => on.text(html.slice(start, end)),
    ontextentity: (code) => on.text(String.fromCodePoint(code)),
    onattribdata: ignore,
    onattribentity: ignore,
    onattribend: ignore,
    onattribname: ignore,
    oncdata: ignore,
    oncomment: ignore,
    ondeclaration: ignore,
    onprocessinginstruction: ignore,
    onend: ignore,
  };
  const tokenizer = new Tokenizer({ decodeEntities: true }, callbacks);
  tokenizer.write(html);
  tokenizer.end();
}

/** The text that a reader sees. Headings and list items keep a Markdown marker, and table cells a bar between them. */
export function htmlToText(html: string): { text: string; title: string } {
  const out = createWriter();
  /** For each open list, the number of its last item; NaN for a list of bullets. */
  const lists: number[] = [];
  let unseen: { name: string; depth: number } | undefined;
  let title = '';
  let titled = false;
  let preformatted = false;

  function listMarker(): string {
    const number = (lists.pop() ?? NaN) + 1;
    lists.push(number);
    return '  '.repeat(Math.min(lists.length - 1, 8)) + (number ? `${number}. ` : '- ');
  }

  function open(name: string): void {
    if (UNSEEN.has(name)) unseen = { name, depth: 1 };
    else if (name === 'br') out.newLine();
    else if (name === 'ul' || name === 'ol') lists.push(name === 'ol' ? 0 : NaN);
    else if (name === 'li') out.mark(listMarker());
    else if (name === 'td' || name === 'th') out.separate(' | ');
    else if (/^h[1-6]$/.test(name)) out.mark(`${'#'.repeat(Number(name[1]))} `);
  }

  function close(name: string): void {
    if (name === 'ul' || name === 'ol') lists.pop();
    else if (/^(?:li|h[1-6])$/.test(name)) out.mark('');
  }

  scan(html, {
    tag(name, opens) {
      if (unseen) {
        if (name === unseen.name) unseen.depth += opens ? 1 : -1;
        if (unseen.depth > 0) return;
        titled ||= name === 'title';
        unseen = undefined;
        return;
      }
      if (PARAGRAPHS.has(name)) out.breakLines(2);
      else if (LINES.has(name)) out.breakLines(1);
      if (name === 'pre') preformatted = opens;
      (opens ? open : close)(name);
    },
    text(raw) {
      if (unseen) {
        if (unseen.name === 'title' && !titled) title += raw;
      } else if (preformatted) {
        out.write(raw);
      } else {
        const text = collapse(raw);
        if (text.startsWith(' ')) out.separate(' ');
        out.write(text.trim());
        if (text.endsWith(' ')) out.separate(' ');
      }
    },
  });
  return { text: out.text(), title: collapse(title).trim() };
}
