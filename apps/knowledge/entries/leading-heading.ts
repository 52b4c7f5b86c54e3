const LEADING_H1 = /^\s*#(?!#)\s+\S[^\n]*(?:\n|$)/;

/** The body with this title as its leading heading; an empty title takes the heading away. */
export function setLeadingMdH1(body: string, title: string): string {
  const heading = title.trim() && `# ${title.trim()}\n`;
  const found = LEADING_H1.exec(body)?.[0];
  if (found === undefined) {
    if (!heading) return body;
    return body.trim() ? `${heading}\n${body.trimStart()}` : heading;
  }
  const rest = body.slice(found.length);
  return heading ? heading + rest : rest.replace(/^\n/, '');
}

export const stripLeadingMdH1 = (body: string) => setLeadingMdH1(body, '');
