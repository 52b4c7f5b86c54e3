import { normalizeAccount } from '../../../src/common/account.ts';
import { errorMessage } from '../../../src/common/errors.ts';
import { isRecord } from '../../../src/common/json.ts';
import type { AccountState } from '../../../src/common/protocol/payloads/state.ts';
import { t } from '../../core/i18n/translate.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { osConfirm } from '../../services/dialogs/dialogs.ts';
import { notify } from '../../services/notices/notify.ts';

const LOGOUT_TIMEOUT_MS = 10_000;

/** Replaces the account in the store; what the snapshot leaves out is then unknown. */
export function applyAccountSnapshot(account: unknown): void {
  if (isRecord(account)) Object.assign(store.account, normalizeAccount(account));
}

export function accountAvatarGlyphChar(name = ''): string {
  const [first = ''] = name.trim();
  return first.replace(/[a-z]/, (letter) => letter.toUpperCase());
}

/** The character that stands in for a missing picture. */
export function accountAvatarGlyph(account: Partial<AccountState> | string | null | undefined): string {
  if (!account || typeof account === 'string') return accountAvatarGlyphChar(account || '');
  const { nickname, phone, email } = account;
  return accountAvatarGlyphChar(nickname) || phone?.match(/\d/)?.[0] || accountAvatarGlyphChar(email);
}

export function accountDropShouldAlignEnd(
  anchorLeft: number,
  dropWidth: number,
  viewportWidth: number,
  margin = 8,
): boolean {
  return dropWidth > 0 && viewportWidth > 0 && anchorLeft + dropWidth > viewportWidth - margin;
}

/** Asks, logs out, and tells whether the user is now logged out. The server then calls for the set-up again. */
export async function requestAccountLogout(): Promise<boolean> {
  if (!(await osConfirm(t('accountLogoutConfirm'), t('accountLogout')))) return false;
  try {
    const result = await request('account_logout', {}, { timeoutMs: LOGOUT_TIMEOUT_MS });
    if (!result.ok) throw new Error(result.error || t('accountLogoutFailed'));
  } catch (error) {
    notify(t('accountLogoutFailed'), errorMessage(error), { type: 'error' });
    return false;
  }
  notify(t('accountLogoutDone'), '', { type: 'info' });
  return true;
}
