/*
 * Tests encryption and the container beneath it from several sides: round trips, exchange with
 * LibreOffice, files sealed by a second implementation written here on `node:crypto`, damaged
 * input and known digests. Most tests build a container, sometimes alter its bytes, and then read
 * it back through `decrypt` or `readCompoundFile`. The LibreOffice test is the one that needs an
 * outside program.
 */
import { createCipheriv, createHash, randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { crc32, deflateSync } from 'node:zlib';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../../../test/support/home.ts';
import { scriptOffice } from '../../../../test/support/libreoffice.ts';
import { needs } from '../../../../test/support/needs.ts';
import { letterFile } from '../../../../test/support/office-files.ts';
import { open } from '../package/source-package.ts';
import { read } from '../package/zip.ts';
import { readCompoundFile, writeCompoundFile } from './compound-file.ts';
import { aesDecrypt, decrypt, encrypt } from './office-crypto.ts';
import { sha } from './sha.ts';

/** Package size, stream size and file size. The last one needs a table of its sector tables. */
test.each([
  [0, 8, 5120],
  [4080, 4088, 9216],
  [4097, 4120, 9728],
  [20_000, 20_008, 25_600],
  [10_000_000, 10_000_008, 10_084_352],
])('a package of %i bytes opens with its password only', async (size, streamSize, fileSize) => {
  const content = randomBytes(size);
  const file = await encrypt(content, 'pässword 密码');
  const container = readCompoundFile(file);
  // The sizes sit around the 4096-byte border: a stream of 4088 still goes to the mini stream, one
  // of 4120 gets its own sectors. That one is 4097 filled up to 4112, plus 8 bytes for the length.
  // The lower-case name also checks that case is ignored.
  expect([
    container.stream('encryptioninfo')!.length,
    container.stream('EncryptedPackage')!.length,
    file.length,
  ]).toEqual([1289, streamSize, fileSize]);
  expect(content.equals(await decrypt(file, 'pässword 密码'))).toBe(true);
  if (size === 0)
    await expect(decrypt(file, 'password')).rejects.toMatchObject({ code: 'badpass', message: 'badpass' });
});

/** A picture that no compression makes smaller. */
function noise(side: number): Buffer<ArrayBuffer> {
  const chunk = (type: string, data: Buffer) => {
    // The checksum covers type and data but not the length, so these two are joined first.
    const body = Buffer.concat([Buffer.from(type), data]);
    const frame = Buffer.alloc(8);
    frame.writeUInt32BE(data.length);
    frame.writeUInt32BE(crc32(body), 4);
    return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)]);
  };
  // The first eight bytes are placeholders for width and height, set just below; 8 and 2 mean
  // eight bits a channel in RGB.
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0]);
  header.writeUInt32BE(side);
  header.writeUInt32BE(side, 4);
  // Each row starts with a zero byte, meaning no filter. A side of 1000 gives 3,001,000 bytes
  // before compression.
  const rows = Array.from({ length: side }, () => Buffer.concat([Buffer.alloc(1), randomBytes(side * 3)]));
  const parts = [
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ];
  return Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), ...parts]);
}

/**
 * Run by `scriptOffice`: saves the letter under the password "theirs", then prints whether the
 * file encrypted here opens with "ours" and holds the expected word.
 */
const SCRIPT = `
encryption = uno.Any('[]com.sun.star.beans.NamedValue', (
    NamedValue('OOXPassword', 'theirs'), NamedValue('CryptoType', 'StrongEncryptionDataSpace')))
source, target, ours = sys.argv[1:]
document = load(source)
document.storeToURL('file://' + target, (value('FilterName', 'MS Word 2007 XML'), value('EncryptionData', encryption)))
document.close(True)
print('Offer' in load(ours, value('Password', 'ours')).Text.String)
`;

test('LibreOffice opens what is encrypted here, and the other way round', async (context) => {
  needs(context, 'soffice');
  const dir = tempDir();
  const [letter, theirs, ours] = [join(dir, 'letter.docx'), join(dir, 'theirs.docx'), join(dir, 'ours.docx')];
  await letterFile(letter, { picture: noise(1000) });
  // Must be written before the script runs, since the script opens it.
  writeFileSync(ours, await encrypt(readFileSync(letter), 'ours'));
  expect(await scriptOffice(SCRIPT, [letter, theirs, ours])).toContain('True');
  const locked = readFileSync(theirs);
  // Random pixels don't compress, so the package spans thousands of sectors instead of a handful.
  expect(locked.length).toBeGreaterThan(3_000_000);
  await expect(read(locked)).rejects.toMatchObject({ encrypted: true });
  const pkg = await open(await decrypt(locked, 'theirs'));
  expect(pkg.text(pkg.main!)).toContain('Offer');
});

