import { escapeHtml } from './escape-html.ts';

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

export function isSvg(text: string): boolean {
  return /<svg[\s>]/i.test(text);
}

/** The logo under which an app without one is published. */
export function emojiSvg(emoji: string): string {
  const text = escapeHtml(emoji.trim() || '📦');
  return (
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512">' +
    '<rect width="512" height="512" rx="112" fill="#1c2033"/>' +
    `<text x="256" y="256" dy="0.06em" font-size="300" text-anchor="middle" dominant-baseline="central">${text}</text>` +
    '</svg>'
  );
}
