// Where the user is in the tour, and the ways out of it. Every one of them asks the shell to open something.

import { computed, inject, type InjectionKey, onScopeDispose, reactive, ref, watchEffect } from 'vue';
import type { Shell } from '../../web/app-kit/shell.ts';
import { KNOWLEDGE_DEMO } from './texts/knowledge-demo.ts';
import { L, type Panel } from './texts/panel-texts.ts';
import { type SceneKind, TOUR_L } from './texts/tour-texts.ts';

const LAST_STEP = 3;

type View = { name: 'tour' } | { name: 'lab' } | { name: 'ability'; panel: Panel; back: 'tour' | 'lab' };

export type Tour = ReturnType<typeof createTour>;

export const TOUR: InjectionKey<Tour> = Symbol('tour');

/** The tour of the window that the calling component is in. */
export function useTour(): Tour {
  const tour = inject(TOUR);
  if (!tour) throw new Error('The component is outside the tour');
  return tour;
}

export function createTour({ os }: Pick<Shell, 'os'>) {
  const view = ref<View>({ name: 'tour' });
  const step = ref(0);
  const texts = computed(() => TOUR_L[os.lang]);

  function goStep(wanted: number): void {
    if (view.value.name === 'tour' && wanted >= 0 && wanted <= LAST_STEP) step.value = wanted;
  }

  function openLab(): void {
    view.value = { name: 'lab' };
  }

  function goBack(): void {
    if (view.value.name !== 'tour') view.value = { name: view.value.name === 'ability' ? view.value.back : 'tour' };
  }

  function openChat(draft = ''): void {
    os.open('chat', { draft });
  }

  function skipTour(): void {
    openChat();
    void os.close();
  }

  watchEffect(() => {
    os.setTitleActions([
      { icon: 'flask', title: texts.value.titleLab, onClick: openLab },
      { icon: 'skipForward', title: texts.value.titleSkip, onClick: skipTour },
    ]);
  });
  const keys = [
    os.shortcuts.add('arrowleft', () => goStep(step.value - 1)),
    os.shortcuts.add('arrowright', () => goStep(step.value + 1)),
    os.shortcuts.add('escape', goBack),
  ];
  onScopeDispose(() => {
    for (const release of keys) release();
    os.setTitleActions(null);
  });

  return {
    view,
    step,
    /** What the recording has come to: the stage that is current, and whether it could not be played. */
    film: reactive({ stage: 0, failed: false }),
    /** How often the user has asked for another request of a kind. */
    swaps: reactive<Record<SceneKind, number>>({ life: 0, work: 0, create: 0 }),
    texts,
    panelTexts: computed(() => L[os.lang]),
    demo: computed(() => KNOWLEDGE_DEMO[os.lang]),
    goStep,
    openLab,
    goBack,
    openChat,

    openAbility(panel: Panel, back: 'tour' | 'lab' = 'lab'): void {
      view.value = { name: 'ability', panel, back };
    },
    openSettings(section: string): void {
      os.open('settings', { section });
    },
    tryKnowledgeDemo(): void {
      os.open('knowledge', { draft: KNOWLEDGE_DEMO[os.lang].prompt });
    },
  };
}
