/*
 * Checks the market archive writer and installer against each other, against unzip and against
 * damaged input. Archives come from two sources: write uses the real writer, while foreign and
 * patched build ones that the real writer would refuse. Nearly all installs go through installing,
 * which puts an old version in place first, so that a test can tell a full replacement from a
 * refusal that left everything as it was.
 */
import { spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type Files, readTree } from '../../../../test/support/app-package.ts';
import { tempDir, writeTree } from '../../../../test/support/home.ts';
import { needs } from '../../../../test/support/needs.ts';
import { sha256Hex } from '../../../platform/foundation/digest.ts';
import { writeZip } from '../../../platform/foundation/zip/write-zip.ts';
import { isAppPackagePath } from '../../app-package/layout.ts';
import type { ArchiveEntry } from './chunks.ts';
import { MARKET_MANIFEST_PATH } from './format.ts';
import { inspectMarketArchive, installMarketArchive, type InstallOptions } from './installer.ts';
import { buildArchiveManifest, buildManifest, canonicalManifest } from './manifest.ts';
import { createMarketArchive } from './writer.ts';

/**
 * Gives files held in memory the shape of archive entries, in the order of the object's keys.
 */
const inMemory = (files: Files) => Object.entries(files).map(([path, data]) => ({ path, data }));

async function write(entries: ArchiveEntry[], screenshots: Files = {}) {
  // The manifest is made from the same entries as the archive, so a refusal comes from the entries
  // or screenshots and not from a stale manifest.
  const manifest = await buildArchiveManifest('notes', '1.0.0', entries);
  return createMarketArchive({ entries, manifest, screenshots: inMemory(screenshots), tempRoot: tempDir() });
}

/** Installs over an old version. */
function installing(bytes: Buffer, options: Partial<InstallOptions> = {}) {
  const archivePath = join(writeTree(tempDir(), { 'a.zip': bytes }), 'a.zip');
  const root = writeTree(tempDir(), { 'notes/old.js': 'old' });
  // The promise is handed back unawaited, so that a test can expect either outcome and then look
  // at root. The digest is taken from the bytes as given, so damaged bytes pass that first check
  // and reach the later ones, unless options says otherwise.
  const done = installMarketArchive({
    archivePath,
    destDir: join(root, 'notes'),
    sha256: sha256Hex(bytes),
    pathAllowed: isAppPackagePath,
    expectedManifestId: 'notes',
    ...options,
  });
  return { root, done };
}

test('the canonical manifest is compact, and sorted by code unit', () => {
  // By code unit Z (0x5a) comes before b (0x62) and é (0xe9), where a sort by language would put Z
  // last. The extra field must vanish from the output.
  const files = ['é', 'b', 'Z'].map((path) => ({ path, size: 1, sha256: 'ab', extra: true }));
  expect(canonicalManifest({ id: 'a', version: '1', files })).toBe(
    '{"id":"a","version":"1","files":[["Z","ab",1],["b","ab",1],["é","ab",1]]}',
  );
});

test('what is written installs in place of the old version, without manifest and screenshots', async () => {
  // 5,000 random bytes give 10,000 hex digits, and 450 repeats make 4,500,000 bytes. That is more
  // than four chunks, so deflating has to join several pieces, and the repeats lie close enough
  // together to be found across their borders.
  const source = writeTree(tempDir(), { big: randomBytes(5000).toString('hex').repeat(450), empty: '' });
  const entries = [
    { path: 'app.js', data: 'code' },
    { path: 'assets/大/big', file: join(source, 'big') },
    { path: 'assets/empty', file: join(source, 'empty') },
  ];
  const { file, size, sha256 } = await write(entries, { '__screenshots__/a.png': 'png' });
  const bytes = readFileSync(file);
  expect([size, sha256]).toEqual([bytes.length, sha256Hex(bytes)]);
  // The first local header in full: signature, version 20, flags 0x0808 for UTF-8 names and a
  // trailing data descriptor, method 8, time 0 and the date 1980-01-01. CRC and sizes are zero
  // because the descriptor holds them. The name has 0x18 = 24 bytes and there is no extra field.
  expect(bytes.subarray(0, 30).toString('hex')).toBe(`504b030414000808080000002100${'00'.repeat(12)}18000000`);
  // The same input must give the same bytes, which a real timestamp in the headers would prevent.
  expect((await write(entries, { '__screenshots__/a.png': 'png' })).sha256).toBe(sha256);
  // The manifest comes before the three entries, so index 3 is the empty file. An empty deflate
  // stream still takes two bytes.
  expect((await inspectMarketArchive(file)).entries[3]).toMatchObject({ crc32: 0, compressedSize: 2, size: 0 });

  const { root, done } = installing(bytes);
  // 4,500,000 bytes of big and 4 of app.js; the manifest and the screenshot are not counted.
  expect(await done).toMatchObject({ files: 3, extractedBytes: 4_500_004 });
  const { big, empty } = readTree(source);
  expect(readTree(root)).toEqual({ 'notes/app.js': 'code', 'notes/assets/大/big': big, 'notes/assets/empty': empty });
  if (process.platform !== 'win32') expect(statSync(join(root, 'notes/app.js')).mode & 0o777).toBe(0o600);
});

