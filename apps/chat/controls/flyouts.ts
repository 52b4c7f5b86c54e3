import { computed, shallowRef } from 'vue';
import { asRecord, isOneOf } from '../../../src/common/json.ts';
import { FLYOUT_EVENT } from '../../../web/widgets/flyout.ts';
import { useListener } from '../../../web/widgets/use-listener.ts';
import type { ComposerFields } from '../composer/fields.ts';

const SOURCES = ['model', 'ws', 'perm', 'ctx'] as const;

type FlyoutSource = (typeof SOURCES)[number];

/** The pickers around the composer, of which one at most is open. */
export function createFlyouts({ composerEl }: Pick<ComposerFields, 'composerEl'>) {
  const current = shallowRef<FlyoutSource | null>(null);
  const closeAll = () => void (current.value = null);

  function announceFlyout(source: FlyoutSource): void {
    current.value = source;
    window.dispatchEvent(new CustomEvent(FLYOUT_EVENT, { detail: { source } }));
    // The composer listens on the document, where this announcement does not come by.
    composerEl.value?.closeMenu();
  }

  /** A picker of another chat window is no reason to close one here. */
  function onOstrelFlyout({ detail }: CustomEvent<unknown>): void {
    if (!isOneOf(SOURCES, asRecord(detail).source)) closeAll();
  }
  useListener(window, FLYOUT_EVENT, onOstrelFlyout);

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
