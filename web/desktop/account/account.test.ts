// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { SetupState } from '../../../src/common/protocol/payloads/state.ts';
import { store } from '../../core/store.ts';
import { accountAvatarGlyph, applyAccountSnapshot } from './account.ts';
import { KESSAM_TOPUP_MSG, openKessamTopup } from './console.ts';

// The nickname wins, then the first digit of the phone, then the email, so '+86 138' gives 8 and
// the email beside it is ignored. The fox comes out whole because the text is split by code
// points, and é stays small because only a to z are raised.
test.each([
  [{ nickname: ' ada' }, 'A'],
  [{ nickname: '🦊 fox' }, '🦊'],
  [{ phone: '+86 138', email: 'x@y' }, '8'],
  [{ email: 'émile@y' }, 'é'],
  [{}, ''],
])('the avatar of %j is %j', (account, glyph) => {
  expect(accountAvatarGlyph(account)).toBe(glyph);
});

test('a snapshot replaces the whole account, and takes only numbers for amounts', () => {
  applyAccountSnapshot({ nickname: 'Ada', remainingBeans: 3 });
  // This snapshot has no nickname, so 'Ada' must not survive it. The text '12.5' still counts as
  // an amount, but 'n/a' becomes null and the text 'true' does not switch the flag on.
  applyAccountSnapshot({ balance: '12.5', remainingBeans: 'n/a', showBeansInfo: 'true' });
  expect(store.account).toMatchObject({ nickname: '', balance: 12.5, remainingBeans: null, showBeansInfo: false });
});

test('a top-up is believed only from the gateway, and only until it is disposed', () => {
  const open = vi.spyOn(globalThis, 'open').mockReturnValue(null);
  store.setup = { kessamJumpBaseURL: 'https://gate.test/x/API/v2/', presets: [] } as Partial<SetupState> as SetupState;
  const onDone = vi.fn();
  const report = (origin: string, data: object = KESSAM_TOPUP_MSG) =>
    dispatchEvent(new MessageEvent('message', { origin, data }));

  const { dispose } = openKessamTopup({ onDone });
  expect(open).toHaveBeenCalledWith('https://gate.test/x/console/credits?from=ostrel&topup=1', '_blank');
  report('https://evil.test');
  // The origin is right here, but the type is absent, so it is no top-up message.
  report('https://gate.test', { source: 'kessam-console' });
  report('https://gate.test');
  dispose();
  report('https://gate.test');
  // Of the four reports only the third counts, as the last one comes after the listener was
  // removed.
  expect(onDone).toHaveBeenCalledOnce();
});
