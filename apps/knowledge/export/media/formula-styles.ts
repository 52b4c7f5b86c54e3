/*
 * Builds one style sheet that needs no further requests: it fetches the sheet, drops the font
 * formats other than WOFF2 and puts each remaining font in as a data URL.
 */
import { toBase64 } from '../../../../web/widgets/base64.ts';
import { loadOnce } from '../../../../web/widgets/load-once.ts';

const SHEET = 'lib/ostrel-office/shared/katex.css';
/**
 * The bracket right after the extension keeps ".woff2" from matching.
 */
const OTHER_FORMATS = /,\s*url\([^)]*\.(?:woff|ttf)\)\s*format\([^)]*\)/g;
const FONT = /url\(([^)]*\.woff2)\)/g;

const sheets = new Map<string, Promise<string>>();

/** The style sheet of typeset formulas with its fonts in it, as a picture can load none. */
export function formulaStyles(page = document.baseURI): Promise<string> {
  const address = new URL(SHEET, page).href;
  return loadOnce(sheets, address, async () => {
    const sheet = (await (await fetched(address)).text()).replaceAll(OTHER_FORMATS, '');
    // A font named several times is fetched once.
    const names = [...new Set([...sheet.matchAll(FONT)].map(([, name = '']) => name))];
    // Names are relative to the sheet, not the page. One failed font rejects the whole sheet.
    const fonts = new Map(
      await Promise.all(names.map(async (name) => [name, await dataUrl(new URL(name, address).href)] as const)),
    );
    return sheet.replaceAll(FONT, (_, name: string) => `url(${fonts.get(name)})`);
  });
}

async function fetched(address: string): Promise<Response> {
  const answer = await fetch(address);
  // fetch resolves even for a 404.
  if (!answer.ok) throw new Error(`${address}: ${answer.status}`);
  return answer;
}

async function dataUrl(address: string): Promise<string> {
  const bytes = new Uint8Array(await (await fetched(address)).arrayBuffer());
  return `data:font/woff2;base64,${toBase64(bytes)}`;
}
