/*
 * Holds a reactive copy of the session's folder, access level and sandbox, and derives from it the
 * label and the entries of the workspace picker. A change goes to the server first: the setters
 * send a request and pass the answer to `applyWorkspaceSnap`, so `place` changes only by what a
 * snapshot says. Answers go through `session.unlessLeft`, and an empty result changes nothing. An
 * effect hands the current folder on to the window's mentions.
 */
import { computed, reactive, watchEffect } from 'vue';
import { isOneOf } from '../../../src/common/json.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { SESSION_RPC_MS, type Session } from '../window/session.ts';

/** Long enough for the user to answer the server's question before it grants full access. */
const ACCESS_RPC_MS = 65_000;
const SANDBOXES = ['seatbelt', 'bubblewrap', 'mxc', 'none'] as const;

type Place = Pick<
  SessionSnapshot,
  'workspace' | 'workspaceOverride' | 'workspaceDefault' | 'recentWorkspaces' | 'access' | 'sandbox'
>;

/** The last segment of a path of either kind. */
export function wsBasename(path: string): string {
  // Skips the empty piece after a trailing separator: '/srv/app/' gives 'app'. A path of
  // separators alone, such as '/', comes back whole, and '' stays ''.
  return path.split(/[/\\]/).findLast(Boolean) ?? path;
}

export type Workspace = ReturnType<typeof createWorkspace>;

/** Where the session works, and how much it may do there. */
export function createWorkspace(shell: Shell, session: Session) {
  const { os, win, t, request, attempt } = shell;
  const { state } = session;
  const place = reactive<Place>({
    workspace: '',
    workspaceOverride: '',
    workspaceDefault: '',
    recentWorkspaces: [],
    access: 'default',
    sandbox: 'none',
  });

  const workspaceDisabled = computed(() => state.readonly || state.busy || !state.sid);
  const workspaceLabel = computed(() => wsBasename(place.workspaceOverride) || t('workspaceDefaultShort'));
  const workspaceItems = computed(() => {
    // The default folder already heads the list under the empty path, so it must not appear a
    // second time.
    const recent = place.recentWorkspaces.filter((path) => path && path !== place.workspaceDefault);
    return [
      { path: '', name: t('workspaceDefaultShort'), sub: place.workspaceDefault },
      ...recent.map((path) => ({ path, name: wsBasename(path), sub: path })),
    ].map((item) => ({ ...item, selected: item.path === place.workspaceOverride }));
  });

  /** Takes those of the fields that the frame carries. */
  function applyWorkspaceSnap(snap: Partial<Place>): void {
    // Only a missing field keeps its old value. An empty string is taken over, which is how an
    // override is cleared.
    for (const field of ['workspace', 'workspaceOverride', 'workspaceDefault'] as const) {
      place[field] = snap[field] ?? place[field];
    }
    place.recentWorkspaces = snap.recentWorkspaces ?? place.recentWorkspaces;
    place.access = snap.access ?? place.access;
    // A missing or unknown name leaves the previous sandbox in place.
    if (isOneOf(SANDBOXES, snap.sandbox)) place.sandbox = snap.sandbox;
  }

  /** An empty path returns to the default. */
  async function setWorkspace(path: string): Promise<void> {
    if (workspaceDisabled.value || path === place.workspaceOverride) return;
    await attempt(async () => {
      const change = request('session_set_workspace', { sid: state.sid, path }, { timeoutMs: SESSION_RPC_MS });
      const snap = await session.unlessLeft(change);
      if (!snap) return;
      applyWorkspaceSnap(snap);
      // Read after the snapshot is applied, so the label already names the new folder.
      shell.notifySuccess(t('workspaceSwitched', { name: workspaceLabel.value }), 2200);
    });
  }

  async function browseWorkspace(): Promise<void> {
    const chosen = await session.unlessLeft(os.pickDir({ title: t('workspacePickTitle') }));
    // `setWorkspace` checks again whether a change is allowed, as the session may have become busy
    // while the dialog was open.
    if (chosen) await setWorkspace(chosen.path);
  }

  /** When the user declines full access, the answer is a snapshot in which nothing has changed. */
  async function setAccess(access: Place['access']): Promise<void> {
    // Unlike the workspace, access can be changed while the session is busy.
    if (state.readonly || !state.sid || access === place.access) return;
    await attempt(async () => {
      const change = request('session_set_access', { sid: state.sid, access }, { timeoutMs: ACCESS_RPC_MS });
      applyWorkspaceSnap((await session.unlessLeft(change)) ?? {});
    });
  }

  watchEffect(() => {
    win.mentionWorkspace = place.workspace;
    os.mentionSearch.invalidate('file');
  });

  return {
    place,
    workspaceDisabled,
    workspaceLabel,
    workspaceItems,
    applyWorkspaceSnap,
    setWorkspace,
    browseWorkspace,
    setAccess,
  };
}
