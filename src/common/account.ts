import { asText, type JsonObject } from './json.ts';
import type { AccountState } from './protocol/payloads/state.ts';

const text = (value: unknown) => asText(value).trim();
const amount = (value: unknown) => (text(value) && Number.isFinite(Number(value)) ? Number(value) : null);

/** An account with every field: what the given one leaves out is unknown. */
export function normalizeAccount(account: JsonObject): AccountState {
  return {
    nickname: text(account.nickname),
    avatarUrl: text(account.avatarUrl),
    phone: text(account.phone),
    email: text(account.email),
    balance: amount(account.balance),
    balanceUpdatedAt: text(account.balanceUpdatedAt),
    planName: text(account.planName),
    planExpiresAt: text(account.planExpiresAt),
    remainingBeans: amount(account.remainingBeans),
    showBeansInfo: account.showBeansInfo === true,
  };
}
