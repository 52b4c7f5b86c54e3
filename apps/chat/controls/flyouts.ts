import { computed, shallowRef } from 'vue';
import { asRecord, isOneOf } from '../../../src/common/json.ts';
import type { ComposerFields } from '../composer/fields.ts';
import { listenOnPage } from '../window/lifetime.ts';

const SOURCES = ['model', 'ws', 'perm', 'ctx'] as const;

type FlyoutSource = (typeof SOURCES)[number];

declare global {
  interface WindowEventMap {
    'ostrel-flyout': CustomEvent<unknown>;
  }
}

/** The pickers around the composer, of which one at most is open. */
export function createFlyouts({ editor }: Pick<ComposerFields, 'editor'>) {
  const current = shallowRef<FlyoutSource | null>(null);
  const closeAll = () => void (current.value = null);

  function announceFlyout(source: FlyoutSource): void {
    current.value = source;
    window.dispatchEvent(new CustomEvent('ostrel-flyout', { detail: { source } }));
    // The composer listens on the document, where this announcement does not come by.
    editor.value?.closeMenu();
  }

  // A picker of another chat window is no reason to close one here.
  listenOnPage('ostrel-flyout', ({ detail }) => isOneOf(SOURCES, asRecord(detail).source) || closeAll());

  const openness = (source: FlyoutSource) =>
    computed({
      get: () => current.value === source,
      set(open) {
        if (open) announceFlyout(source);
        else if (current.value === source) closeAll();
      },
    });

  return {
    modelOpen: openness('model'),
    wsOpen: openness('ws'),
    permOpen: openness('perm'),
    ctxOpen: openness('ctx'),
    closeAll,
  };
}
