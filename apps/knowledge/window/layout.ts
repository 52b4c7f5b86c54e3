import { computed, type InjectionKey, shallowRef, watch, watchEffect } from 'vue';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { keepPreference, readPreference } from '../data/preferences.ts';
import { isListTab } from '../browsing/rules/tabs.ts';
import type { Tabs } from '../browsing/stores/tabs.ts';
import type { Dispose } from './dispose.ts';
import type { WindowState } from './state.ts';

export type Layout = ReturnType<typeof createLayout>;
export const LAYOUT: InjectionKey<Layout> = Symbol('window layout');

interface Context {
  shell: Pick<Shell, 'os' | 'win'>;
  state: WindowState;
  tabs: Pick<Tabs, 'active'>;
  dispose: Dispose;
}

/** What stands beside the document: the tree, and the chat pane, which the shell draws by the window's record. */
export function createLayout({ shell: { os, win }, state, tabs, dispose }: Context) {
  const { storage, sidePane } = os;
  const { kbs, view, sel, tree, layoutHold, booting, rootListed } = state;
  const chatPlace = shallowRef<'end' | 'mid'>('end');
  /** Only the document shows. */
  const focusOn = shallowRef(false);
  watch(focusOn, (on) => sidePane.hide('focus', on), { flush: 'sync' });
  watch(
    () => win.pickChatSide,
    (side) => (chatPlace.value = side === 'mid' ? 'mid' : 'end'),
    { immediate: true },
  );

  const isAtRoot = () => view.value === 'browse' && !sel.value && !isListTab(tabs.active.value);
  const isEmpty = () => tree.value?.children.length === 0;
  // The list of an empty base offers to fill it, and what comes then is to be seen there. A list that showed because the
  // chat was closed stays, too.
  watchEffect(() => {
    if (!booting.value && isAtRoot() && (isEmpty() || !win.pickChatOpen)) rootListed.value = true;
  });
  // With neither a document nor a list on show, the chat has all the room.
  watchEffect(() => {
    win.pickChatWide = !layoutHold.value && kbs.value.length > 0 && isAtRoot() && !rootListed.value;
  });
  /** The document has the room of the chat pane for a while. */
  const docCover = computed(() => win.docCover === true);
  watch([() => win.pickChatOpen, () => win.pickChatWide], () => (win.docCover = false));
  dispose.add(() => Object.assign(win, { pickChatWide: false, docCover: false }));

  // In a narrow window the tree and the chat lie over the document, and so one of them at a time.
  watch(
    () => sidePane.state.overlayOpen,
    (open) => open && (win.pickChatOpen = false),
  );
  watch(
    () => win.pickChatOpen,
    (open) => open && sidePane.state.narrow && sidePane.toggle(false),
  );

  let isRestored = false;
  watch(
    () => win.pickChatOpen,
    (open) => isRestored && !sidePane.state.narrow && keepPreference(storage, 'pickChatOpen', open),
    { flush: 'sync' },
  );

  return {
    /** What `toggleFocus` does now, and whether it is on. */
    focusSwitch: computed(() => {
      const { narrow, overlayOpen } = sidePane.state;
      if (narrow) return { label: 'treeLabel', icon: 'panelLeft', on: overlayOpen } as const;
      return { label: 'focusMode', icon: focusOn.value ? 'panelLeft' : 'panelLeftClose', on: focusOn.value } as const;
    }),
    chatPlace,
    /** The chat pane stands beside the document. In a narrow window it lies over it. */
    canCover: computed(() => win.pickChatOpen && !sidePane.state.narrow),
    docCover,

    async restore(): Promise<void> {
      focusOn.value = (await readPreference(storage, 'pref.focus')) === true;
    },

    /** In a narrow window the pane would lie over the document. */
    async restoreChat(): Promise<void> {
      const isOpen = (await readPreference(storage, 'pickChatOpen', true)) !== false;
      if (isOpen && !sidePane.state.narrow) win.pickChatOpen = true;
      isRestored = true;
    },

    /** In a narrow window the tree lies over the document, and comes and goes by itself. */
    toggleFocus(): void {
      if (sidePane.state.narrow) {
        sidePane.toggle();
        return;
      }
      focusOn.value = !focusOn.value;
      keepPreference(storage, 'pref.focus', focusOn.value);
    },

    toggleDocCover(): void {
      if (win.pickChatOpen) win.docCover = !win.docCover;
    },

    setChatPlace(place: string): void {
      win.pickChatSide = place === 'mid' ? 'mid' : 'end';
      keepPreference(storage, 'pickChatSide', win.pickChatSide);
    },
  };
}
