import { apiUrl } from '../../core/api-url.ts';
import { fetchServer } from '../../widgets/failed-response.ts';
import type { UploadResult } from './raw-upload.ts';

/** Hashing reads the whole file into memory, so larger files are simply sent. */
export const DEDUP_HASH_MAX = 256 * 1024 * 1024;

export async function fileSha256(file: Blob): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', await file.arrayBuffer());
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** Looks for the same content at `destPath` or, without one, anywhere among the earlier uploads. */
export async function findDuplicate(file: Blob, destPath: string, sid = ''): Promise<UploadResult | null> {
  // A page served over plain HTTP from another machine has no `crypto.subtle`.
  if (!crypto.subtle || file.size === 0 || file.size > DEDUP_HASH_MAX) return null;
  try {
    const query = new URLSearchParams({
      path: destPath || '.',
      op: 'check',
      sha256: await fileSha256(file),
      size: String(file.size),
      ...(!destPath && { scope: 'uploads' }),
      ...(sid && { sid }),
    });
    const response = await fetchServer(apiUrl(`/api/files?${query}`));
    const { match, path }: { match?: boolean; path?: string } = response.ok ? await response.json() : {};
    return match && path ? { path, size: file.size, deduped: true } : null;
  } catch {
    // The check only saves time, and must never stand in an upload's way.
    return null;
  }
}
