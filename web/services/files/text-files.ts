/*
 * Reads, replaces and downloads workspace files. Reading and writing share one request helper that
 * rejects when the server refuses, so the code after it only meets successful answers. A download
 * goes through a link instead, and its outcome is not reported back.
 */
import { clickDownloadLink } from '../../widgets/download-link.ts';
import { fetchServer, jsonRecord, responseError } from '../../widgets/failed-response.ts';
import { fileUrl } from './file-urls.ts';

async function requestFile(relPath: string, init?: RequestInit): Promise<Response> {
  const response = await fetchServer(fileUrl(relPath), init);
  if (!response.ok) throw await responseError(response, response.statusText);
  return response;
}

/** The whole file as text. */
export async function readTextFile(relPath: string): Promise<string> {
  return (await requestFile(relPath)).text();
}

/** Replaces the whole file. */
export async function writeTextFile(
  relPath: string,
  content?: string | null,
): Promise<{ path: string; size?: number }> {
  const headers = { 'Content-Type': 'text/plain;charset=utf-8' };
  const { path, size } = await jsonRecord(await requestFile(relPath, { method: 'PUT', headers, body: content ?? '' }));
  // A missing or empty path in the answer falls back to the one asked for, and a size that is no
  // number stays undefined.
  return { path: typeof path === 'string' && path ? path : relPath, size: typeof size === 'number' ? size : undefined };
}

/** Starts a browser download, under `filename` when the stored name is not the one to show. */
export function downloadFile(relPath: string, filename = '', { sid = '' } = {}): void {
  // 'a/b.txt' gives 'b.txt', while 'a/' has an empty last part and gives 'file'.
  const name = filename || relPath.split('/').at(-1) || 'file';
  clickDownloadLink(fileUrl(relPath, { dl: true, sid, name }), name);
}
