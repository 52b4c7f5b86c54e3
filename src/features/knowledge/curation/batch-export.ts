import { mkdirSync } from 'node:fs';
import { join, posix, resolve } from 'node:path';
import type { Entry } from '../../../common/knowledge/entry.ts';
import { canonicalizePath } from '../../../platform/security/canonical-path.ts';
import { writeNoFollow } from '../../../platform/security/no-follow.ts';
import type { ProviderContext } from '../kernel-api.ts';
import { serializeFrontmatter } from '../text/frontmatter.ts';
import { nameAllocator } from '../text/name-allocator.ts';

export type ExportFolder = ReturnType<typeof openExportFolder>;

/** A folder that takes entries as Markdown files. Throws the path checker's reason when it may not be written. */
export function openExportFolder(given: string, { kbId, security, config, t }: ProviderContext) {
  /** The real path, once the checker has allowed it. */
  function writable(path: string): string {
    const check = security?.checkPath(path, { write: true });
    if (check?.ok === false) throw new Error(check.reason);
    return check?.real ?? canonicalizePath(resolve(config.security.workspaceRoot, path));
  }

  const dir = writable(given);
  mkdirSync(dir, { recursive: true });
  const allocate = nameAllocator();

  return {
    dir,
    write({ body, path, ...fields }: Entry): void {
      const folder = posix.dirname(path);
      const file = join(dir, folder, allocate(folder, posix.basename(path), '.md'));
      // A link put in the place of the folder, or of anything below it, must not lead the file elsewhere.
      if (writable(given) !== dir || writable(file).toLowerCase() !== file.toLowerCase()) {
        throw new Error(t('security.invalidPath'));
      }
      mkdirSync(join(dir, folder), { recursive: true });
      writeNoFollow(file, serializeFrontmatter({ ...fields, kb: kbId }, body));
    },
  };
}
