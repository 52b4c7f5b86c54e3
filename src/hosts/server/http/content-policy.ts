import type { IncomingHttpHeaders } from 'node:http';
import { PREVIEW_RIGHTS } from '../../../common/preview-rights.ts';
import { RAW_PREFIX } from './access.ts';

/** No inline scripts. 'unsafe-eval' is there because the templates of users' apps are compiled in the page. */
export const APP_CSP = [
  "default-src 'self'",
  "script-src 'self' 'unsafe-eval' blob:",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https: http:",
  "font-src 'self' data:",
  "connect-src 'self' ws: wss: http: https:",
  "media-src 'self' blob: data:",
  "worker-src 'self' blob:",
  "frame-src 'self' blob: data: https: http:",
  "object-src 'none'",
  "base-uri 'self'",
  "frame-ancestors 'self'",
  "form-action 'self'",
].join('; ');

/** A preview runs in a sandboxed frame of another origin, and may use inline scripts and outside resources. */
const RAW_CSP = "object-src 'none'; base-uri 'self'; frame-ancestors 'self'";

/** For pages that say the rest themselves. */
export const PAGE_CSP = "frame-ancestors 'self'";

export const DIAGRAM_PAGE = 'diagram.html';

/** The shell draws the diagrams of strangers in this page, which must reach neither the shell nor anything else. */
const DIAGRAM_CSP = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' blob:",
  "style-src 'unsafe-inline'",
  'img-src data:',
  "frame-ancestors 'self'",
  'sandbox allow-scripts',
].join('; ');

export function contentPolicy(path = '', { 'sec-fetch-site': site }: IncomingHttpHeaders = {}): string {
  if (path === `/${DIAGRAM_PAGE}`) return DIAGRAM_CSP;
  if (!path.startsWith(RAW_PREFIX)) return APP_CSP;
  // The shell frames a preview as far as it is trusted. Another site can redirect a frame of its own to one, and that frame
  // may run scripts in the origin of its page, as embedded videos must.
  return site === undefined || site === 'same-origin' ? RAW_CSP : `${RAW_CSP}; sandbox ${PREVIEW_RIGHTS}`;
}

/** For a file that could run scripts, should a browser show it as a page all the same. As a picture it loses nothing. */
export const INERT_CSP = "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:";
