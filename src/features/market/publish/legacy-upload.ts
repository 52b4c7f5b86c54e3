// For a market that takes no archives: the whole package in one JSON request.
import { readFileSync } from 'node:fs';
import { tolerating } from '../../../common/errors.ts';
import type { MarketMeta } from '../../../common/market.ts';
import type { ArchiveEntry } from '../archive/chunks.ts';
import { buildManifest, signManifest } from '../archive/manifest.ts';
import type { PreparedScreenshot } from './screenshots.ts';

/** `service.js` has a field of its own too, but the market also looks for it in `files`. */
const BODY_FLAT_FILES = ['SKILL.md', 'app.js', 'logo.svg'];

function buildFilesMap(entries: readonly ArchiveEntry[]): Map<string, Buffer> {
  return new Map(
    entries.flatMap((entry) => {
      const bytes = 'data' in entry ? Buffer.from(entry.data) : tolerating(['ENOENT'], () => readFileSync(entry.file));
      return bytes ? [[entry.path, bytes] as const] : [];
    }),
  );
}

export function legacySubmission(
  meta: MarketMeta,
  entries: readonly ArchiveEntry[],
  screenshots: readonly PreparedScreenshot[],
  key: string,
): object {
  const contents = buildFilesMap(entries);
  // What travels as text is signed as that text, even if the file is not valid UTF-8.
  for (const [path, bytes] of contents) {
    if (BODY_FLAT_FILES.includes(path)) contents.set(path, Buffer.from(bytes.toString()));
  }
  const manifest = buildManifest(meta.id, meta.version, contents);
  const files = [...contents]
    .filter(([path]) => !BODY_FLAT_FILES.includes(path))
    .map(([path, bytes]) => [path, { encoding: 'base64', content: bytes.toString('base64') }] as const);
  return {
    meta,
    skill: contents.get('SKILL.md')?.toString(),
    appJs: contents.get('app.js')?.toString(),
    logo: contents.get('logo.svg')?.toString(),
    serviceJs: contents.get('service.js')?.toString(),
    files: files.length > 0 ? Object.fromEntries(files) : undefined,
    screenshots: screenshots.map(({ name, mime, data }) => ({ name, mime, dataBase64: data.toString('base64') })),
    manifest,
    signature: signManifest(manifest, key),
  };
}
