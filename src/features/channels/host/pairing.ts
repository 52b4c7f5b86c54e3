/*
 * Holds back peers who are not yet contacts of a plugin until they send the six-digit code that
 * was notified to the desktop. `gate` lets contacts through, issues a code at a stranger's first
 * message, and hands later six-digit texts to `tryCode`, which pairs the peer through the host
 * state. The entries live in one map in memory, so a restart forgets codes and locks; lapsed ones
 * go when `forgetExpired` next runs.
 */
import { randomInt } from 'node:crypto';
import type { ServerNotice } from '../../../common/protocol/payloads/system.ts';
import { nowIso } from '../../../common/time.ts';
import { EVENTS } from '../../../platform/foundation/log/events.ts';
import { type HostState, peerKey } from './host-state.ts';
import type { HostServices } from './services.ts';

const PAIR_DIGITS = 6;
const PAIR_TTL_MS = 600_000;
const PAIR_MAX_ATTEMPTS = 5;
const PAIR_LOCK_MS = 600_000;
const CODE_FORM = new RegExp(`^\\d{${PAIR_DIGITS}}$`);

interface PendingPairing {
  code: string;
  expires: number;
  attempts: number;
  /**
   * Zero while not locked. Once set it is no earlier than `expires`, as both spans are 600,000 ms,
   * so an entry that outlives `forgetExpired` with a value here is still locked.
   */
  lockedUntil: number;
  /** The code as the desktops are told it. */
  notice: ServerNotice;
}

export type Pairing = ReturnType<typeof createPairing>;

/** Strangers must send back a code that only the desktops show. */
export function createPairing(
  { logger, t, notifierOf }: HostServices,
  { state, titleOf }: { state: HostState; titleOf: (plugin: string) => string },
) {
  const pending = new Map<string, PendingPairing>();

  function issueCode(plugin: string, peer: string): void {
    // The upper bound is exclusive, so this gives 100000 to 999999: six digits without a leading
    // zero, as `CODE_FORM` expects.
    const code = String(randomInt(10 ** (PAIR_DIGITS - 1), 10 ** PAIR_DIGITS));
    const [title, body] = [
      t('plugins.pairNoticeTitle'),
      t('plugins.pairNotice', { plugin: titleOf(plugin), peer, code }),
    ];
    const notice = { title, body, type: 'info', time: nowIso(), category: 'plugin', source: plugin, priority: 'high' };
    pending.set(peerKey(plugin, peer), {
      code,
      expires: Date.now() + PAIR_TTL_MS,
      attempts: 0,
      lockedUntil: 0,
      notice,
    });
    notifierOf(plugin)(title, body, 'info', { priority: 'high' });
    logger?.info(EVENTS.plugin.pair, { plugin, peer, pending: true });
  }

  function tryCode(plugin: string, peer: string, entry: PendingPairing, guess: string): string {
    if (guess === entry.code) {
      pending.delete(peerKey(plugin, peer));
      state.pair(plugin, peer);
      logger?.info(EVENTS.plugin.pair, { plugin, peer });
      return t('plugins.paired');
    }
    // Wrong guesses one to four leave the code open; the fifth sets the lock.
    if (++entry.attempts < PAIR_MAX_ATTEMPTS) return t('plugins.pairCodeWrong');
    entry.lockedUntil = Date.now() + PAIR_LOCK_MS;
    logger?.warn(EVENTS.plugin.pair, { plugin, peer, locked: true });
    return t('plugins.pairLocked');
  }

  function forgetExpired(): void {
    for (const [key, { expires, lockedUntil }] of pending) {
      if (Date.now() >= Math.max(expires, lockedUntil)) pending.delete(key);
    }
  }

  return {
    /** The answer for a peer who is stopped, and nothing for one who may pass. */
    gate(plugin: string, peer: string, text: string): string | undefined {
      if (state.contactsOf(plugin).includes(peer)) return undefined;
      forgetExpired();
      const entry = pending.get(peerKey(plugin, peer));
      // A stranger's first text is not compared with anything, even if it has six digits, because
      // no code exists yet.
      if (!entry) issueCode(plugin, peer);
      else if (entry.lockedUntil) return t('plugins.pairLocked');
      else if (CODE_FORM.test(text)) return tryCode(plugin, peer, entry, text);
      return t('plugins.pairPrompt', { digits: PAIR_DIGITS });
    },

    /** The codes that still count, for a desktop that was not there when they were made. */
    notices(): ServerNotice[] {
      forgetExpired();
      return [...pending.values()].flatMap(({ lockedUntil, notice }) => (lockedUntil ? [] : [notice]));
    },
  };
}
