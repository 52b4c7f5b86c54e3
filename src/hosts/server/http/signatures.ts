import { hmacSha256Hex } from '../../../platform/foundation/digest.ts';
import { tokenEquals } from './access.ts';

// Previews and app modules are fetched by relative addresses, which carry no token. Their paths hold a signature
// instead: it opens one folder or one app, tells nothing about the token, and ends when the token changes.

export function rawSign(token: string, scope: string): string {
  return hmacSha256Hex(`ostrel-raw:${token}`, scope).slice(0, 32);
}

function pkgSign(token: string, name: string, stamp: number): string {
  return hmacSha256Hex(`ostrel-pkg:${token}`, `${name}:${stamp}`).slice(0, 16);
}

/** The path segment that names one version of an app's package. */
export function pkgFingerprint(token: string, name: string, stamp = 0): string {
  return `${stamp.toString(36)}-${pkgSign(token, name, stamp)}`;
}

/** Whether this server issued the fingerprint, for whichever version: a page that is open keeps loading its modules. */
export function isPkgFingerprint(token: string, name: string, fingerprint: string): boolean {
  const cut = fingerprint.lastIndexOf('-');
  const stamp = Number.parseInt(fingerprint.slice(0, cut), 36);
  return cut > 0 && Number.isFinite(stamp) && tokenEquals(pkgSign(token, name, stamp), fingerprint.slice(cut + 1));
}
