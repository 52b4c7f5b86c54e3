import { onScopeDispose, ref } from 'vue';
import { CLOCK_FORMATS, type ClockFormat } from '../../core/clock-formats.ts';
import { formatTime } from '../formats.ts';

/** The time of the last tick, from which everything that counts seconds is derived. */
export const nowTick = ref(Date.now());

export function useClockTick(): void {
  nowTick.value = Date.now();
  const timer = setInterval(() => (nowTick.value = Date.now()), 1000);
  onScopeDispose(() => clearInterval(timer));
}

export function clockText(format: ClockFormat, time = nowTick.value): string {
  // In Chinese, the time follows the weekday without a space.
  return formatTime(time, CLOCK_FORMATS[format]).replace(/(?<=\p{Script=Han})(?=\d)/u, ' ');
}
