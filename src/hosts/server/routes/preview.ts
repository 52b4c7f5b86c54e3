import { join } from 'node:path';
import { probe } from '../../../platform/foundation/file-probe.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { Core } from '../core.ts';
import type { KnowledgeFiles } from '../files/knowledge-files.ts';
import { joinBrowserRel } from '../files/paths.ts';
import { createFileScope, fileError } from '../files/scope.ts';
import { isRead, RAW_PREFIX, tokenEquals } from '../http/access.ts';
import { forbidden, methodNotAllowed, notFound, unauthorized, type Exchange } from '../http/answers.ts';
import { sendUserFile } from '../http/send-file.ts';
import { rawSign } from '../http/signatures.ts';

const INDEX = 'index.html';

/**
 * `/raw/<signature>/<scope>/<path>`: one signed directory, read-only. A previewed page finds its style sheets and
 * pictures by their ordinary relative addresses, which keep the prefix.
 */
export function createPreviewRoute(core: Core, knowledge: KnowledgeFiles) {
  const { t } = core.settings;

  function segmentsOf({ pathname }: URL): string[] {
    try {
      return pathname.slice(RAW_PREFIX.length).split('/').map(decodeURIComponent);
    } catch {
      throw fileError(t, { code: 'invalid' });
    }
  }

  function locate(scopePath: string, path: string): string {
    const scope = createFileScope(core);
    const folder = scope.require(scopePath, 'browse');
    const { abs, rel } = scope.require(joinBrowserRel(folder.rel, path), 'browse');
    if (!isInside(abs, folder.abs)) throw fileError(t, { code: 'outside' });
    const stat = probe(abs);
    if (!stat) return knowledge.blobOf(abs) ?? knowledge.blobOf(join(abs, INDEX)) ?? abs;
    // The index may be a link, and passes the guards like any file that is asked for by name.
    return stat.isDirectory() ? scope.require(joinBrowserRel(rel, INDEX), 'browse').abs : abs;
  }

  return function handleRaw(exchange: Exchange): void {
    if (!isRead(exchange.req)) throw methodNotAllowed();
    // Only the frame around a preview keeps its scripts out of the shell's origin.
    if (exchange.req.headers['sec-fetch-dest'] === 'document') throw forbidden();
    const [signature, encodedScope, ...names] = segmentsOf(exchange.url);
    if (!signature || !encodedScope) throw notFound();
    const scopePath = Buffer.from(encodedScope, 'base64url').toString();
    if (!scopePath || !tokenEquals(rawSign(core.endpoint.accessToken, scopePath), signature)) throw unauthorized();

    const abs = locate(scopePath, names.join('/'));
    const stat = probe(abs);
    if (!stat?.isFile()) throw notFound();
    sendUserFile(exchange, { abs, stat });
  };
}
