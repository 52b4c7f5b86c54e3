import type { InjectionKey } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';

export type Status = ReturnType<typeof createStatus>;
export const STATUS: InjectionKey<Status> = Symbol('status in the title bar');

/** What the title bar says that the window is working on. Several things may be going on, of which the latest shows. */
export function createStatus(os: Pick<Shell['os'], 'setStatus'>) {
  const titles = new Map<string, string>();

  function publish(): void {
    const title = [...titles.values()].at(-1);
    os.setStatus(title === undefined ? null : { state: 'thinking', title });
  }

  return {
    /** An empty title ends it. */
    set(work: string, title: string): void {
      if (title) titles.set(work, title);
      else titles.delete(work);
      publish();
    },
  };
}
