/*
 * Serves the files of installed apps: whole packages under fingerprinted addresses, and the entry
 * module and logo under plain ones. Each request goes through `fileOf`, which finds the app and
 * makes sure that the file really lies in its folder. Logos are sanitized before they are sent, on
 * either road. The address decides the caching: fingerprinted answers may be kept for good, the
 * others have to be checked again.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { sanitizeSvg } from '../../../common/svg.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { isInside, realOrSame } from '../../../platform/security/canonical-path.ts';
import { isPkgRelAllowed } from '../apps/package-files.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { Core } from '../core.ts';
import { multipliesShapes } from '../files/svg-shapes.ts';
import { isRead } from '../http/access.ts';
import { methodNotAllowed, notFound, sendBody, unauthorized, type Exchange } from '../http/answers.ts';
import { SCRIPT_TYPE, staticMimeFor, SVG_TYPE } from '../http/content-types.ts';
import { pipeGzip, sendWhole, streamWithRange, type ServedFile } from '../http/send-file.ts';
import { isPkgFingerprint } from '../http/signatures.ts';

/** `/api/apps/<name>/pkg/<fingerprint>/<path>`. Every module of an app lies under one prefix, which is its credential. */
export const PACKAGE_ROUTE = /^\/api\/apps\/([^/]+)\/pkg\/([^/]+)\/(.+)$/;

const LOGO = 'logo.svg';
/** Any change to a package gives it new addresses. */
const FOR_GOOD = 'public, max-age=31536000, immutable';

export type AppPackageRoutes = ReturnType<typeof createAppPackageRoutes>;

export function createAppPackageRoutes({ endpoint }: Core, apps: Pick<AppRegistry, 'findApp'>) {
  function fileOf(name: string, rel: string, missing?: string): ServedFile {
    const app = apps.findApp(name);
    if (!app) throw notFound('app not found');
    const abs = join(app.dir, rel);
    const stat = probe(abs);
    // Both sides are resolved to real paths, so a link inside the package that leads out of it
    // counts as missing.
    if (!stat?.isFile() || !isInside(realOrSame(abs), realOrSame(app.dir))) throw notFound(missing);
    return { abs, stat };
  }

  // The text is sanitized at each request and sent from memory, so the file on disk is left alone
  // and ranges are not supported.
  function sendLogo({ res }: Exchange, { abs }: ServedFile, caching: string): void {
    const logo = sanitizeSvg(readFileSync(abs, 'utf8'));
    // It stands on the desktop, which would freeze at each start.
    if (multipliesShapes(logo)) throw notFound('logo not drawable');
    sendBody(res, 200, logo, { 'Content-Type': SVG_TYPE, 'Cache-Control': caching });
  }

  return {
    handleAppPkg(exchange: Exchange): void {
      if (!isRead(exchange.req)) throw methodNotAllowed();
      // The path is split before it is decoded, so an encoded slash cannot shift the parts.
      // `/api/apps/notes/pkg/f1/lib/a.js` gives `notes`, `f1` and `lib/a.js`.
      const parts = PACKAGE_ROUTE.exec(exchange.url.pathname)?.slice(1) ?? [];
      const [name = '', fingerprint = '', rel = ''] = parts.map(decodeURIComponent);
      // Comes before any lookup, so a wrong fingerprint gets the same answer whether or not the
      // app exists.
      if (!isPkgFingerprint(endpoint.accessToken, name, fingerprint)) throw unauthorized();
      if (!isPkgRelAllowed(rel)) throw notFound();
      const file = fileOf(name, rel);
      // The logo must not slip out unsanitized through the general road.
      if (rel === LOGO) sendLogo(exchange, file, FOR_GOOD);
      else streamWithRange(exchange, file, { 'Content-Type': staticMimeFor(rel), 'Cache-Control': FOR_GOOD });
    },

    /** The entry module alone, for front ends from before packages. */
    serveCode(exchange: Exchange, name: string): void {
      const file = fileOf(name, 'app.js', 'app not found');
      const headers = { 'Content-Type': SCRIPT_TYPE, 'Cache-Control': 'no-cache' };
      // When `pipeGzip` returns false it has not answered, and the file is sent whole.
      if (!pipeGzip(exchange, file, headers)) sendWhole(exchange, file, headers);
    },

    serveLogo(exchange: Exchange, name: string): void {
      sendLogo(exchange, fileOf(name, LOGO, 'logo not found'), 'no-cache');
    },
  };
}
