import { computed, ref, watch } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';
import { TURN_EVENTS, WS_OPS } from '../../../../src/common/protocol/names.ts';
import {
  displayedEffort,
  effortCaption,
  effortLabel,
  effortOptions,
  effortZhKey,
  hasEffortOptions,
} from '../efforts.ts';
import type { PickerShell } from './picker-shell.ts';

export function hasEffortControl({ state }: PickerShell, model: string): boolean {
  const reasoning = state.modelReasoning[model];
  return reasoning?.toggleOnly === true || hasEffortOptions(reasoning);
}

/** The word beside a model's name; empty when the model does not think, or nothing says that it does. */
export function pickEffortLabel({ t, state }: PickerShell, model: string): string {
  const reasoning = state.modelReasoning[model];
  const effort = displayedEffort(reasoning, state.thinkingEffort[model]);
  if (!effort || effort === 'none') return '';
  return reasoning?.toggleOnly ? t('thinkingOn') : effortLabel(effort);
}

/** One model's reasoning effort, which the server keeps. `draft` shows a choice until the server has it too. */
export function useEffort({ t, state, request, notify }: PickerShell, model: string) {
  const reasoning = computed(() => state.modelReasoning[model]);
  const toggleOnly = computed(() => reasoning.value?.toggleOnly === true);
  const options = computed(() => effortOptions(reasoning.value));
  const draft = ref('');
  let latest = 0;
  let pending = 0;

  // The server's broadcast may come after its answer, or bring another client's choice.
  watch(
    () => state.thinkingEffort[model],
    (saved) => {
      if (saved === draft.value || pending === 0) draft.value = '';
    },
  );

  const effort = computed(() => {
    if (options.value.includes(draft.value)) return draft.value;
    const saved = displayedEffort(reasoning.value, state.thinkingEffort[model]);
    return saved || (toggleOnly.value ? 'auto' : (options.value[0] ?? ''));
  });

  const caption = computed(() => {
    if (toggleOnly.value) return t(effort.value === 'none' ? 'thinkingOff' : 'thinkingOn');
    const key = effortZhKey(effort.value);
    return effortCaption(effort.value, t(key) === key ? '' : t(key));
  });

  async function send(chosen: string): Promise<void> {
    const number = ++latest;
    const isSaved = () => state.thinkingEffort[model] === chosen;
    draft.value = isSaved() && pending === 0 ? '' : chosen;
    if (!draft.value) return;

    pending++;
    try {
      const reply = await request({ op: WS_OPS.setModelEffort, model, effort: chosen });
      if (reply.e === TURN_EVENTS.error) throw new Error(reply.message);
      if (number === latest && isSaved()) draft.value = '';
    } catch (error) {
      if (number !== latest) return;
      draft.value = '';
      notify(t('error'), errorMessage(error), { type: 'error' });
    } finally {
      pending--;
    }
  }

  return { toggleOnly, options, draft, effort, caption, send };
}
