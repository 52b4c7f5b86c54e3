/*
 * Delivers a message to a chat contact or into a session, and lists who can be reached. `send`
 * anchors the file paths first, then the target picks the road. A contact push needs exactly one
 * plugin to go through. A session delivery takes the open slot or reopens the stored session, then
 * either queues a wake-up or injects the text and copies it to the chat platform. Refusals decided
 * here come back as `ok: false` with an error code.
 */
import { getSessionSummary } from '../../../agent/sessions/listing.ts';
import { anchorFile } from '../../../features/channels/file-records.ts';
import type { DeliveryRequest, DeliveryResult, Messaging } from '../../../features/dialogue/messaging.ts';
import type { Core } from '../core.ts';
import type { Sessions } from '../sessions/sessions.ts';
import type { SessionSlot } from '../sessions/slot.ts';
import type { GetChannels } from './im-channels.ts';
import type { Turns } from './turns.ts';

const LISTED_SESSIONS = 50;

export interface ServerMessaging extends Messaging {
  /** Who can be reached: the chat contacts, and the most recently active sessions. */
  listTargets(): {
    contacts: { plugin: string; peer: string }[];
    sessions: { id: string; title: string; channel: string; busy: boolean }[];
  };
}

interface MessagingDeps {
  sessions: Sessions;
  turns: Turns;
  getChannels: GetChannels;
}

/** Delivers what the `message` tool sends, to chat contacts or into a session. */
export function createMessaging(
  { paths, settings }: Core,
  { sessions, turns, getChannels }: MessagingDeps,
): ServerMessaging {
  const { slots, views, listing } = sessions;
  const listContacts = () => getChannels().listContacts();

  async function sendToContacts({ plugin: named, peer, text, files }: DeliveryRequest): Promise<DeliveryResult> {
    // A named plugin wins; otherwise the contacts decide. Contacts on irc and irc give one plugin
    // and go on, two different plugins are refused as ambiguous, and no contacts leave `plugin`
    // undefined.
    const plugins = named.trim() ? [named.trim()] : [...new Set(listContacts().map(({ plugin }) => plugin))];
    const [plugin] = plugins;
    if (!plugin) return { ok: false, error: 'no-plugin' };
    if (plugins.length > 1) return { ok: false, error: 'ambiguous-plugin', vars: { plugins: plugins.join(', ') } };

    const pushed = await getChannels().pushContact(plugin, { peer, text, files });
    if (pushed.ok) return { ok: true, kind: 'im', plugin, sent: pushed.sent, total: pushed.total };
    return { ok: false, error: pushed.error === 'no-contacts' ? 'no-contacts' : 'im-unavailable', vars: { plugin } };
  }

  /** Nothing for a session that does not exist, or that another process holds. */
  function reopen(sid: string): SessionSlot | undefined {
    const stored = getSessionSummary(paths, sid);
    if (!stored || stored.locked) return undefined;
    const slot = slots.openSlot(sid, { channel: stored.channel || 'web' });
    // `openSlot` may hand back a slot under another id. Delivering there would put the message
    // into the wrong session, so that slot is purged and the caller reports `not-found`.
    if (slot.sid === sid) return slot;
    slots.purgeSlot(slot.sid);
    return undefined;
  }

  function injectSessionMessage(slot: SessionSlot, text: string, channel: string | undefined): void {
    const message = slot.harness.injectMessage(text, { channel });
    // Without an injected message there is nothing new for the watchers or the session list to
    // show.
    if (!message) return;
    turns.broadcastTurnUser(slot, message);
    views.broadcastSessionState(slot);
    listing.scheduleSessionsBroadcast();
  }

  async function sendToSession({ sessionId: sid, text, files, wake, from }: DeliveryRequest): Promise<DeliveryResult> {
    // Only an explicit `false` blocks, so an unset option lets the message through, and a session
    // writing to itself passes either way.
    if (sid && sid !== from.sessionId && settings.config.session.crossSessionMessaging === false) {
      return { ok: false, error: 'cross-disabled' };
    }
    const slot = slots.get(sid) ?? reopen(sid);
    if (!slot) return { ok: false, error: 'not-found' };

    // Blank text starts no wake-up; such a request falls through and is injected instead.
    if (wake && text.trim()) {
      turns.enqueueWake(slot, { kind: 'message', text });
      return { ok: true, kind: 'wake', sid };
    }
    injectSessionMessage(slot, text, from.channel);
    // The session has the message, whatever becomes of the copy.
    const pushedIm = await getChannels().pushTo(sid, { text, files });
    return { ok: true, kind: 'session', sid, pushedIm };
  }

  return {
    send(request) {
      // Files are anchored to the sender's workspace, not the recipient's; a sender without an
      // open slot falls back to the configured root.
      const workspace = slots.get(request.from.sessionId ?? '')?.harness.workspaceRoot ?? settings.workspaceRoot;
      const anchored = { ...request, files: request.files.map((file) => anchorFile(file, workspace)) };
      return request.target === 'im' ? sendToContacts(anchored) : sendToSession(anchored);
    },
    listTargets: () => ({
      contacts: listContacts(),
      sessions: listing
        .recentRows()
        .slice(0, LISTED_SESSIONS)
        .map(({ id, displayTitle, channel, busy }) => ({ id, title: displayTitle, channel, busy })),
    }),
  };
}
