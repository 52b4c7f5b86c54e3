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
export const RAW_CSP = "object-src 'none'; base-uri 'self'; frame-ancestors 'self'";

/** For a file that could run scripts, should a browser show it as a page all the same. As a picture it loses nothing. */
export const INERT_CSP = "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:";
