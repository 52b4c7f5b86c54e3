// Apps to and from opx files.
import { SAFE_ID } from '../../../common/app-list.ts';
import { existsSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import type { ToolContext } from '../../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../../agent/tools/result.ts';
import { errorMessage } from '../../../common/errors.ts';
import { readAppFrontmatter } from '../../../features/app-package/app-files.ts';
import { BUILTIN_IDS, isSystemOsAppId } from '../../../features/app-package/identity.ts';
import { type OpenOpx, withOpx } from '../../../features/app-package/open-opx.ts';
import { buildOpx } from '../../../features/app-package/opx.ts';
import { liesBelow } from '../../../features/app-package/ownership.ts';
import { describeProblems } from '../../../features/app-package/problem-text.ts';
import { ensureDir, expandHome } from '../../../platform/foundation/paths.ts';
import { canonicalizePath, isInside } from '../../../platform/security/canonical-path.ts';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import { type AppAction, type AppRequest, withApp } from './request.ts';

/**
 * The order decides: full access passes without a question, even where the approval mode is
 * `deny`. Otherwise `deny` refuses at once, and in the other modes the user is asked.
 */
async function approveOutside(
  { security, confirm, t }: ToolContext,
  path: string,
  operation: string,
): Promise<boolean> {
  if (security.access === 'full') return true;
  if (security.approvalMode() === 'deny') return false;
  return Boolean(await confirm(t('tools.confirmOutsideWrite', { path, operation })));
}

/**
 * The package is built in memory first, so an app that cannot be packed leaves no file or folder
 * behind.
 */
async function exportApp(dir: string, out: string | undefined, { ctx, t }: AppRequest): Promise<ToolResult> {
  const { buffer, manifest, files } = buildOpx(dir);
  const { id: name, version } = manifest;
  // Both come from the app's manifest, which must not get to choose the folder.
  const fileName = `${name}-${version}.opx`.replace(/[^\w.+-]/g, '_');
  // An absolute `out` stays as it is, and a relative one starts from the workspace. Without `out`,
  // id `notes` and version `1.0.0` give `generated/opx/notes-1.0.0.opx`.
  const output = resolve(ctx.security.workspaceRoot, out ? expandHome(out) : join('generated', 'opx', fileName));

  const check = ctx.security.checkPath(output, { write: true });
  // The question to the user and the write below both use this one path, so what is approved is
  // what gets written.
  const path = check.real ?? check.abs;
  // A failed check is final unless it asks for confirmation; only then can the user still allow
  // the path.
  if (!check.ok && !(check.needsConfirm && (await approveOutside(ctx, path, 'app export')))) return fail(check.reason);
  ensureDir(dirname(path));
  writeNoFollow(path, buffer);
  // Never less than 1: 300 bytes round to 0 and are shown as 1 KB, and 2600 bytes as 3 KB.
  const kb = Math.max(1, Math.round(buffer.length / 1024));
  return ok(t('ostrel.appExported', { name, version, path, count: files.length, kb }));
}

export const runAppExport: AppAction = (request) => {
  const { words, paths, t } = request;
  // The index of the word after the flag. With the flag at 1 this is 2; without it, -1 + 1 gives
  // 0, which turns into -1, an index that no word has.
  const outAt = words.findIndex((word) => word === '--out' || word === '-o') + 1 || -1;
  // The value of `--out` is passed over, or `export -o my.opx notes` would look for an app called
  // `my.opx`.
  const wanted = words.find((word, at) => at !== outAt && !word.startsWith('-'));
  return withApp(request, wanted, ({ name, dir }) => {
    // The scan also finds apps outside these two folders, so being found is not enough to be
    // exported.
    if (isSystemOsAppId(name) || !liesBelow(dir, paths.apps, paths.mivos)) {
      return fail(t('ostrel.appExportForbidden', { name }));
    }
    // `exportApp` is async, so even what `buildOpx` throws arrives here as a rejection.
    return exportApp(dir, words[outAt], request).catch((error: unknown) =>
      fail(t('ostrel.appExportFailed', { name, message: errorMessage(error) })),
    );
  });
};

/** Where approvals are asked for, the user has been asked about this whole command already. */
async function mayRead(source: string, ctx: ToolContext): Promise<boolean> {
  const { security } = ctx;
  // Both sides are canonical paths, so a symbolic link cannot make an outside file look as if it
  // lay in the workspace.
  if (isInside(source, canonicalizePath(security.workspaceRoot)) || security.approvalMode() === 'ask') return true;
  return approveOutside(ctx, source, 'app import');
}

/**
 * Must run before the id is used, because `installPackage` makes a folder name of it. The two
 * files in the package have to agree, or the app would be installed under one id and found by the
 * scan under another.
 */
function requireOwnId({ manifest: { id }, frontmatter: { name = '' } }: OpenOpx): void {
  if (!name || name !== id) throw new Error(`id mismatch: SKILL.md "${name}" vs opx.json "${id}"`);
  if (!SAFE_ID.test(id)) throw new Error(`invalid id: ${id}`);
  if (BUILTIN_IDS.includes(id)) throw new Error(`reserved id: ${id}`);
}

async function installPackage(opx: OpenOpx, path: string, { words, paths, t }: AppRequest): Promise<ToolResult> {
  const { id: name, version: declared, files } = opx.manifest;
  const version = declared || '?';
  // The package is checked before the target is looked at, so `--force` does not get round a
  // failed check.
  const problems = await opx.check(name);
  if (problems.length > 0)
    return fail(t('ostrel.appImportCheckFailed', { path, reasons: describeProblems(problems, t) }));

  const force = words.includes('--force') || words.includes('-f');
  const dir = join(paths.apps, name);
  // Read before the install, since afterwards the folder is there in any case and the answer could
  // not tell a replacement from a new app.
  const exists = existsSync(dir);
  if (exists && !force) {
    const oldVersion = readAppFrontmatter(dir).version || '?';
    return fail(t('ostrel.appImportExists', { name, oldVersion, newVersion: version }));
  }
  await opx.install({ appsDir: paths.apps, id: name, force });
  const replaced = exists ? t('ostrel.appImportReplaced') : '';
  return ok(t('ostrel.appImported', { name, version, dir, count: files.length, replaced }));
}

export const runAppImport: AppAction = async (request) => {
  const { words, ctx, t } = request;
  // Flags may stand before or after the file: `import -f notes.opx` and `import notes.opx -f` mean
  // the same.
  const file = words.find((word) => !word.startsWith('-'));
  if (!file) return fail(t('ostrel.appUsage'));
  const path = resolve(ctx.security.workspaceRoot, expandHome(file));
  if (!existsSync(path)) return fail(t('ostrel.appImportNotFound', { path }));
  const check = ctx.security.checkPath(path, { mustExist: true });
  if (!check.ok) return fail(check.reason);
  // Permission is settled for this resolved path, and the same path is opened below. Most messages
  // show the path as it was resolved from the user's words.
  const source = canonicalizePath(check.abs);
  if (!(await mayRead(source, ctx))) return fail(t('security.readDenied', { path: source }));

  // Tells the catch which message fits. While it is false, the package could not be opened or its
  // id was refused; once it is true, checking or installing went wrong.
  let valid = false;
  try {
    // Without `await` the promise would leave the `try` at once, and its rejection would miss the
    // catch.
    return await withOpx(source, (opx) => {
      requireOwnId(opx);
      valid = true;
      return installPackage(opx, path, request);
    });
  } catch (error) {
    return fail(
      t(valid ? 'ostrel.appImportFailed' : 'ostrel.appImportInvalid', { path, message: errorMessage(error) }),
    );
  }
};