/** The method of older programs, written from its description. */
function standardEncryption(content: Buffer, password: string, algorithm = 0x660e): Uint8Array {
  const sha1 = (...parts: Uint8Array[]) => createHash('sha1').update(Buffer.concat(parts)).digest();
  const index = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  const salt = randomBytes(16);
  let hash: Buffer = sha1(salt, Buffer.from(password, 'utf16le'));
  // The round number goes before the hash here, but the closing block number goes after it;
  // swapping either gives another key.
  for (let round = 0; round < 50_000; round++) hash = sha1(index(round), hash);
  hash = sha1(hash, index(0));
  // The 20-byte hash is mixed into 64 bytes of 0x36, and the first 16 bytes of the new digest are
  // the key.
  const key = sha1(Buffer.alloc(64, 0x36).map((byte, at) => byte ^ (hash[at] ?? 0))).subarray(0, 16);
  const seal = (data: Buffer) => {
    const cipher = createCipheriv('aes-128-ecb', key, null).setAutoPadding(false);
    // Fills up to whole blocks with zeros: 5000 bytes get 8 more, a multiple of 16 none. With
    // automatic padding off, `update` alone returns all the output.
    return cipher.update(Buffer.concat([data, Buffer.alloc(-data.length & 15)]));
  };
  const verifier = randomBytes(16);
  const header = Buffer.from(Uint32Array.of(0x24, 0, algorithm, 0x8004, 128, 24, 0, 0).buffer);
  const info = [Buffer.from([4, 0, 2, 0]), index(0x24), index(header.length), header, index(16), salt];
  // The sealed verifier and its sealed digest let a reader check the password before it touches
  // the content. The plain length ahead of the content tells where the filling starts.
  return writeCompoundFile(
    Buffer.concat([...info, seal(verifier), index(20), seal(sha1(verifier))]),
    Buffer.concat([index(content.length), index(0), seal(content)]),
  );
}

test('the older method is read', async () => {
  const content = randomBytes(5000);
  const file = standardEncryption(content, 'old');
  expect(content.equals(await decrypt(file, 'old'))).toBe(true);
  await expect(decrypt(file, 'new')).rejects.toMatchObject({ code: 'badpass' });
  // Only the algorithm's number differs here, so the refusal can't come from the password.
  await expect(decrypt(standardEncryption(content, 'old', 0x6801), 'old')).rejects.toThrow('unsupported');
});

test('what cannot be opened is refused at once', async () => {
  const file = await encrypt(randomBytes(10), 'x');
  const change = (old: string, fresh: string) => {
    const info = Buffer.from(readCompoundFile(file).stream('EncryptionInfo')!);
    // Latin-1 maps each byte to one character and back, so the binary start of the stream survives
    // the replacement.
    const text = info.toString('latin1').replace(old, fresh);
    return writeCompoundFile(Buffer.from(text, 'latin1'), readCompoundFile(file).stream('EncryptedPackage')!);
  };
  for (const damaged of [
    change('spinCount="100000"', 'spinCount="99999999"'),
    change('keyBits="256"', 'keyBits="4000000000"'),
    change('"SHA512"', '"MD5"'),
    change('"AES"', '"RC2"'),
    change('\x04\0\x04', '\x04\0\x03'),
  ]) {
    await expect(decrypt(damaged, 'x')).rejects.toThrow('unsupported');
  }
  // 600 bytes are more than a header, so it is the signature that fails, not the length.
  await expect(decrypt(randomBytes(600), 'x')).rejects.toThrow('not a compound file');
  // An empty object has no `subtle`, as on a page without https.
  vi.stubGlobal('crypto', {});
  await expect(encrypt(randomBytes(1), 'x')).rejects.toThrow('needs a secure (https) page');
  vi.unstubAllGlobals();
});

test('a container whose chains run in circles ends all the same', () => {
  const file = Buffer.from(writeCompoundFile(new Uint8Array(5000), new Uint8Array(100_000)));
  const tables = file.readUInt32LE(44) * 128;
  // Makes every table entry point to sector 1, which then follows itself. The tables start right
  // after the header, at byte 512, as this file is too small for extra table sectors.
  for (let entry = 0; entry < tables; entry++) file.writeUInt32LE(1, 512 + entry * 4);
  // Byte 60 holds the mini table's start; this value leaves that table empty.
  file.writeUInt32LE(0xffffffff, 60);
  expect(readCompoundFile(file).stream('EncryptedPackage')?.length ?? 0).toBeLessThanOrEqual(file.length);
});

test('single blocks and digests are the standard ones', () => {
  const key = Buffer.from('000102030405060708090a0b0c0d0e0f', 'hex');
  const sealed = Buffer.from('69c4e0d86a7b0430d8cdb78070b4c55a', 'hex');
  const plain = Buffer.from('00112233445566778899aabbccddeeff', 'hex');
  // The three bytes after the whole block must not show in the result.
  expect(plain.equals(aesDecrypt(key, Buffer.concat([sealed, Buffer.alloc(3)])))).toBe(true);
  expect(Buffer.from(sha.get('SHA-1')!(Buffer.from('abc'))).toString('hex')).toMatch(/^a9993e36/);
  // Names must match exactly: a missing hyphen or small letters give null.
  expect([sha.get('SHA1'), sha.get('sha-256')]).toEqual([null, null]);
});
