/*
 * Checks the zip writer and reader against each other, against JSZip and against damaged input.
 * The damaged archives mostly start as a valid one with a single entry, in which one byte is
 * overwritten, so that each message is tied to one field.
 */
import * as fc from 'fast-check';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { readZip } from './read-zip.ts';
import { writeZip } from './write-zip.ts';

/**
 * 250 bytes that repeat, so the entry is deflated and not stored.
 */
const single = (path: string) => writeZip([{ path, data: 'text '.repeat(50) }]);

/**
 * The position is a function because some fields can only be located in the finished archive.
 */
function patched(at: (zip: Buffer) => number, value: number): Buffer {
  const zip = single('a.txt');
  zip[at(zip)] = value;
  return zip;
}
const central = (zip: Buffer) => zip.indexOf('PK\x01\x02');

test('any bytes under any name come back as they were written', async () => {
  const content = fc.oneof(
    fc.uint8Array(),
    fc.string().map((text) => Buffer.from(text.repeat(20))),
  );
  await fc.assert(
    fc.property(fc.array(content, { maxLength: 5 }), (contents) => {
      const entries = contents.map((data, index) => ({ path: `目录/${index}.bin`, data: Buffer.from(data) }));
      expect(readZip(writeZip(entries))).toEqual(entries);
    }),
  );
});

test('archives pass to and from another implementation, with folders, descriptors and the longest comment', async () => {
  const theirs = await JSZip.loadAsync(single('笔记/a.md'), { checkCRC32: true });
  expect(await theirs.file('笔记/a.md')?.async('string')).toBe('text '.repeat(50));

  // `streamFiles` puts sizes and checksum behind the data, and 65,535 is the longest comment that
  // a 16-bit length can declare.
  const options = { compression: 'DEFLATE', streamFiles: true, comment: 'c'.repeat(65_535) } as const;
  const bytes = await new JSZip().file('app/x.js', 'x').generateAsync({ type: 'nodebuffer', ...options });
  expect(readZip(bytes)).toEqual([{ path: 'app/x.js', data: Buffer.from('x') }]);
  expect(() => readZip(Buffer.concat([bytes, Buffer.alloc(1)]))).toThrow('zip: EOCD not found');
});

// Byte 37 lies in the deflated data: 30 bytes of local header, 5 of name, then 2 more. From the
// start of the central header, 10 is the method and 24 the unpacked size, here lowered from 250 to
// 9.
test.each<readonly [string, Buffer]>([
  ['not a zip', Buffer.from('PK')],
  ...['../x', '/x', 'assets/.hidden', 'a\\b', 'a//b'].map(
    (path) => [`zip: unsafe path ${path}`, single(path)] as const,
  ),
  ['zip: bad central directory', patched(central, 0)],
  ['zip: bad local header', patched(() => 0, 0)],
  ['zip: unsupported method 12 (a.txt)', patched((zip) => central(zip) + 10, 12)],
  ['zip: corrupt entry a.txt', patched(() => 37, 0xff)],
  ['zip: corrupt entry a.txt', patched((zip) => central(zip) + 24, 9)],
])('a damaged archive fails with "%s"', (message, bytes) => {
  expect(() => readZip(bytes)).toThrow(message);
});

test('counts and sizes beyond the limits are refused', () => {
  expect(() => readZip(single('a'), { maxFiles: 0 })).toThrow('zip: too many entries (1)');
  expect(() => readZip(single('a'), { maxBytes: 249 })).toThrow('zip: uncompressed size exceeds limit');
  // Found out before anything is unpacked: the first file's only byte is damaged.
  const two = writeZip(['a', 'b'].map((path) => ({ path, data: path })));
  // Stored, as one byte does not shrink: 30 bytes of header and 1 of name put it at 31.
  two.writeUInt8(0, 31);
  expect(() => readZip(two)).toThrow('zip: corrupt entry a');
  expect(() => readZip(two, { maxBytes: 1 })).toThrow('zip: uncompressed size exceeds limit');
  // One more than a 16-bit count can hold.
  const tooMany = Array.from({ length: 65_536 }, () => ({ path: 'a', data: '' }));
  expect(() => writeZip(tooMany)).toThrow('zip: too many entries (65536)');
});
