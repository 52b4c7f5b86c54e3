/*
 * Turns the screenshots handed in as base64 into bytes with a name and a path for the archive.
 * They are handled in order, since each name depends on those already taken, and one bad picture
 * fails the whole list.
 */
import { posix } from 'node:path';
import { type Screenshot, SCREENSHOT_MAX_BYTES, SCREENSHOT_MAX_COUNT } from '../../../common/market.ts';
import { SCREENSHOT_DIR } from '../archive/format.ts';

export interface PreparedScreenshot {
  name: string;
  mime: string;
  /** Within the archive. */
  path: string;
  data: Buffer;
}

/**
 * Backslashes become slashes first, so "C:\pics\a.png" also shrinks to "a.png". A name with
 * nothing usable left becomes "shot-1.png" for the first picture.
 */
function plainName(given: string, position: number): string {
  // oxlint-disable-next-line no-control-regex
  const name = posix.basename(given.replaceAll('\\', '/')).replace(/[\u0000-\u001f\u007f]/g, '_');
  return ['', '.', '..'].includes(name.trim()) ? `shot-${position + 1}.png` : name.trim();
}

function decode(dataBase64: string, name: string): Buffer {
  const text = dataBase64.replace(/\s+/g, '');
  // Buffer.from skips characters that it does not know, so damaged text would otherwise decode to
  // a damaged picture without an error.
  if (/[^A-Za-z0-9+/]/.test(text.replace(/={1,2}$/, '')) || text.length % 4 === 1) {
    throw new Error(`invalid screenshot (${name})`);
  }
  const data = Buffer.from(text, 'base64');
  if (data.length > SCREENSHOT_MAX_BYTES) throw new Error(`screenshot too large (${name})`);
  return data;
}

/** The first few, decoded and under names that an archive tells apart. */
export function prepareScreenshots(screenshots: readonly Screenshot[]): PreparedScreenshot[] {
  const taken = new Set<string>();
  return screenshots.slice(0, SCREENSHOT_MAX_COUNT).map((shot, position) => {
    let name = plainName(shot.name, position).normalize('NFC');
    const { name: stem, ext } = posix.parse(name);
    // Names are compared in lower case: after "A.png", a second "a.png" becomes "a-2.png", and a
    // third "a-3.png".
    for (let counter = 2; taken.has(name.toLowerCase()); counter++) name = `${stem}-${counter}${ext}`;
    taken.add(name.toLowerCase());
    return { name, mime: shot.mime || 'image/png', path: SCREENSHOT_DIR + name, data: decode(shot.dataBase64, name) };
  });
}
