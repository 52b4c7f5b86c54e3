import { shallowRef, watch } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';

export type Layout = ReturnType<typeof createLayout>;

/** What stands beside the document: the tree, and where the chat pane is. */
export function createLayout({ os, win }: Pick<Shell, 'os' | 'win'>) {
  const { storage, sidePane } = os;
  const chatPlace = shallowRef<'end' | 'mid'>('end');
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