test('65,535 entries take the Zip64 records, which unzip and the reader accept', async (context) => {
  needs(context, 'unzip');
  // With the manifest this makes 65,535 entries, the very value that marks an overflow in the
  // 16-bit count, so the real count has to stand in a Zip64 record.
  const entries = Array.from({ length: 65_534 }, (_, n) => ({ path: `assets/${n}`, data: String(n) }));
  const { file, sha256 } = await write(entries);
  // The file ends with the 20-byte Zip64 locator and the 22-byte end record, so the locator's
  // signature begins 42 bytes before the end.
  expect(readFileSync(file).subarray(-42, -38).toString('hex')).toBe('504b0607');
  expect(spawnSync('unzip', ['-tq', file], { encoding: 'utf8' })).toMatchObject({ status: 0, stderr: '' });
  expect((await inspectMarketArchive(file)).entries).toHaveLength(65_535);
  expect((await write(entries)).sha256).toBe(sha256);
});

test('the writer refuses what the reader would, and leaves nothing behind', async () => {
  await expect(write(inMemory({ 'app/A.js': '', 'app/a.js': '' }))).rejects.toThrow(
    'conflicting path (app/A.js, app/a.js)',
  );
  // One name is a single composed character, the other an e with a combining accent. They differ
  // in bytes but are equal once normalized.
  await expect(write(inMemory({ '\u00e9': '', 'e\u0301': '' }))).rejects.toThrow('duplicate normalized path');
  await expect(write(inMemory({ [MARKET_MANIFEST_PATH]: '' }))).rejects.toThrow('duplicate normalized path');
  await expect(write(inMemory({ a: '' }), { '__screenshots__/a/b.png': '' })).rejects.toThrow('do not match manifest');

  const [dir, tempRoot] = [writeTree(tempDir(), { a: 'x'.repeat(50_000) }), tempDir()];
  symlinkSync(join(dir, 'a'), join(dir, 'link'));
  // Sources are opened with O_NOFOLLOW, so the link itself fails to open, although its target is a
  // regular file.
  await expect(write([{ path: 'a', file: join(dir, 'link') }])).rejects.toThrow('ELOOP');
  const entries = [{ path: 'a', file: join(dir, 'a') }];
  // Built once and used for both calls below, so that it still describes the old content after the
  // file is rewritten.
  const manifest = await buildArchiveManifest('notes', '1.0.0', entries);
  await expect(createMarketArchive({ entries, manifest, tempRoot, maxArchiveBytes: 200 })).rejects.toThrow(
    'exceeds 200',
  );
  // The new content has the same length, so only its digest can give the change away.
  writeTree(dir, { a: 'y'.repeat(50_000) });
  await expect(createMarketArchive({ entries, manifest, tempRoot })).rejects.toThrow('zip: file changed (a)');
  // Both failed calls above shared this directory, so a partial archive from either would show
  // here.
  expect(readdirSync(tempRoot)).toEqual([]);
});

const APP = { 'app.js': 'code' };

/**
 * Another id gives a manifest that is well formed but belongs to a different package.
 */
function manifestOf(files: Files, id = 'notes'): string {
  return canonicalManifest(
    buildManifest(id, '1', new Map(inMemory(files).map(({ path, data }) => [path, Buffer.from(data)]))),
  );
}

/** From another writer, which checks nothing. */
function foreign(files: Files = APP, manifest = manifestOf(files), more: Files = {}): Buffer {
  // Files in more are stored but not listed in the default manifest. A path may also occur twice,
  // as the entries are a list and not an object.
  return writeZip([{ path: MARKET_MANIFEST_PATH, data: manifest }, ...inMemory(files), ...inMemory(more)]);
}

/** Changes a field of the last central header. */
function patched(offset: number, width: number, value: number, zip = foreign()): Buffer {
  // The offset counts from the header's signature, and the value is written little-endian. The
  // buffer is changed in place, and the local header keeps its old value, which is how the
  // mismatch cases arise.
  zip.writeUIntLE(value, zip.lastIndexOf('PK\x01\x02', undefined, 'latin1') + offset, width);
  return zip;
}

