import { computed, onScopeDispose, ref } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { ToolItem } from '../../../web/chat/turn/items.ts';
import { makeComposeFile } from '../../../web/chat/wire/compose-file.ts';
import type { Scrolling } from '../log/scrolling.ts';
import type { Session } from '../window/session.ts';
import type { Attachments } from './attachments.ts';
import { notifyUploadFailed } from './uploads.ts';

const PANEL_ROWS = 200;

export type DirMount = ReturnType<typeof createDirMount>;

/** Local folders that the page holds, and whose files go to the server only when somebody needs them. */
export function createDirMount(
  shell: Shell,
  session: Session,
  attachments: Pick<Attachments, 'addPendingFiles'>,
  scrolling: Pick<Scrolling, 'scroll'>,
) {
  const { os, win, t } = shell;
  const { state } = session;
  /** The folder that the window was opened for. */
  const dirMount = asText(win.options.dirMount);
  /** That folder, and every one mounted through the composer. The server is told of them with each session. */
  const dirMounts = new Set(dirMount ? [dirMount] : []);
  const supplied = new Set<string>();
  const dirPanel = ref(false);
  const dirQuery = ref('');

  /** A mount ends with the page, though its window may be restored. */
  const mountAlive = () => !!dirMount && os.mounts.has(dirMount);

  const dirPaths = computed(() => {
    const query = dirQuery.value.trim().toLowerCase();
    const paths = mountAlive() ? os.mounts.paths(dirMount) : [];
    return paths.filter((path) => path.toLowerCase().includes(query)).slice(0, PANEL_ROWS);
  });

  function attachAll(): void {
    for (const name of dirMounts) if (os.mounts.has(name)) void os.mounts.attach(state.sid, name);
  }

  function detachAll(): void {
    if (state.sid) for (const name of dirMounts) os.mounts.detach(state.sid, name);
  }

  async function supplyPath(path: string): Promise<void> {
    try {
      if (!(await session.unlessLeft(os.mounts.supply(path, state.sid)))) return;
      supplied.add(path);
      attachments.addPendingFiles([makeComposeFile(`mounts/${path}`)]);
      shell.notifySuccess(t('dirSupplied', { path }));
    } catch (error) {
      notifyUploadFailed(shell, error);
    }
  }

  /** The server normally fetches a mounted file by itself; this steps in when a read has failed all the same. */
  async function maybeSupply(tool: ToolItem): Promise<void> {
    const path = tool.path.replace(/^(?:~\/\.ostrel\/)?mounts\//, '');
    if (tool.name !== 'read_file' || !mountAlive() || !path.startsWith(`${dirMount}/`) || supplied.has(path)) return;
    supplied.add(path);
    try {
      if (!(await session.unlessLeft(os.mounts.supply(path, state.sid)))) return;
      session.reducer.pushNotice('info', t('dirSupplied', { path }));
      scrolling.scroll();
    } catch {
      // The next failed read of the file tries again.
      supplied.delete(path);
    }
  }

  session.onLeave(() => {
    detachAll();
    supplied.clear();
    dirPanel.value = false;
    dirQuery.value = '';
  });
  onScopeDispose(detachAll);

  return {
    dirMount,
    dirPanel,
    dirQuery,
    dirPaths,
    mountAlive,
    attachAll,
    supplyPath,
    maybeSupply,
    rememberDirMount: (name: string) => void dirMounts.add(name),
  };
}
