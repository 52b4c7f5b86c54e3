import { join } from 'node:path';
import { genId } from '../../../common/ids.ts';
import { asRecord, asText, asTexts, type JsonObject } from '../../../common/json.ts';
import { nowIso } from '../../../common/time.ts';
import { readJsonSafe, writeJson } from '../../../platform/foundation/json-file.ts';
import { withChangeLock } from '../../../platform/foundation/process/lock.ts';
import type { HostServices } from './services.ts';

export interface PairingRecord {
  plugin: string;
  peer: string;
  pairedAt: string;
  /** Absent after pairing by code. */
  via?: 'plugin';
}

/**
 * `pairings` and `unanswered` go by peer key; `sessions`, and `lastPeers` for the shared ones, by session key. `notices`
 * wait, under ids of their own, for the process that has the plugin's connection.
 */
type PluginHostState = Record<'pairings' | 'sessions' | 'lastPeers' | 'unanswered' | 'notices', JsonObject>;

const MAIN = '__main__';

export const peerKey = (plugin: string, peer: string) => `${plugin}:${peer}`;

/** The key of the session that all direct chats of a plugin share. */
export const mainKey = (plugin: string) => peerKey(plugin, MAIN);

export type HostState = ReturnType<typeof createHostState>;

/** Who may talk to the agent, and in which session. Read at each use: other processes share the file. */
export function createHostState({ paths, configOf }: HostServices) {
  const file = join(paths.plugins, 'state.json');
  /** What could not be written still holds for this process. */
  let unsaved: Partial<PluginHostState> = {};

  function read(): PluginHostState {
    const stored = asRecord(readJsonSafe(file));
    const map = (name: keyof PluginHostState) => ({ ...asRecord(stored[name]), ...unsaved[name] });
    return {
      pairings: map('pairings'),
      sessions: map('sessions'),
      lastPeers: map('lastPeers'),
      unanswered: map('unanswered'),
      notices: map('notices'),
    };
  }

  function put(map: keyof PluginHostState, key: string, value: unknown): void {
    if (read()[map][key] === value) return;
    unsaved[map] = { ...unsaved[map], [key]: value };
    if (withChangeLock(`${file}.lock`, () => writeJson(file, read()))) unsaved = {};
  }

  function pairedPeers(plugin: string): string[] {
    const records = Object.values(read().pairings).map(asRecord);
    return asTexts(records.filter((record) => record.plugin === plugin).map(({ peer }) => peer));
  }

  const contactsOf = (plugin: string) => [...new Set([...asTexts(configOf(plugin).allowFrom), ...pairedPeers(plugin)])];

  return {
    pairedPeers,
    contactsOf,
    pair(plugin: string, peer: string, via?: 'plugin'): void {
      put('pairings', peerKey(plugin, peer), { plugin, peer, pairedAt: nowIso(), via } satisfies PairingRecord);
    },
    sessionOf: (sessionKey: string) => asText(read().sessions[sessionKey]),
    bindSession: (sessionKey: string, sid: string) => put('sessions', sessionKey, sid),
    /** Whether a chat is waiting for an answer, which also holds when this process ends. */
    noteUnanswered: (plugin: string, peer: string, isWaiting: boolean) =>
      put('unanswered', peerKey(plugin, peer), isWaiting || undefined),
    unansweredPeers(plugin: string): string[] {
      const prefix = peerKey(plugin, '');
      const keys = Object.entries(read().unanswered).flatMap(([key, isWaiting]) => (isWaiting ? [key] : []));
      return keys.filter((key) => key.startsWith(prefix)).map((key) => key.slice(prefix.length));
    },
    /** For all contacts of a plugin whose connection another process has. */
    leaveNotice: (plugin: string, text: string) => put('notices', genId('notice'), { plugin, text }),
    /** What other processes have left, each given once. Only for the process that has the plugin's connection. */
    takeNotices(plugin: string): string[] {
      const left = Object.entries(read().notices).filter(([, notice]) => asRecord(notice).plugin === plugin);
      for (const [id] of left) put('notices', id, undefined);
      return asTexts(left.map(([, notice]) => asRecord(notice).text));
    },
    noteMainPeer: (plugin: string, peer: string) => put('lastPeers', mainKey(plugin), peer),

    /** The chat of a session, as long as it is paired: for the shared one, the contact who wrote last. */
    peerOfSession(plugin: string, sid: string): string | undefined {
      const { sessions, lastPeers } = read();
      const prefix = peerKey(plugin, '');
      const key = Object.keys(sessions).find((each) => sessions[each] === sid && each.startsWith(prefix));
      const chat = key === mainKey(plugin) ? lastPeers[key] : key?.slice(prefix.length);
      return contactsOf(plugin).find((peer) => peer === chat);
    },
  };
}
