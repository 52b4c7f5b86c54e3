const UNSAFE = [
  /<\s*script\b[\s\S]*?(?:<\s*\/\s*script\s*>|$)/gi,
  /<\s*foreignObject\b[\s\S]*?(?:<\s*\/\s*foreignObject\s*>|$)/gi,
  /\son\w+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]+)/gi,
  /\s(?:xlink:)?href\s*=\s*(?:"\s*(?:javascript|https?):[^"]*"|'\s*(?:javascript|https?):[^']*')/gi,
];

/** A logo without scripts, foreign objects, event handlers and references to the outside. */
export function sanitizeSvg(svg: string): string {
  let text = svg;
  // Taking one piece out can join its neighbours into another.
  for (let before = ''; text !== before;) {
    before = text;
    for (const pattern of UNSAFE) text = text.replace(pattern, '');
  }
  return text;
}
