import { sha256 } from '@noble/hashes/sha2.js';
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { toBase64 } from '../../../widgets/base64.ts';

/** The policy of a page that is exported as one file: it runs its own script, if it has one, and loads nothing. */
export function exportCSP(script: string | null | undefined): string {
  const hash = script === null || script === undefined ? 'none' : `sha256-${toBase64(sha256(utf8ToBytes(script)))}`;
  const policy = [
    "default-src 'none'",
    'img-src data:',
    'font-src data:',
    "style-src 'unsafe-inline'",
    `script-src '${hash}'`,
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
  return `<meta http-equiv="Content-Security-Policy" content="${policy}">`;
}

interface FontFile {
  family: string;
  style: string;
  range: string;
  url: string;
  weights: number[];
}

/** The rules that bring the suite's own fonts along in an exported page, as far as its text names them. */
export async function embedFonts(html: string): Promise<string> {
  const folder = new URL('../fonts/', document.baseURI);
  const sheet = await fetched(new URL('fonts.css', folder));
  const bold = /bold|font-weight["]?\s*[:=]\s*"?[6-9]00/i.test(html);
  const italic = /italic/i.test(html);
  const files = new Map<string, FontFile>();
  for (const [, rule = ''] of (await sheet.text()).matchAll(/@font-face\s*\{([^}]*)\}/g)) {
    const font = fontFile(rule);
    const weight = font.weights[0] ?? 400;
    if (!html.includes(font.family) || (weight > 400 && !bold) || (font.style === 'italic' && !italic)) continue;
    const known = files.get(font.url);
    if (known) known.weights.push(...font.weights);
    else files.set(font.url, font);
  }
  const rules = [...files.values()].map(async ({ family, style, range, url, weights }) => {
    const bytes = new Uint8Array(await (await fetched(new URL(url, folder))).arrayBuffer());
    const weight = [...new Set([Math.min(...weights), Math.max(...weights)])].join(' ');
    const source = `src:url(data:font/woff2;base64,${toBase64(bytes)}) format('woff2')`;
    return `@font-face{font-family:'${family}';font-style:${style};font-weight:${weight};${source}${range}}`;
  });
  return (await Promise.all(rules)).join('\n');
}

async function fetched(url: URL): Promise<Response> {
  const response = await fetch(url);
  if (!response.ok) throw new Error(`${url.pathname}: HTTP ${response.status}`);
  return response;
}

function fontFile(rule: string): FontFile {
  const value = (name: string) => new RegExp(`${name}\\s*:\\s*([^;]+)`).exec(rule)?.[1]?.trim() ?? '';
  const range = value('unicode-range');
  return {
    family: value('font-family').replace(/^["']|["']$/g, ''),
    style: value('font-style') || 'normal',
    // A face that is split by script loads only the parts that a text needs.
    range: range && `;unicode-range:${range}`,
    url: /url\(\s*["']?([^"')]+)/.exec(rule)?.[1] ?? '',
    weights: (value('font-weight').match(/\d+/g) ?? ['400']).map(Number),
  };
}
