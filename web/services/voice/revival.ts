const REVIVAL_DELAY_MS = 300;
const STABLE_MS = 800;

/** On "restart" a caller puts its transcript aside, since the segments of the next channel begin afresh. */
export type AsrNotice = 'restart' | 'up' | 'down';

/** Keeps recognition going through a recording. A drop right after a revival ends that for good; the recording goes on. */
export function createRevival(restart: () => Promise<boolean>, notify: (notice: AsrNotice) => void) {
  let state: 'stable' | 'waiting' | 'proving' | 'over' = 'stable';
  let timer: ReturnType<typeof setTimeout> | undefined;

  function end(): void {
    clearTimeout(timer);
    state = 'over';
  }

  function giveUp(): void {
    if (state === 'over') return;
    end();
    notify('down');
  }

  async function revive(): Promise<void> {
    state = 'proving';
    if (!(await restart().catch(() => false))) return giveUp();
    if (state !== 'proving') return;
    timer = setTimeout(() => {
      state = 'stable';
      notify('up');
    }, STABLE_MS);
  }

  function onRecognizerDropped(): void {
    if (state === 'proving') giveUp();
    if (state !== 'stable') return;
    state = 'waiting';
    timer = setTimeout(() => void revive(), REVIVAL_DELAY_MS);
    notify('restart');
  }

  return { onRecognizerDropped, giveUp, end };
}
