/*
 * Recognizes the maps and images that runs leave behind, lists the stored ones, and formats their
 * size and time for display. `artifactAt` judges a single path by its text alone, without looking
 * at the disk. `loadArtifacts` asks the server for the folder and goes by the file extensions.
 */
import type { FileEntry } from '../../../src/common/file-api.ts';
import { fetchServer } from '../../../web/widgets/failed-response.ts';

export const ARTIFACTS_DIR = '~/.ostrel/memory/artifacts';

const ARTIFACT_RE = /memory[\\/]artifacts[\\/]|memory-map-|memory-portrait-/i;
const IMAGE_ARTIFACT_RE = /memory-portrait-|\.(?:png|jpe?g|webp)$/i;

export interface Artifact {
  kind: 'map' | 'image';
  path: string;
  name: string;
}

export interface StoredArtifact extends Artifact {
  /** Milliseconds since the epoch. */
  mtime: number;
  size: number;
}

export const isPage = ({ name }: Artifact): boolean => /\.html?$/i.test(name);

/** What a run has left at a path, if that is something for the user. `hint` is what the tool is known to make. */
export function artifactAt(path: string, hint?: Artifact['kind']): Artifact | null {
  const isImage = IMAGE_ARTIFACT_RE.test(path);
  // Outside the known places, a path counts only if the tool makes images and the path looks like
  // one: `out/a.png` is accepted with the hint `image` and gives null without it.
  if (!ARTIFACT_RE.test(path) && !(hint === 'image' && isImage)) return null;
  // The hint outweighs the extension. A path that ends in a separator has no last part, so the
  // whole path becomes the name.
  return { kind: hint ?? (isImage ? 'image' : 'map'), path, name: path.split(/[\\/]/).at(-1) || path };
}

/** What earlier runs have left, newest first. The folder is made when there is none yet. */
export async function loadArtifacts(url: string): Promise<StoredArtifact[]> {
  let response = await fetchServer(url);
  if (response.status === 404) {
    // A failure to make the folder is passed over here, as the second read then reports it through
    // its status.
    await fetch(`${url}&op=mkdir`, { method: 'POST' }).catch(() => null);
    response = await fetchServer(url);
  }
  // A body that isn't JSON becomes an empty object, so the status check below can still give a
  // useful message.
  const listing: { entries?: FileEntry[]; error?: string } = await response.json().catch(() => ({}));
  if (!response.ok) throw new Error(listing.error || response.statusText || String(response.status));
  return (listing.entries ?? [])
    .filter((entry) => !entry.dir && /\.(?:html?|png|jpe?g|webp|md)$/i.test(entry.name))
    .map(({ name, mtime, size }): StoredArtifact => {
      // Whatever isn't an image counts as a map, also a `.md` file.
      const kind = /\.(?:png|jpe?g|webp)$/i.test(name) ? 'image' : 'map';
      return { kind, name, path: `${ARTIFACTS_DIR}/${name}`, mtime, size };
    })
    .toSorted((a, b) => b.mtime - a.mtime);
}

export function fmtArtifactSize(bytes: number): string {
  // Units change at each factor of 1024: 1023 stays `1023 B`, and 1536 becomes `1.5 KB`.
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

/**
 * A time of 0 gives no text instead of a date in 1970.
 */
export function fmtArtifactTime(time: number, locale: string): string {
  const twoDigits = '2-digit';
  return time
    ? new Date(time).toLocaleString(locale, { month: twoDigits, day: twoDigits, hour: twoDigits, minute: twoDigits })
    : '';
}
