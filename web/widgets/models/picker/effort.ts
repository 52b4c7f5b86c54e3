/*
 * Decides which reasoning effort the picker shows for a model and sends a new choice to the
 * server. A choice goes into a local draft at once, and the draft outranks the saved value while
 * it is set. The draft is dropped when the saved state catches up, when the latest request fails,
 * or when the saved value changes with no request under way. A sequence number tells the latest
 * choice from older ones, and a pending count tells whether any answer is still due.
 */
import { computed, ref, watch } from 'vue';
import { errorMessage } from '../../../../src/common/errors.ts';
import {
  displayedEffort,
  effortCaption,
  effortLabel,
  effortOptions,
  effortZhKey,
  hasEffortOptions,
} from '../efforts.ts';
import type { PickerShell } from './picker-shell.ts';

export function hasModelEffortControl({ state }: PickerShell, model: string): boolean {
  const reasoning = state.modelReasoning[model];
  // A single supported effort leaves nothing to choose, so it gets no control unless the model is
  // a plain on/off toggle.
  return reasoning?.toggleOnly === true || hasEffortOptions(reasoning);
}

/** The word beside a model's name; empty when the model does not think, or nothing says that it does. */
export function pickEffortLabel({ t, state }: PickerShell, model: string): string {
  const reasoning = state.modelReasoning[model];
  const effort = displayedEffort(reasoning, state.thinkingEffort[model]);
  if (!effort || effort === 'none') return '';
  return reasoning?.toggleOnly ? t('thinkingOn') : effortLabel(effort);
}

/** One model's reasoning effort, which the server keeps. `effortDraft` shows a choice until the server has it too. */
export function useEffort({ t, state, request, notify }: PickerShell, model: string) {
  const reasoning = computed(() => state.modelReasoning[model]);
  const modelEffortToggle = computed(() => reasoning.value?.toggleOnly === true);
  const modelEffortOpts = computed(() => effortOptions(reasoning.value));
  const effortDraft = ref('');
  let effortPickSeq = 0;
  let effortPending = 0;

  // The server's broadcast may come after its answer, or bring another client's choice.
  watch(
    () => state.thinkingEffort[model],
    (saved) => {
      // While a request is pending, a different saved value may stem from an earlier choice, so
      // the draft stays.
      if (saved === effortDraft.value || effortPending === 0) effortDraft.value = '';
    },
  );

  const modelEffortValue = computed(() => {
    // A draft that the model does not list is ignored; an empty draft never matches, since empty
    // efforts are filtered out.
    if (modelEffortOpts.value.includes(effortDraft.value)) return effortDraft.value;
    const saved = displayedEffort(reasoning.value, state.thinkingEffort[model]);
    return saved || (modelEffortToggle.value ? 'auto' : (modelEffortOpts.value[0] ?? ''));
  });

  const modelEffortLabel = computed(() => {
    if (modelEffortToggle.value) return t(modelEffortValue.value === 'none' ? 'thinkingOff' : 'thinkingOn');
    const key = effortZhKey(modelEffortValue.value);
    // `t` giving the key back is taken to mean that no caption exists, and the plain label is
    // used.
    return effortCaption(modelEffortValue.value, t(key) === key ? '' : t(key));
  });

  async function pickModelEffort(chosen: string): Promise<void> {
    const number = ++effortPickSeq;
    const isSaved = () => state.thinkingEffort[model] === chosen;
    // Choosing the saved effort needs no request, except while another is pending, which could
    // still change what is saved.
    effortDraft.value = isSaved() && effortPending === 0 ? '' : chosen;
    if (!effortDraft.value) return;

    effortPending++;
    try {
      await request('set_model_effort', { model, effort: chosen });
      // If the new state has not arrived yet, the draft stays and the watcher clears it later.
      if (number === effortPickSeq && isSaved()) effortDraft.value = '';
    } catch (error) {
      // A newer choice owns the draft now, so this failure neither clears it nor notifies;
      // `finally` still lowers the count.
      if (number !== effortPickSeq) return;
      effortDraft.value = '';
      notify(t('error'), errorMessage(error), { type: 'error' });
    } finally {
      effortPending--;
    }
  }

  return { modelEffortToggle, modelEffortOpts, effortDraft, modelEffortValue, modelEffortLabel, pickModelEffort };
}
