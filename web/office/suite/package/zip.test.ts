/*
 * Builds archives in memory and checks what comes back from reading them: whole, cut short,
 * damaged, or not ZIP at all. Two helpers carry most of this: one writes a sample archive, the
 * other reads an archive into a plain object of texts plus a repaired flag, so that one comparison
 * covers both. The remaining tests cover the memory limit, the checksum, and the inflate decoder,
 * which is compared with zlib on generated data.
 */
import { deflateRawSync, inflateRawSync } from 'node:zlib';
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { writeCompoundFile } from '../crypto/compound-file.ts';
import { inflateRawOwn } from './inflate.ts';
import { crc32, encode, read, write, type ZipInput } from './zip.ts';

const long = 'A line that repeats itself. '.repeat(40);
const bytesOf = async (inputs: ZipInput[]) => new Uint8Array(await (await write(inputs)).arrayBuffer());
const sample = () =>
  bytesOf([
    { name: 'word/', data: '' },
    { name: 'word/document.xml', data: long },
    { name: 'ü.txt', data: 'short' },
  ]);

async function contents(bytes: Uint8Array) {
  const entries = await read(bytes);
  const texts = await Promise.all(Array.from(entries, async ([name, entry]) => [name, await entry.text()]));
  return { repaired: entries.repaired ?? false, ...Object.fromEntries(texts) };
}

const intact = { 'word/document.xml': long, 'ü.txt': 'short' };

test('what is written can be read', async () => {
  const bytes = await sample();
  expect(await contents(bytes)).toEqual({ ...intact, repaired: false });
  // Two methods for three inputs: the folder entry is not listed, the repetitive text is deflated
  // (8) and the short one is stored (0).
  expect(Array.from((await read(bytes)).values(), ({ method }) => method)).toEqual([8, 0]);
});

test('an archive without its directory, or with half of it, is repaired', async () => {
  const bytes = await sample();
  // This finds the first central directory header. Cutting there leaves the local headers and
  // their data as the only source for names and contents.
  const directory = Buffer.from(bytes).indexOf('PK\x01\x02');
  expect(await contents(bytes.subarray(0, directory))).toEqual({ ...intact, repaired: true });

  // The header of the second entry is damaged, so the third one is out of reach.
  const broken = bytes.slice();
  broken[Buffer.from(bytes).indexOf('PK\x01\x02', directory + 1)] = 0;
  expect(await contents(broken)).toEqual({ ...intact, repaired: true });
});

test('content of unknown length ends at its descriptor', async () => {
  const content = deflateRawSync(long);
  // A bare local header: flag 8 says that the sizes follow the data, method 8 is deflate, and the
  // name is 1 byte long. The size fields stay zero, so the end of the content has to be found from
  // what follows.
  const header = Buffer.alloc(30);
  header.writeUInt32LE(0x04034b50);
  header.writeUInt16LE(8, 6);
  header.writeUInt16LE(8, 8);
  header.writeUInt16LE(1, 26);
  // Signature, checksum, packed size, unpacked size, 4 bytes each. The checksum is left at zero,
  // and the entry is still expected to be readable.
  const descriptor = Buffer.alloc(16);
  descriptor.writeUInt32LE(0x08074b50);
  descriptor.writeUInt32LE(content.length, 8);
  descriptor.writeUInt32LE(long.length, 12);
  const stream = Buffer.concat([header, Buffer.from('a'), content, descriptor]);
  expect((await read(stream)).get('a')).toMatchObject({ csize: content.length, usize: long.length });
  expect(await contents(stream)).toEqual({ repaired: true, a: long });
});

test('a name with backslashes is found with slashes too', async () => {
  const entries = await read(await bytesOf([{ name: 'word\\a.xml', data: 'x' }]));
  expect(entries.get('word/a.xml')).toBe(entries.get('word\\a.xml'));
});

test.each([
  [new Uint8Array(10), 'This file is not a valid Office Open XML (ZIP) package.'],
  [encode('x'.repeat(100)), 'This file is not a valid Office Open XML (ZIP) package.'],
  [encode(`PK\x03\x04${'\xff'.repeat(30)}`), 'This file is damaged and could not be repaired.'],
])('what is no archive is refused', async (bytes, message) => {
  await expect(read(bytes)).rejects.toThrow(message);
});

test('a locked file is told from an old one, wherever its directory lies', async () => {
  const locked = writeCompoundFile(new Uint8Array(1289), new Uint8Array(3_000_000));
  await expect(read(locked)).rejects.toSatisfy(
    ({ code, encrypted, bytes }) => code === 'ole' && encrypted && bytes === locked,
  );
  const old = Buffer.from(locked);
  // Four NULs pad the 12 letters to the 16 of EncryptedPackage, so the old name is overwritten
  // completely and nothing after it moves. Buffer.from made a copy, so locked stays as it was.
  old.write('WordDocument\0\0\0\0', old.indexOf('EncryptedPackage', 'utf16le'), 'utf16le');
  await expect(read(old)).rejects.toMatchObject({
    encrypted: false,
    message: 'This is a binary Office 97–2003 file, not an Office Open XML package.',
  });
});

test('an archive that would fill the memory is not unpacked', async () => {
  const bytes = await bytesOf(['a', 'b', 'c'].map((name) => ({ name, data: new Uint8Array(1_000_000) })));
  // All three are started before any is awaited. Two make 2,000,000 bytes and fit the limit of
  // 2,500,000; the third would make 3,000,000, whichever it is.
  const together = Array.from((await read(bytes, 2_500_000)).values(), (entry) => entry.bytes());
  expect((await Promise.allSettled(together)).map(({ status }) => status)).toContain('rejected');
  const [a, b, c] = Array.from((await read(bytes, 2_500_000)).values());
  expect((await a!.bytes()).length + (await b!.bytes()).length).toBe(2_000_000);
  await expect(c!.bytes()).rejects.toThrow('more than 1 GB');
  // Content that was already unpacked must stay available after a refusal. Counting it a second
  // time would exceed the limit here.
  expect((await a!.bytes()).length).toBe(1_000_000);
});

test('the own decoder agrees with zlib', async () => {
  await fc.assert(
    fc.property(
      fc.array(fc.oneof(fc.uint8Array({ maxLength: 50 }), fc.constant(encode(long))), { maxLength: 20 }),
      fc.constantFrom({ level: 0 }, { level: 9 }, { strategy: 4 }),
      (pieces, options) => {
        const data = Buffer.concat(pieces);
        expect(Buffer.compare(inflateRawOwn(deflateRawSync(data, options)), data)).toBe(0);
      },
    ),
  );
});

test('damaged data gives its error or something, but never hangs', async () => {
  const errors =
    /^inflate: (unexpected end of data|bad code|bad length|distance too far|repeat with no prior|bad block type)$/;
  await fc.assert(
    fc.property(fc.uint8Array({ maxLength: 100 }), (data) => {
      try {
        const expected = inflateRawSync(data);
        expect(Buffer.compare(inflateRawOwn(data), expected)).toBe(0);
      } catch {
        // Damaged input may still decode to something, so returning normally is accepted here; an
        // error must match one of the listed messages in full.
        try {
          inflateRawOwn(data);
        } catch (error) {
          expect((error as Error).message).toMatch(errors);
        }
      }
    }),
  );
});

test('the checksum is that of ZIP', () => {
  // No input gives 0, and the digits 1 to 9 are the customary check string for CRC-32.
  expect([crc32(new Uint8Array()), crc32(encode('123456789'))]).toEqual([0, 0xcbf43926]);
});
