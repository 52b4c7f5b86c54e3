/*
 * Turns a loosely typed account record into one in which each field is present, reading texts
 * through `asTrimmed` and numbers through `amount`.
 */
import { asTrimmed, type JsonObject } from './json.ts';
import type { AccountState } from './protocol/payloads/state.ts';

/**
 * The text test comes first because `Number('')` is 0, which would show an unknown balance as an
 * empty one.
 */
const amount = (value: unknown) => (asTrimmed(value) && Number.isFinite(Number(value)) ? Number(value) : null);

/** An account with every field: what the given one leaves out is unknown. */
export function normalizeAccount(account: JsonObject): AccountState {
  return {
    nickname: asTrimmed(account.nickname),
    avatarUrl: asTrimmed(account.avatarUrl),
    phone: asTrimmed(account.phone),
    email: asTrimmed(account.email),
    balance: amount(account.balance),
    balanceUpdatedAt: asTrimmed(account.balanceUpdatedAt),
    planName: asTrimmed(account.planName),
    planExpiresAt: asTrimmed(account.planExpiresAt),
    remainingBeans: amount(account.remainingBeans),
    showBeansInfo: account.showBeansInfo === true,
  };
}