// Central header offsets used here: 8 flags, 10 method, 16 CRC, 20 compressed size, 24 size, 40
// Unix mode, 46 first byte of the name. So writing 0x62 at 46 turns app.js into bpp.js in the
// directory alone, and 0x801 at 8 keeps the UTF-8 flag while adding encryption. A row fails with
// the first check that it meets, so each one must be sound in whatever is checked earlier.
test.each<[string, Buffer, Partial<InstallOptions>?]>([
  ['sha256 mismatch', foreign(), { sha256: '0'.repeat(64) }],
  ['archive size mismatch', foreign(), { size: 1 }],
  ['end of central directory not found', Buffer.concat([foreign(), Buffer.from('x')])],
  ['invalid central directory bounds', Buffer.concat([Buffer.from('x'), foreign()])],
  ['non-UTF-8 names are forbidden', patched(8, 2, 0)],
  ['encrypted entries are forbidden', patched(8, 2, 0x801)],
  ['unsupported compression method (12)', patched(10, 2, 12)],
  ['local header mismatch (app.js)', patched(10, 2, 8)],
  ['local name mismatch (bpp.js)', patched(46, 1, 0x62)],
  ['links are forbidden', patched(40, 2, 0o120777)],
  ['non-regular entries are forbidden', patched(40, 2, 0o40755)],
  ['missing Zip64 extra field', patched(24, 4, 0xffffffff)],
  ['entry data exceeds bounds (app.js)', patched(20, 4, 5)],
  ['size mismatch (app.js)', patched(24, 4, 3)],
  ['CRC32 mismatch (app.js)', patched(16, 4, 1)],
  ['unsafe path (../x.js)', foreign({ '../x.js': '' })],
  ['unsafe manifest path (.git/config)', foreign({ '.git/config': '' })],
  ['duplicate normalized path (app.js)', foreign(APP, undefined, APP)],
  ['case-conflicting path (app.js, APP.js)', foreign(APP, undefined, { 'APP.js': '' })],
  ['unexpected file (README.md)', foreign(APP, undefined, { 'README.md': '' })],
  ['screenshots exceed limit', foreign(APP, undefined, { '__screenshots__/a': Buffer.alloc(3 * 1024 ** 2) })],
  ['embedded manifest missing', writeZip(inMemory(APP))],
  ['embedded manifest sha256 mismatch', foreign(), { manifestSha256: '0'.repeat(64) }],
  ['embedded manifest is not canonical', foreign(APP, `${manifestOf(APP)}\n`)],
  ['manifest file missing (app.js)', foreign({}, manifestOf(APP))],
  ['sha256 mismatch (app.js)', foreign({ 'app.js': 'evil' }, manifestOf(APP))],
  ['package exceeds 3 bytes', foreign(), { maxBytes: 3 }],
  ['actual data exceeds limit (app.js)', patched(24, 4, 4, foreign({ 'app.js': Buffer.alloc(3e7) }, manifestOf(APP)))],
  ['manifest id mismatch', foreign(APP, manifestOf(APP, 'other'))],
  ['manifest version mismatch', foreign(), { expectedManifestVersion: '2' }],
])('%s', async (message, bytes, options) => {
  const { root, done } = installing(bytes, options);
  // An Error object makes toThrow compare the whole message, where a string would match just a
  // part of it.
  await expect(done).rejects.toThrow(new Error(`zip: ${message}`));
  // The listing of root would also show a working directory left beside notes.
  expect([readdirSync(root), readTree(root)]).toEqual([['notes'], { 'notes/old.js': 'old' }]);
});

test('whatever byte is changed, the result is the old version or the new one', async () => {
  const files = { 'app.js': 'code '.repeat(20), 'assets/a': 'a' };
  // Written once, as each run needs only a changed copy.
  const sound = readFileSync((await write(inMemory(files))).file);
  await fc.assert(
    fc.asyncProperty(fc.nat(sound.length - 1), fc.nat(255), async (at, byte) => {
      // Buffer.from copies, so the runs don't add up their changes. The byte may equal the old one
      // or lie where nothing reads it, and then the install succeeds.
      const { root, done } = installing(Buffer.from(sound).fill(byte, at, at + 1));
      // A RangeError or TypeError means that damaged input got past the checks into ordinary code.
      // Returning it as the expected tree makes the comparison fail and shows the error.
      const expected = await done.then(
        () => ({ 'notes/app.js': files['app.js'], 'notes/assets/a': 'a' }),
        (error: Error) =>
          error instanceof RangeError || error instanceof TypeError ? error : { 'notes/old.js': 'old' },
      );
      expect(readTree(root)).toEqual(expected);
    }),
  );
});
