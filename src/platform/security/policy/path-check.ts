import { existsSync, statSync } from 'node:fs';
import { basename, join, relative, sep } from 'node:path';
import type { MessageKey, Translate } from '../../foundation/i18n/i18n.ts';
import { notePathCheck } from '../../foundation/log/security-audit.ts';
import { canonicalizePath, isInside, overlaps, underGit } from '../canonical-path.ts';
import type { PathCheck, PathCheckOptions, PathRefused, PathRule } from '../security-policy.ts';
import { INSTRUCTION_FILE } from '../instruction-files.ts';
import type { Boundaries } from './boundaries.ts';

const REASONS: Record<PathRule, MessageKey> = {
  auditLog: 'security.writeAuditLogDenied',
  hostOstrel: 'security.hostOstrelDenied',
  denyRead: 'security.readDenied',
  knowledgeBlob: 'security.knowledgeBlobWrite',
  startup: 'security.writeStartupDenied',
  git: 'security.writeGitDenied',
  ostrelHome: 'security.writeOstrelHomeDisabled',
  instructions: 'security.writeInstructions',
  app: 'security.writeApp',
};

/** A refusing rule, a write that needs the user's approval, or no objection. */
type Verdict = PathRule | 'outside' | undefined;

/** Reading is free but for the deny-read table; writing is free only inside the writable roots. Never throws. */
export function checkPath(
  bounds: Boundaries,
  t: Translate,
  path: unknown,
  { mustExist = false, dir = false, write = false }: PathCheckOptions = {},
): PathCheck {
  if (typeof path !== 'string' || !path) return { ok: false, abs: '', reason: t('security.invalidPath') };
  const abs = bounds.locate(path);
  const real = canonicalizePath(abs);
  const refuse = (reason: string): PathRefused => ({ ok: false, abs, real, reason });

  const verdict = write ? judgeWrite(bounds, abs, real) : judgeReach(bounds, real, false);
  const needsConfirm = verdict === 'outside' || verdict === 'instructions' || verdict === 'app';
  if (verdict && !needsConfirm) {
    const refusal = { ...refuse(t(REASONS[verdict], { path: real })), rule: verdict };
    notePathCheck(refusal, { write });
    return refusal;
  }
  const target = write ? real : abs;
  if (mustExist && !existsSync(target)) return refuse(t('security.pathNotFound'));
  if (verdict === 'outside') {
    return { ...refuse(t('security.writeOutsideWorkspace', { workspace: bounds.workspaceRoot })), needsConfirm: true };
  }
  if (verdict && needsConfirm) return { ...refuse(t(REASONS[verdict])), needsConfirm: true, rule: verdict };
  if (mustExist && dir && !statSync(target, { throwIfNoEntry: false })?.isDirectory()) {
    return refuse(t('security.notDirectory'));
  }
  return write ? { ok: true, abs, real } : { ok: true, abs };
}

/** The rules that hold for reading and writing alike. */
export function judgeReach(bounds: Boundaries, real: string, write: boolean): PathRule | undefined {
  if (bounds.hostDenied(real, { write })) return 'hostOstrel';
  return bounds.readBlocker()(real) ? 'denyRead' : undefined;
}

function judgeWrite(bounds: Boundaries, abs: string, real: string): Verdict {
  // An ancestor counts too: replacing it would replace what lies below.
  const touches = (denied: string) => overlaps(real, denied) || overlaps(abs, denied);
  if (bounds.auditWriteDenies.some(touches)) return 'auditLog';
  const unreachable = judgeReach(bounds, real, true);
  if (unreachable) return unreachable;
  if (bounds.dataRoot && inBlobStore(real, bounds.dataRoot)) return 'knowledgeBlob';
  if (bounds.hasFullAccess()) return undefined;

  if (bounds.startupWriteDenies.some(touches)) return 'startup';
  const roots = bounds.writableRoots();
  if (roots.some((root) => underGit(real, root))) return 'git';
  if (roots.some((root) => isInside(real, root))) {
    if (isInstruction(bounds, real)) return 'instructions';
    const app = bounds.appOf(real);
    // It stands on the user's desktop, and once opened it has all of the user's rights.
    return app && !bounds.isGranted(app) ? 'app' : undefined;
  }
  const closed = bounds.dataRoot && !bounds.allowOstrelHome && isInside(real, canonicalizePath(bounds.dataRoot));
  return closed ? 'ostrelHome' : 'outside';
}

/** An app's manifest is a skill too, but an app has its own approval when it first runs. */
function isInstruction({ dataRoot }: Boundaries, real: string): boolean {
  const isIn = (name: string) => dataRoot !== '' && isInside(real, canonicalizePath(join(dataRoot, name)));
  return isIn('skills') || (INSTRUCTION_FILE.test(basename(real)) && !isIn('apps') && !isIn('mivos'));
}

function inBlobStore(real: string, dataRoot: string): boolean {
  const bases = canonicalizePath(join(dataRoot, 'knowledge'));
  return isInside(real, bases) && relative(bases, real).split(sep)[1] === 'blobs';
}
