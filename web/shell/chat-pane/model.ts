// The model of the active tab, and how full its context is.

import { computed, ref, type Ref, shallowRef, watch, watchEffect } from 'vue';
import type { BreakdownEntry } from '../../../src/common/context-breakdown.ts';
import { takeContextFigures } from '../../chat/turn/items.ts';
import { t } from '../../core/i18n/translate.ts';
import type { WindowRecord } from '../../core/records/window.ts';
import { request } from '../../core/socket/client.ts';
import { store } from '../../core/store.ts';
import { notifyError } from '../../services/notices/notify-error.ts';
import { notify } from '../../services/notices/notify.ts';
import type { PaneTabs, Tab } from './tabs.ts';
import { asksItself } from './window-fields.ts';

const REFRESH_IDLE_MS = 60_000;

/** Gives the pane's current model. Where the app asks itself, the title bar's select shows and changes it. */
export function usePaneModel(win: WindowRecord, { active, ensurePickChat }: PaneTabs) {
  // The first non-empty value wins: a choice waiting for its session, then the session's own
  // model, then the default.
  const model = computed(() => active.value?.wantedModel || active.value?.session.state.model || store.defaultModel);

  watchEffect(() => {
    const tab = active.value;
    // Once the session reports the chosen model the wish is dropped. If it stayed, it would hide
    // any later change of the session's model.
    if (tab?.wantedModel && tab.wantedModel === tab.session.state.model) tab.wantedModel = undefined;
  });

  async function setPickModel(id: string): Promise<void> {
    const next = id.trim();
    if (!next || next === model.value) return;
    const tab = ensurePickChat();
    // Taken before the request, so the answer lands on the session that was asked even if another
    // tab becomes active meanwhile.
    const { sid, state } = tab.session;
    tab.wantedModel = sid ? undefined : next;
    if (!sid) return;
    // The model shown is the one the server confirms. When the request fails, state.model keeps
    // its old value and onChange reports the error.
    state.model = (await request('set_model', { sid, model: next })).model;
    notify(t('modelSwitched', { model: state.model }), '', { type: 'success' });
  }

  function syncModelSelect(): void {
    const { value } = model;
    // A current model that is not listed goes in front: p/unlisted with p/a and p/b gives three
    // options.
    const options = value && !store.models.includes(value) ? [value, ...store.models] : [...store.models];
    const onChange = (id: string) => setPickModel(id).catch(notifyError);
    const select = { options, value, usage: '', searchable: true, onChange, onRefresh: refreshPickModels };
    // In a narrow title bar the title needs the room while there is no chat to see.
    const isShown = options.length > 0 && (!win.narrow || win.pickChatOpen);
    win.subSelect = isShown ? select : null;
    if (!isShown) win.subSelectOpen = false;
  }

  // Runs again when the model, the list, the narrow flag or the pane's open state changes, and
  // rebuilds the select each time.
  watchEffect(() => asksItself(win) && syncModelSelect());
  return model;
}

async function refreshPickModels(): Promise<void> {
  const { errors, changed } = await request('models_refresh', {}, { timeoutMs: REFRESH_IDLE_MS });
  const failures = Object.entries(errors)
    .map(([provider, reason]) => `${provider}: ${reason}`)
    .join('\n');
  // Failures take precedence over the news of a changed list, and when there is neither, nothing
  // is said.
  if (failures) notify(t('modelsRefreshPartial'), failures, { type: 'warn' });
  else if (changed) notify(t('modelsRefreshed'), '', { type: 'success' });
}

/** The state of the usage pop-over, which fetches the breakdown whenever it opens. */
export function usePaneUsage(active: Readonly<Ref<Tab | undefined>>) {
  const open = ref(false);
  const breakdown = shallowRef<BreakdownEntry[] | null>(null);

  // The figures belong to one session and model, so a change of either closes the pop-over, and
  // reopening fetches them anew.
  watch([active, () => active.value?.session.sid, () => active.value?.session.state.model], () => (open.value = false));

  watch(open, async function refreshPickCtx(isOpen, _was, onCleanup) {
    const session = active.value?.session;
    // Cleared on opening as well as on closing, so old figures do not show while new ones load.
    breakdown.value = null;
    if (!isOpen || !session?.sid) return;
    let stale = false;
    // Runs when open changes again or the watcher stops. A late answer or error is then ignored.
    onCleanup(() => (stale = true));
    try {
      const info = await request('session_info', { sid: session.sid });
      if (stale) return;
      takeContextFigures(session.state, info);
      breakdown.value = info.breakdown;
    } catch (error) {
      if (!stale) notifyError(error);
    }
  });

  return { open, breakdown };
}
