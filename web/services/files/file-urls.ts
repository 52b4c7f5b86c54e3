import { apiUrl } from '../../core/api-url.ts';
import { toBase64 } from '../../widgets/base64.ts';
import { fetchServer, jsonRecord, responseError } from '../../widgets/failed-response.ts';
import { loadOnce } from '../../widgets/load-once.ts';

export interface FileUrlOptions {
  /** Have the server send the file as an attachment. */
  dl?: boolean;
  /** The attachment's name; only with `dl`. */
  name?: string;
  /** Resolve the path in this session's workspace. */
  sid?: string;
}

interface SignedScope {
  /** The directory in the server's canonical form. */
  scope: string;
  sign: string;
}

const rawSignCache = new Map<string, Promise<SignedScope>>();

/** The address of a workspace file. It carries the access token, so it is not for untrusted pages. */
export function fileUrl(relPath: string, { dl = false, sid = '', name = '' }: FileUrlOptions = {}): string {
  const query = [
    `path=${encodeURIComponent(relPath)}`,
    dl && 'dl=1',
    dl && name && `name=${encodeURIComponent(name)}`,
    sid && `sid=${encodeURIComponent(sid)}`,
  ];
  return apiUrl(`/api/files?${query.filter(Boolean).join('&')}`);
}

/** The address at which the server does something with a path, instead of sending its content. */
export function fileOpUrl(path: string, op: 'stat' | 'mkdir' | 'sign' | 'open' | 'reveal'): string {
  return `${fileUrl(path)}&op=${op}`;
}

/**
 * A read-only address without the token, shaped like a path so that a page finds its neighbours by
 * relative links. It opens the directory `scope`, by default the file's own, and nothing else.
 */
export async function rawUrl(relPath: string, { scope }: { scope?: string } = {}): Promise<string> {
  const path = relPath.replace(/(?<!\/)\/+$/, '');
  const directory = scope || (path.includes('/') ? path.slice(0, path.lastIndexOf('/')) : '.');
  const signed = await loadOnce(rawSignCache, directory, () => requestSignature(directory));
  return new URL(`raw/${signed.sign}/${b64url(signed.scope)}/${rawRel(path, directory)}`, document.baseURI).href;
}

async function requestSignature(directory: string): Promise<SignedScope> {
  const response = await fetchServer(fileOpUrl(directory, 'sign'));
  const { scope, sign } = await jsonRecord(response.clone());
  if (!response.ok || typeof sign !== 'string' || !sign) {
    throw await responseError(response, response.statusText || 'sign failed');
  }
  return { scope: typeof scope === 'string' ? scope : directory, sign };
}

function b64url(text: string): string {
  const base64 = toBase64(new TextEncoder().encode(text));
  return base64.replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
}

/** The encoded path below `dir`. One that lies elsewhere stays whole, for the server to refuse. */
function rawRel(path: string, dir: string): string {
  const inside = dir !== '.' && `${path}/`.startsWith(`${dir}/`);
  return (inside ? path.slice(dir.length) : path).split('/').filter(Boolean).map(encodeURIComponent).join('/');
}
