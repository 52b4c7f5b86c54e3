/*
 * Changes a session's workspace, access level and knowledge bases, then sends the asker a snapshot
 * and the watchers a short event. Workspace and access changes may have to wait for the user's
 * consent. Since the slot can change during that wait, each request takes a number from a counter
 * on the slot and compares it, and the workspace, afterwards. Only the newest request can
 * therefore take effect.
 */
import { asText, asTexts } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import { recordSecurityEvent } from '../../../platform/foundation/log/security-log.ts';
import type { Connection } from '../bus/bus.ts';
import { type OpHandlers, type OpRequest, Refusal } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { SessionSlot } from '../sessions/slot.ts';
import type { RequestAppPerm } from '../turns/runner.ts';

type ReachOp = 'session_set_workspace' | 'session_set_access' | 'knowledge_bind';

/** What a session can reach: its workspace, its access level and its knowledge bases. */
export function sessionReachOps(
  core: Core,
  { slots, views, listing }: Sessions,
  requestAppPerm: RequestAppPerm,
): OpHandlers {
  const { paths, bus, settings, desktopProfile } = core;
  const { t } = settings;

  const watches = (conn: Connection, slot: SessionSlot) => slots.isOpen(slot) && slot.clients.has(conn);

  function replySnapshot(conn: Connection, msg: OpRequest<ReachOp>, slot: SessionSlot): void {
    bus.reply(conn, msg, { e: 'session', ...views.sessionSnapshot(slot) });
  }

  /** False when nobody is left to answer to. */
  async function confirmWorkspace(conn: Connection, slot: SessionSlot, path: string): Promise<boolean> {
    if (!watches(conn, slot)) throw new Refusal(t('web.sessionNotOpen'));
    const current = slot.harness.workspaceRoot;
    // If a second request raises this from 1 to 2, the answer to the first finds 2 instead of its
    // own 1 and is refused.
    const revision = ++slot.workspaceRequestRevision;
    const text = t('web.workspaceChangeConfirm', { current, target: path.trim() || t('web.workspaceDefaultTarget') });
    const decision = await requestAppPerm(conn, {
      kind: 'config',
      name: 'security.workspaceRoot',
      sid: slot.sid,
      text,
    });

    if (!watches(conn, slot)) return false;
    // Consent holds for one request and for the workspace named in its text, so a change of either
    // voids it.
    if (decision !== 'once' || revision !== slot.workspaceRequestRevision || current !== slot.harness.workspaceRoot) {
      throw new Refusal(t('web.appPermShellOnly'));
    }
    return true;
  }

  async function setWorkspace(conn: Connection, msg: OpRequest<'session_set_workspace'>): Promise<void> {
    const slot = slots.requireIdle(msg.sid);
    const path = asText(msg.path);
    // The dialog is asked for only under a desktop profile; elsewhere the change goes ahead at
    // once.
    if (desktopProfile && !(await confirmWorkspace(conn, slot, path))) return;

    // Idleness is tested again because a turn may have begun while the dialog was open.
    const { workspaceRoot, workspaceOverride } = slots.requireIdle(msg.sid).harness.setWorkspace(path);
    replySnapshot(conn, msg, slot);
    bus.broadcastSlot(slot, { e: 'session_workspace', workspace: workspaceRoot, workspaceOverride });
    listing.scheduleSessionsBroadcast();
  }

  async function setAccess(conn: Connection, msg: OpRequest<'session_set_access'>): Promise<void> {
    const slot = slots.require(msg.sid);
    if (!watches(conn, slot)) throw new Refusal(t('web.sessionNotOpen'));
    const { sid, harness } = slot;
    // Any value other than "full" means the default level, so a malformed request cannot raise
    // access.
    const wanted = msg.access === 'full' ? 'full' : 'default';
    // Raised for "default" too, so going back to it voids a request for full access that is still
    // waiting.
    const revision = ++slot.accessRequestRevision;
    const workspace = harness.workspaceRoot;

    // A session that already has full access is not asked about again.
    if (wanted === 'full' && harness.access !== 'full') {
      const decision = await requestAppPerm(conn, { kind: 'access', sid, workspace });
      if (!watches(conn, slot)) return;
      // An outdated answer is no error: the client gets the present state and nothing is logged.
      if (revision !== slot.accessRequestRevision || workspace !== harness.workspaceRoot)
        return replySnapshot(conn, msg, slot);
      // Only "once" grants access. Other answers, "always" among them, are logged as a rejection
      // and leave the level as it was.
      if (decision !== 'once') {
        recordSecurityEvent(
          { getPaths: () => paths, sessionId: sid, security: harness.security },
          { kind: 'access', action: 'full_access_on', resource: workspace, result: 'rejected', rule: 'approval' },
        );
        return replySnapshot(conn, msg, slot);
      }
    }

    // Lowering access comes straight here, without consent.
    const access = harness.setAccessMode(wanted);
    replySnapshot(conn, msg, slot);
    bus.broadcastSlot(slot, { e: 'session_access', access, sandbox: harness.sandboxKind });
  }

  return {
    [WS_OPS.sessionSetWorkspace]: setWorkspace,
    [WS_OPS.sessionSetAccess]: setAccess,

    [WS_OPS.knowledgeBind](conn, msg) {
      // A busy session is refused, so its knowledge bases do not change in the middle of a turn.
      const slot = slots.requireIdle(msg.sid);
      const ids = slot.harness.setKnowledge(asTexts(msg.ids));
      replySnapshot(conn, msg, slot);
      bus.broadcastSlot(slot, { e: 'knowledge_bound', ids });
    },
  };
}
