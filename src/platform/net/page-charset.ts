import { decodeUnlabelled } from '../../common/text-encoding.ts';

const BYTE_ORDER_MARKS = { efbbbf: 'utf-8', fffe: 'utf-16le', feff: 'utf-16be' };

/** How far into a page its own declaration is looked for. */
const SNIFF_BYTES = 2048;

function charsetOf(bytes: Buffer, contentType: string): string | undefined {
  const start = bytes.toString('hex', 0, 3);
  const marked = Object.entries(BYTE_ORDER_MARKS).find(([mark]) => start.startsWith(mark))?.[1];
  const declared = marked ?? /charset\s?=\s?["']?([\w.:-]+)/i.exec(contentType)?.[1];
  if (declared || !/^$|html|xml/i.test(contentType)) return declared;
  const head = bytes.toString('latin1', 0, SNIFF_BYTES);
  const inPage = /<(?:meta|\?xml)\s[^<>]*?(?:charset|encoding)\s?=\s?["']?([\w.:-]+)/i.exec(head)?.[1];
  // A declaration that could be read as ASCII is not in UTF-16, whatever it says.
  return inPage && !/^utf-?16/i.test(inPage) ? inPage : undefined;
}

/** A page's text, in the character set that its byte order mark, its `Content-Type` or its markup names, or its bytes suggest. */
export function decodePage(bytes: Buffer, contentType = ''): string {
  const charset = charsetOf(bytes, contentType);
  try {
    if (charset) return new TextDecoder(charset).decode(bytes);
  } catch {
    // The page names a character set that does not exist.
  }
  return decodeUnlabelled(bytes);
}
