/** A part of a prompt, or the falsy value of the condition that left it out. */
type Piece = string | false | null | undefined;

export const lines = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n');

export const paragraphs = (...pieces: Piece[]): string => pieces.filter(Boolean).join('\n\n');

/** `body` between the markers of `tag`; nothing at all for an empty body. */
export function section(tag: string, body: Piece): string {
  const text = body ? body.trim() : '';
  return text && `<${tag}>\n${text}\n</${tag}>`;
}

/** Cuts every section of `tag` out of a text. */
export function takeSections(text: string, tag: string): { sections: string[]; rest: string } {
  const close = `</${tag}>`;
  const sections: string[] = [];
  let rest = '';
  for (let from = 0; ;) {
    const start = text.indexOf(`<${tag}>`, from);
    const end = start < 0 ? -1 : text.indexOf(close, start);
    if (end < 0) return { sections, rest: rest + text.slice(from) };
    rest += text.slice(from, start);
    from = end + close.length;
    sections.push(text.slice(start, from));
  }
}
