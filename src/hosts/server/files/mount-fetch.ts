import { existsSync } from 'node:fs';
import { join, relative, sep } from 'node:path';
import { genId } from '../../../common/ids.ts';
import { isInside } from '../../../platform/security/canonical-path.ts';
import { createQuestions } from '../bus/questions.ts';
import type { Core } from '../core.ts';
import type { SessionSlot } from '../sessions/slot.ts';

/** Long enough for the browser to upload a large file. */
const MOUNT_FETCH_TIMEOUT_MS = 60_000;

/** A folder mounted from the browser is only a skeleton here; a file's content is fetched when a tool needs it. */
export interface MountFetcher {
  /** True once the file is there. */
  resolveMountPath(this: void, slot: SessionSlot, abs: string): Promise<boolean>;
  /** The shell's answer; one that nobody waits for does nothing. */
  fetched(reqId: string, ok: boolean): void;
}

/** Where the skeletons of a session's mounts lie, and where the shell's uploads for them land. */
export function mountsRoot({ harness }: SessionSlot): string {
  return join(harness.workspaceRoot, 'mounts');
}

export function createMountFetcher(core: Core): MountFetcher {
  const { bus, lifetime } = core;
  const fetches = createQuestions(core, false);

  return {
    async resolveMountPath(slot, abs) {
      const root = mountsRoot(slot);
      const [mount = '', ...below] = relative(root, abs).split(sep);
      if (!isInside(abs, root) || below.length === 0 || !slot.mounts.has(mount)) return false;

      // Of the pages that show the session, perhaps only one has the folder.
      for (const conn of slot.clients) {
        if (lifetime.closing) break;
        const reqId = genId('mf');
        const answered = fetches.awaitAnswer(reqId, { asked: conn, timeoutMs: MOUNT_FETCH_TIMEOUT_MS });
        bus.send(conn, { e: 'mount_fetch', sid: slot.sid, reqId, mount, path: below.join('/') });
        if ((await answered) && existsSync(abs)) return true;
      }
      return false;
    },
    fetched: fetches.answer,
  };
}
