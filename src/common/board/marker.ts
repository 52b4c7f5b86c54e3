/** Parts a board's body: readable text before it, one line of JSON after it. */
export const CANVAS_MARK = '<!-- ostrel:canvas -->';

/** Where the payload's marker starts, or -1. It is the last one that begins a line, as a card may quote it. */
export function payloadMarkerAt(body: string): number {
  const lineBreak = body.lastIndexOf(`\n${CANVAS_MARK}`);
  if (lineBreak >= 0) return lineBreak + 1;
  return body.startsWith(CANVAS_MARK) ? 0 : -1;
}

/** The searchable text of any body. It is a prefix, so an offset into it is an offset into the body. */
export function indexBody(body: string): string {
  const at = payloadMarkerAt(body);
  return at < 0 ? body : body.slice(0, at);
}
