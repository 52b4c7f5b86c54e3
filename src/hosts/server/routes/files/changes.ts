/*
 * Creates, removes, moves and copies entries for the file API. The checks come before the disk is
 * changed: the place written to or taken away must not be read-only knowledge, and whatever would
 * disappear must hold neither a root nor a denied path. A move therefore treats its source as a
 * removal does, and an overwrite treats its destination likewise.
 */
import { mkdir } from 'node:fs/promises';
import { hasErrorCode } from '../../../../common/errors.ts';
import type { FileChanged } from '../../../../common/file-api.ts';
import { asRecord } from '../../../../common/json.ts';
import { probe } from '../../../../platform/foundation/file-probe.ts';
import { canonicalizePath, isInside } from '../../../../platform/security/canonical-path.ts';
import { holdsDenied } from '../../files/listing.ts';
import { entryPath } from '../../files/paths.ts';
import type { FileScope } from '../../files/scope.ts';
import { copyFsEntry, moveFsEntry, removeFsEntry, uniqueKeepBothAbs } from '../../files/transfers.ts';
import { HttpError, readJsonBody } from '../../http/answers.ts';
import { requireExisting, type FileRequest } from './request.ts';

/** A link is moved and removed as what it is, wherever it leads. */
const ITSELF = { followLinks: false };

export async function makeFolder({ target, knowledge }: FileRequest): Promise<FileChanged> {
  knowledge.rejectReadonlyKnowledge(target.abs);
  // With `recursive`, missing parents are made too, and a folder that is already there counts as
  // success.
  await mkdir(target.abs, { recursive: true });
  return { ok: true, path: target.rel };
}

export async function remove(request: FileRequest): Promise<{ ok: true }> {
  const { target, knowledge } = request;
  knowledge.rejectReadonlyKnowledge(target.abs, ITSELF);
  await requireRemovable(request, target.abs);
  requireExisting(target, ITSELF);
  await removeFsEntry(target.abs);
  return { ok: true };
}

export async function transfer(request: FileRequest, kind: 'move' | 'copy'): Promise<FileChanged> {
  const { req, target: source, scope, settings, knowledge } = request;
  const { t } = settings;
  if (kind === 'move') {
    knowledge.rejectReadonlyKnowledge(source.abs, ITSELF);
    await requireRemovable(request, source.abs);
  } else if (rootsOf(scope).includes(source.abs)) {
    // A copy leaves its source in place, so only a root itself is refused; the denied paths inside
    // a folder are handed to `copyFsEntry`.
    throw new HttpError(400, t('web.fileRootProtected'));
  }
  requireExisting(source, kind === 'move' ? ITSELF : undefined);

  const body = asRecord(await readJsonBody(req));
  let dest = scope.require(body.to, 'change');
  // The free name is a new path, so it has to pass the guard again.
  if (body.keepBoth) dest = scope.require(uniqueKeepBothAbs(dest.abs, settings.i18n.language), 'change');
  knowledge.rejectReadonlyKnowledge(dest.abs, ITSELF);
  // `keepBoth` wins when both are set, as its name was chosen to replace nothing.
  const overwrite = Boolean(body.overwrite) && !body.keepBoth;
  if (overwrite) await requireRemovable(request, dest.abs);

  try {
    if (kind === 'move') await moveFsEntry(source.abs, dest.abs, { overwrite });
    else await copyFsEntry(source.abs, dest.abs, { overwrite, denyRoots: scope.denyRoots });
  } catch (error) {
    if (hasErrorCode(error, 'SUBTREE')) throw new HttpError(400, t('web.fileSubtree'));
    if (hasErrorCode(error, 'EXISTS')) throw new HttpError(409, t('web.fileExists'));
    throw error;
  }
  return { ok: true, path: dest.rel };
}

/** Neither a root nor anything hidden from the browser may go with a folder: it would be lost, or readable elsewhere. */
async function requireRemovable({ scope, settings: { t } }: FileRequest, abs: string): Promise<void> {
  // With a root at `/srv/a/work`, removing `/srv/a` is refused, as the root lies inside it.
  if (rootsOf(scope).some((root) => isInside(root, abs) || isInside(root, entryPath(abs)))) {
    throw new HttpError(400, t('web.fileRootProtected'));
  }
  // A link to a folder is no directory here, so what it leads to is not searched.
  if (probe(abs, { followLinks: false })?.isDirectory() && (await holdsDenied(abs, scope.denyRoots))) {
    throw new HttpError(403, t('web.fileHoldsProtected'));
  }
}

/** Both roots, as configured and by their real paths. */
function rootsOf({ workspaceRoot, dataRoot }: FileScope): string[] {
  return [workspaceRoot, dataRoot].flatMap((root) => [root, canonicalizePath(root)]);
}
