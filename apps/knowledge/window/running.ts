import type { InjectionKey, ShallowRef } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';

export type Running = ReturnType<typeof createRunning>;
export const RUNNING: InjectionKey<Running> = Symbol('running work');

/** How everything that the user starts is run: the window is busy meanwhile, and a failure becomes a notice. */
export function createRunning({ notifyFailure: fail }: Pick<Shell, 'notifyFailure'>, busy: ShallowRef<boolean>) {
  let running = 0;

  async function run<Value>(work: () => Promise<Value>): Promise<Value | undefined> {
    running++;
    busy.value = true;
    try {
      return await work();
    } catch (error) {
      fail(error);
      return undefined;
    } finally {
      running--;
      busy.value = running > 0;
    }
  }
  return { run, fail, busy: busy as Readonly<ShallowRef<boolean>> };
}
