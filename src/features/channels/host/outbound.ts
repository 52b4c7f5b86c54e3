import { errorMessage } from '../../../common/errors.ts';
import { asNumber, asRecord } from '../../../common/json.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import type { ChannelPlugin, ImMessage } from '../contract.ts';
import type { HostState } from './host-state.ts';
import type { HostServices } from './services.ts';

const PUSH_RETRY_DELAYS_MS = [60_000, 300_000, 900_000];

export interface ContactPush {
  ok: boolean;
  sent: number;
  total: number;
  error?: 'empty' | 'unavailable' | 'no-contacts';
}

const isEmpty = ({ text = '', files = [] }: ImMessage) => !text.trim() && files.length === 0;

const refused = (error: ContactPush['error']): ContactPush => ({ ok: false, sent: 0, total: 0, error });

interface OutboundDeps {
  state: HostState;
  /** The plugins in the order of their activation. */
  running: () => readonly ChannelPlugin[];
  /** The names of those whose connection another process has. */
  waiting: () => readonly string[];
}

/** What the host sends of its own accord. */
export function createOutbound({ logger, configOf }: HostServices, { state, running, waiting }: OutboundDeps) {
  const retries = new Set<NodeJS.Timeout>();
  const senders = () => running().filter((plugin) => typeof plugin.push === 'function');
  const sender = (name: string) => senders().find((plugin) => plugin.name === name);

  async function sendWithRetries(plugin: string, peer: string, text: string, attempt = 0): Promise<void> {
    try {
      await sender(plugin)?.push?.(peer, { text });
    } catch (error) {
      logger?.warn(EVENTS.plugin.error, { plugin, error: errorMessage(error), attempt });
      const { retryable, rateLimited, retryAfterMs } = asRecord(error);
      const usual = PUSH_RETRY_DELAYS_MS[attempt];
      if (!usual || !(retryable === true || rateLimited === true)) return;
      const asked = asNumber(retryAfterMs);
      const timer = setTimeout(retry, asked > 0 ? asked : usual).unref();
      retries.add(timer);
      function retry(): void {
        retries.delete(timer);
        void sendWithRetries(plugin, peer, text, attempt + 1);
      }
    }
  }

  async function noticeContacts(plugin: string, text: string): Promise<void> {
    for (const peer of state.contactsOf(plugin)) await sendWithRetries(plugin, peer, text);
  }

  /** Sends what processes without the plugin's connection have left for its contacts. */
  async function sendLeftNotices(plugin: string): Promise<void> {
    for (const text of state.takeNotices(plugin)) await noticeContacts(plugin, text);
  }

  async function pushPeer(plugin: string, peer: string, message: ImMessage): Promise<boolean> {
    const instance = sender(plugin);
    if (!instance || isEmpty(message) || !state.contactsOf(plugin).includes(peer.trim())) return false;
    try {
      await instance.push?.(peer.trim(), { text: message.text ?? '', files: message.files ?? [] });
      return true;
    } catch (error) {
      logger?.warn(EVENTS.plugin.error, { plugin, error: errorMessage(error) });
      return false;
    }
  }

  const sends = {
    pushPeer,

    /** A notice to the contacts of every plugin that takes them. Completes after each one's first attempt. */
    async push(title: string, body = ''): Promise<void> {
      const text = body ? `${title}\n${body}` : title;
      const isWanted = (name: string) => configOf(name).pushNotify === true;
      for (const name of waiting().filter(isWanted)) state.leaveNotice(name, text);
      for (const { name } of senders().filter((plugin) => isWanted(plugin.name))) await noticeContacts(name, text);
    },

    /** A notice to the contacts of one plugin, whether it takes all others or not. */
    async pushNotice(name: string, text: string): Promise<void> {
      if (waiting().includes(name)) state.leaveNotice(name, text);
      else await sends.pushContact(name, { text });
    },

    /** To the chat of a session; false when it has none. */
    async pushTo(sid: string, message: ImMessage): Promise<boolean> {
      for (const { name } of senders()) {
        const peer = state.peerOfSession(name, sid);
        if (peer) return pushPeer(name, peer, message);
      }
      return false;
    },

    listContacts: () =>
      senders().flatMap(({ name: plugin }) => state.contactsOf(plugin).map((peer) => ({ plugin, peer }))),

    /** To one contact, or to all. Never to a stranger: the agent chooses the peer, and nobody is asked. */
    async pushContact(name: string, message: ImMessage & { peer?: string }): Promise<ContactPush> {
      const plugin = name.trim();
      if (isEmpty(message)) return refused('empty');
      if (!sender(plugin)) return refused('unavailable');
      const named = message.peer?.trim();
      const peers = state.contactsOf(plugin).filter((peer) => !named || peer === named);
      if (peers.length === 0) return refused('no-contacts');
      let sent = 0;
      for (const peer of peers) if (await pushPeer(plugin, peer, message)) sent++;
      return { ok: sent > 0, sent, total: peers.length };
    },
  };

  function cancelRetries(): void {
    for (const timer of retries) clearTimeout(timer);
    retries.clear();
  }

  return { sends, sendWithRetries, sendLeftNotices, cancelRetries };
}
