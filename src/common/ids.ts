import { twoDigits } from './time.ts';

/** A short id that shows when it was made, such as `task_261221183012_k3x9qa`. Not a secret: it can be guessed. */
export function genId(prefix = 'id'): string {
  const now = new Date();
  const date = [now.getFullYear() % 100, now.getMonth() + 1, now.getDate()];
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()];
  const stamp = [...date, ...time].map(twoDigits).join('');
  return `${prefix}_${stamp}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
}
