import { computed, nextTick, onScopeDispose, ref } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Text } from '../texts/texts.ts';
import { formatMoment } from './format.ts';

const DONE_MS = 3000;
const TIP_MS = 5000;
const ACCOUNT_TIP_FADE_MS = 280;

/** A timer that is set anew each time. */
function createTimer(): (work: () => void, ms: number) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  onScopeDispose(() => clearTimeout(timer));
  return (work, ms) => {
    clearTimeout(timer);
    timer = setTimeout(work, ms);
  };
}

export type AccountRefresh = ReturnType<typeof createAccountRefresh>;

/** Reads the account's balance anew, one request at a time, and says when that is done, once the account is on show. */
export function createAccountRefresh({ os }: Pick<Shell, 'os'>, t: Text, isShown: () => boolean) {
  const refreshing = ref(false);
  const done = ref(false);
  /** The first attempt has ended, whether it worked or not. */
  const hydrated = ref(false);
  const tip = ref('');
  const tipShown = ref(false);
  const [afterDone, afterTip, afterFade] = [createTimer(), createTimer(), createTimer()];
  let wishes = { showDone: false, showTip: false };
  let isTipWaiting = false;
  let stopTopup: (() => void) | null = null;
  onScopeDispose(() => stopTopup?.());

  function countDown(): void {
    isTipWaiting = !isShown();
    if (isTipWaiting) return;
    afterTip(() => {
      tipShown.value = false;
      afterFade(() => (tip.value = ''), ACCOUNT_TIP_FADE_MS);
    }, TIP_MS);
  }

  async function flashTip(): Promise<void> {
    const { showBeansInfo, balanceUpdatedAt } = os.state.account;
    const time = Date.parse(balanceUpdatedAt);
    if (showBeansInfo) tip.value = t('accountBeansUpdatedOk');
    else if (Number.isNaN(time)) tip.value = t('accountBalanceUpdatedOk');
    else tip.value = t('accountBalanceUpdated', { time: formatMoment(new Date(time), '/') });
    afterFade(() => {}, 0);
    tipShown.value = false;
    await nextTick();
    tipShown.value = true;
    countDown();
  }

  async function refresh({ showDone = false, showTip = false } = {}): Promise<void> {
    // A running request serves whoever asks meanwhile.
    wishes = { showDone: wishes.showDone || showDone, showTip: wishes.showTip || showTip };
    if (refreshing.value || (done.value && !wishes.showDone && !wishes.showTip)) return;
    done.value = false;
    refreshing.value = true;
    const isRefreshed = await os.account.refresh().then(
      () => true,
      () => false,
    );
    const { showDone: mark, showTip: flash } = wishes;
    wishes = { showDone: false, showTip: false };
    refreshing.value = false;
    hydrated.value = true;
    if (!isRefreshed) return;
    if (flash) void flashTip();
    if (mark) {
      done.value = true;
      afterDone(() => (done.value = false), DONE_MS);
    }
  }

  return {
    refresh,
    refreshing,
    done,
    tip,
    tipShown,
    pending: computed(() => !hydrated.value),

    /** The account has come on show. */
    enter(): void {
      if (isTipWaiting) countDown();
      void refresh();
    },
    /** Opens the page for paying, and reads the balance when that is done. False without such a page. */
    topUp(): boolean {
      stopTopup?.();
      stopTopup = os.account.openTopup({ onDone: () => refresh({ showTip: true }) });
      return stopTopup !== null;
    },
  };
}
