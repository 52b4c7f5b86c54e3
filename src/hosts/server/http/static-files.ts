import { readFileSync } from 'node:fs';
import { dirname, extname, join, relative, resolve, sep } from 'node:path';
import { percentDecode } from '../../../common/urls.ts';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { STATIC_ROOT } from '../../../platform/foundation/install-tree.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { ResourceGuard } from '../../../platform/security/tamper.ts';
import { forbidden, HttpError, notFound, sendBody, type Exchange } from './answers.ts';
import { DIAGRAM_PAGE, PAGE_CSP } from './content-policy.ts';
import { HTML_TYPE, SCRIPT_TYPE, staticMimeFor } from './content-types.ts';
import { withIntegrity } from './integrity.ts';
import { pipeGzip, sendWhole, streamWithRange, type ServedFile } from './send-file.ts';

const OFFICE_PREFIX = 'lib/ostrel-office/';

export interface StaticOptions {
  guard: ResourceGuard;
  /** Whether a file that changed since it was first served is withheld. */
  tamperBlock: () => boolean;
  root?: string;
  /** Serves the office pack from another folder, for working on it beside a running server. */
  officeDir?: string;
}

/** Serves the shell. */
export function createStaticFiles({
  guard,
  tamperBlock,
  root = STATIC_ROOT,
  officeDir = process.env.OSTREL_OFFICE_DIR,
}: StaticOptions) {
  function locate(pathname: string): { base: string; abs: string } {
    const rel = pathname === '/' ? 'index.html' : pathname.replace(/^\/+/, '');
    const overridden = officeDir && rel.startsWith(OFFICE_PREFIX);
    const base = resolve(overridden ? officeDir : root);
    const decoded = percentDecode(overridden ? rel.slice(OFFICE_PREFIX.length) : rel);
    if (decoded === undefined) throw notFound();
    const abs = resolve(join(base, decoded));
    if (abs === base || !isInside(abs, base)) throw forbidden();
    return { base, abs };
  }

  function serveStatic(exchange: Exchange): void {
    const { res, url } = exchange;
    const { base, abs: named } = locate(url.pathname);
    const isFolder = probe(named)?.isDirectory();
    if (isFolder && !url.pathname.endsWith('/')) {
      // One leading slash: two would make the browser read the first name as a host.
      res.writeHead(301, { Location: `${url.pathname.replace(/^\/+/, '/')}/${url.search}` }).end();
      return;
    }
    const abs = isFolder ? join(named, 'index.html') : named;
    const stat = probe(abs);
    if (!stat?.isFile()) throw notFound();

    const rel = relative(base, abs).replaceAll(sep, '/');
    const state = guard.check(abs, `${stat.mtimeMs}:${stat.size}`, () => readFileSync(abs), rel);
    if (state === 'changed' && tamperBlock()) throw new HttpError(409, 'resource changed');

    const inShell = base === resolve(root);
    if (inShell && rel === 'index.html') {
      // Never stored: its digests follow the files that it names.
      const page = withIntegrity(readFileSync(abs, 'utf8'), base);
      sendBody(res, 200, page, { 'Content-Type': HTML_TYPE, 'Cache-Control': 'no-store' });
      return;
    }

    // The office pack's pages bring their policies. That holds for a 304 too, whose headers replace the stored ones.
    if (extname(abs) === '.html' && rel !== DIAGRAM_PAGE) res.setHeader('Content-Security-Policy', PAGE_CSP);
    const library = inShell && isLibraryFile(rel);
    if (!library && answeredUnchanged(exchange, { abs, stat })) return;
    streamWithRange(
      exchange,
      { abs, stat },
      {
        'Content-Type': staticMimeFor(abs),
        'Cache-Control': library ? 'public, max-age=86400' : 'no-cache',
        'Last-Modified': stat.mtime.toUTCString(),
      },
    );
  }

  /** The op and event tables, as a module for pages that are not part of the shell's build. */
  function serveTables(exchange: Exchange): void {
    const abs = join(root, 'ws_events.js');
    const stat = probe(abs);
    if (!stat) throw notFound();
    if (answeredUnchanged(exchange, { abs, stat })) return;
    const headers = {
      'Content-Type': SCRIPT_TYPE,
      'Last-Modified': stat.mtime.toUTCString(),
      'Cache-Control': 'no-cache',
    };
    if (!pipeGzip(exchange, { abs, stat }, headers)) sendWhole(exchange, { abs, stat }, headers);
  }

  return { serveStatic, serveTables };
}

/** Libraries seldom change and may be cached for a day. The office pack is our own, and changes with each release. */
function isLibraryFile(rel: string): boolean {
  return !rel.startsWith(OFFICE_PREFIX) && dirname(rel).split('/').includes('lib') && extname(rel) !== '.html';
}

function answeredUnchanged({ req, res }: Exchange, { stat }: ServedFile): boolean {
  const lastModified = stat.mtime.toUTCString();
  if (req.headers['if-modified-since'] !== lastModified) return false;
  res.writeHead(304, { 'Last-Modified': lastModified, 'Cache-Control': 'no-cache' }).end();
  return true;
}
