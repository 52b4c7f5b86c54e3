/*
 * Feeds hand-built headers to the type detection and checks format, dimensions and the border
 * between binary data and prose.
 */
import { expect, test } from 'vitest';
import { sniffFileMeta } from './file-meta.ts';

const zeros = (count: number) => '\0'.repeat(count);
const webp = (chunk: string) => `RIFF${zeros(4)}WEBP${chunk}`;

// The images measure 3 by 2 throughout; the BMP height is stored as -2, and the JPEG has a segment
// and a fill byte to skip before its frame header.
test.each([
  ['PNG', `\x89PNG${zeros(12)}\0\0\0\x03\0\0\0\x02`],
  ['JPEG', `\xff\xd8\xff\xe0\0\x04ab\xff\xff\xc2\0\x11\x08\0\x02\0\x03${zeros(4)}`],
  ['GIF', 'GIF89a\x03\0\x02\0'],
  ['WebP', webp(`VP8 ${zeros(10)}\x03\xc0\x02\0`)],
  ['WebP', webp(`VP8L${zeros(4)}\x2f\x02\x40\0\0`)],
  ['WebP', webp(`VP8X${zeros(8)}\x02\0\0\x01\0\0`)],
  ['BMP', `BM${zeros(16)}\x03\0\0\0\xfe\xff\xff\xff`],
])('a %s header gives its dimensions', (format, head) => {
  expect(sniffFileMeta(Buffer.from(head, 'latin1'))).toMatchObject({ format, kind: 'image', width: 3, height: 2 });
});

// The cut-off PNG is below the minimum length, so its NUL makes it generic binary.
test.each([
  ['%PDF-1.7', 'PDF'],
  ['PK\x03\x04', 'ZIP'],
  ['\x1f\x8b', 'GZIP'],
  ['\0\0\0\x18ftypheic', 'MP4'],
  ['ID3\x04\0', 'MP3'],
  ['\x89PNG\0', ''],
  ['BMW is a maker of cars and motorcycles', undefined],
  ['ID3 tags name the artist', undefined],
  ['', undefined],
])('%j is sniffed as %j', (head, format) => {
  expect(sniffFileMeta(Buffer.from(head, 'latin1'))?.format).toBe(format);
});
