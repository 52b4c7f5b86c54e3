/*
 * Answers requests to the file API by picking an operation from the method and the `op` parameter,
 * paired with the access that its path must pass. The handler creates a scope for the session's
 * workspace, resolves the path to a target under that access, and only then runs the operation on
 * it. An object that comes back is sent as JSON, and known disk errors get a message of their own
 * on the way out.
 */
import { existsSync } from 'node:fs';
import { basename, join } from 'node:path';
import { errorCode } from '../../../common/errors.ts';
import { COMPUTER_ROOT, type FileListing } from '../../../common/file-api.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import type { AppRegistry } from '../apps/registry.ts';
import type { Core } from '../core.ts';
import type { KnowledgeFiles } from '../files/knowledge-files.ts';
import { listComputerRoots } from '../files/listing.ts';
import { isComputerRoot } from '../files/paths.ts';
import { createFileScope, fileError, type Access, type FileScope } from '../files/scope.ts';
import { isRead } from '../http/access.ts';
import { HttpError, methodNotAllowed, sendJson, type Exchange } from '../http/answers.ts';
import type { Slots } from '../sessions/slots.ts';
import { makeFolder, remove, transfer } from './files/changes.ts';
import { checkUpload, describe, measure, openWithSystem, read, search, sign } from './files/reads.ts';
import type { FileRequest, Target } from './files/request.ts';
import { upload } from './files/upload.ts';

/** `run` gives the JSON answer, or nothing when it has answered by itself. */
type Operation = [access: Access, run: (request: FileRequest) => object | undefined | Promise<object | undefined>];

/** What a disk's refusal is called, in place of the system's own words with their paths. */
const REFUSALS: Partial<Record<string, 'web.fileDiskFull' | 'web.fileNameTooLong' | 'web.fileNotPermitted'>> = {
  ENOSPC: 'web.fileDiskFull',
  EDQUOT: 'web.fileDiskFull',
  ENAMETOOLONG: 'web.fileNameTooLong',
  EACCES: 'web.fileNotPermitted',
  EPERM: 'web.fileNotPermitted',
  EROFS: 'web.fileNotPermitted',
};

export interface FileApiServices {
  slots: Pick<Slots, 'get'>;
  apps: Pick<AppRegistry, 'refreshApps'>;
  knowledge: KnowledgeFiles;
}

/** `/api/files`: the channel through which the shell and its apps reach the disk. */
export function createFileApi(core: Core, { slots, apps, knowledge }: FileApiServices) {
  const { settings, paths, endpoint } = core;

  /** Whatever changed may have been an app. */
  const thenRescan = (change: (request: FileRequest) => Promise<object>) => async (request: FileRequest) => {
    // The rescan follows a change that succeeded; one that throws goes straight to the caller.
    const answer = await change(request);
    apps.refreshApps();
    return answer;
  };

  // Passed to `upload` as its completion callback, so a file sent in chunks causes one rescan at
  // its end rather than one per chunk.
  function uploaded({ abs }: Target): void {
    if (!isInside(abs, join(paths.web, 'appdata'))) apps.refreshApps();
  }

  // A key is the method, or the method, a space and the `op`. The longer key is tried first, so a
  // GET without a known `op` ends at `GET` and reads, while POST has no entry of its own and is
  // refused. A copy asks only `browse` of its source, because `transfer` checks the destination
  // itself.
  const operations: Record<string, Operation> = {
    GET: ['browse', read],
    'GET search': ['browse', search],
    'GET stat': ['browse', describe],
    'GET info': ['browse', measure],
    'GET sign': ['browse', (request) => sign(request, endpoint.accessToken)],
    // Classed as a write, so that it cannot be used to probe the content of files outside the roots.
    'GET check': ['write', checkUpload],
    PUT: ['write', (request) => upload(request, () => uploaded(request.target))],
    DELETE: ['change', thenRescan(remove)],
    PATCH: ['change', thenRescan((request) => transfer(request, 'move'))],
    'POST copy': ['browse', thenRescan((request) => transfer(request, 'copy'))],
    'POST mkdir': ['write', makeFolder],
    'POST open': ['browse', (request) => openWithSystem(request, false)],
    'POST reveal': ['browse', (request) => openWithSystem(request, true)],
  };

  function targetOf(scope: FileScope, path: string, access: Access): Target {
    const resolved = scope.require(path, access);
    // The guard has already judged the path as it was asked for. Only browsing may fall back to a
    // blob, and only when nothing lies at the path itself.
    const blob = access === 'browse' && !existsSync(resolved.abs) && knowledge.blobOf(resolved.abs);
    return { ...resolved, name: basename(resolved.abs), ...(blob && { abs: blob, fromBlob: true }) };
  }

  function computerListing({ denyRoots }: FileScope, method: string, op: string): FileListing {
    if (method === 'GET' && op === 'search') throw fileError(settings.t, { code: 'invalid' });
    // The list of roots has no details, size or signature, so an `op` is refused here even with
    // GET.
    if (method !== 'GET' || op) throw methodNotAllowed();
    return { path: COMPUTER_ROOT, dir: true, entries: listComputerRoots(denyRoots) };
  }

  return async function handleFiles(exchange: Exchange): Promise<void> {
    const { req, res, url } = exchange;
    const method = isRead(req) ? 'GET' : (req.method ?? '');
    const op = url.searchParams.get('op') ?? '';
    const operation = operations[`${method} ${op}`] ?? operations[method];
    if (!operation) throw methodNotAllowed();

    const [access, run] = operation;
    // `||` rather than `??`, so that an empty `path=` also means the starting folder.
    const path = url.searchParams.get('path') || '.';
    const scope = createFileScope(core, slots.get(url.searchParams.get('sid') ?? '')?.harness.workspaceRoot);
    try {
      const answer =
        access === 'browse' && isComputerRoot(path)
          ? computerListing(scope, method, op)
          : await run({ ...exchange, target: targetOf(scope, path, access), scope, settings, knowledge });
      // `read` and `search` give undefined once they have written to the response, and a second
      // answer must not follow.
      if (answer) sendJson(res, 200, answer);
    } catch (error) {
      // ENOSPC, for example, becomes a 500 with the text of `web.fileDiskFull`. An error without a
      // listed code is thrown on unchanged.
      const refusal = REFUSALS[errorCode(error) ?? ''];
      throw refusal ? new HttpError(500, settings.t(refusal)) : error;
    }
  };
}
