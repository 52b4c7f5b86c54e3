import { shallowRef, watch } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { WindowState } from './state.ts';

export type Layout = ReturnType<typeof createLayout>;

interface Context {
  shell: Pick<Shell, 'os' | 'win'>;
  state: Pick<WindowState, 'chatPlace'>;
}

/** What stands beside the document: the tree, and where the chat pane is. */
export function createLayout({ shell, state: { chatPlace } }: Context) {
  const { os, win } = shell;
  const { storage, sidePane } = os;
  /** Only the document shows. */
  const focusOn = shallowRef(false);
  watch(focusOn, (on) => sidePane.hide('focus', on), { flush: 'sync' });
  watch(
    () => win.pickChatSide,
    (side) => (chatPlace.value = side === 'mid' ? 'mid' : 'end'),
    { immediate: true },
  );

  return {
    focusOn,
    chatPlace,

    restore: async (): Promise<void> => {
      focusOn.value = (await storage.get('pref.focus', false)) === true;
    },

    /** In a narrow window the tree lies over the document, and comes and goes by itself. */
    toggleFocus(): void {
      if (sidePane.state.narrow) {
        sidePane.toggle();
        return;
      }
      focusOn.value = !focusOn.value;
      // The choice holds for this window all the same.
      storage.set('pref.focus', focusOn.value).catch(() => {});
    },

    setChatPlace(place: string): void {
      win.pickChatSide = place === 'mid' ? 'mid' : 'end';
      storage.set('pickChatSide', win.pickChatSide).catch(() => {});
    },
  };
}
