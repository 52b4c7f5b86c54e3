import {
  HOOK_EVENT_NAMES,
  HOOK_EVENTS,
  type HookAction,
  type HookFilter,
  type HookRecord,
  type HookRun,
} from '../../../common/hook.ts';
import { asRecord, asText } from '../../../common/json.ts';
import type { Translate } from '../../../platform/foundation/i18n/i18n.ts';
import { lastRunText, localTime, runStateOf } from './management.ts';

const RUNS_SHOWN = 5;
const RUN_SUMMARY_CHARS = 80;

export const EVENT_CATALOGUE = HOOK_EVENT_NAMES.map((event) => {
  const { payload, actions, filters, inSession } = HOOK_EVENTS[event];
  return { event, payload, actions, filters, inSession };
});

export function eventList(t: Translate): string {
  const rows = EVENT_CATALOGUE.map(({ event, actions, payload }) =>
    t('hooks.eventRow', { event, actions: actions.join('/'), payload: payload.join(', ') }),
  );
  return [t('hooks.eventsHeader'), ...rows].join('\n');
}

/** The record as callers get it: the known fields only, in a fixed order. */
export function hookView(hook: HookRecord): HookRecord {
  const { id, name, event, enabled, repeat, action, filter, cooldown, fired, consumed, history } = hook;
  return { id, name, event, enabled, repeat, action, filter, cooldown, ...runStateOf(hook), fired, consumed, history };
}

export function hookList(hooks: readonly HookRecord[], t: Translate): string {
  if (hooks.length === 0) return t('hooks.listEmpty');
  const rows = hooks.map((hook) => {
    const { id, event, name, enabled, consumed } = hook;
    const state = enabled ? t('hooks.stateOn') : t(consumed ? 'hooks.stateConsumed' : 'hooks.stateOff');
    return t('hooks.row', { id, state, event, repeat: repeatText(hook, t), name, last: lastRunText('hooks', hook, t) });
  });
  return [t('hooks.listHeader', { count: hooks.length }), ...rows].join('\n');
}

export function hookDetail(hook: HookRecord, t: Translate): string {
  const { id, name, event, enabled, cooldown, lastSummary, history } = hook;
  const lines = [
    t('hooks.detailId', { id }),
    t('hooks.detailName', { name }),
    t('hooks.detailEvent', { event }),
    t('hooks.detailEnabled', { enabled: t(enabled ? 'hooks.yes' : 'hooks.no') }),
    t('hooks.detailRepeat', { repeat: repeatText(hook, t) }),
    t('hooks.detailScope', { scope: scopeText(hook.filter, t) }),
    t('hooks.detailAction', { action: actionText(hook.action) }),
    cooldown > 0 && t('hooks.detailCooldown', { seconds: cooldown }),
    t('hooks.detailLast', { last: lastRunText('hooks', hook, t) }),
    lastSummary && t('hooks.detailSummary', { summary: lastSummary }),
    history.length > 0 && t('hooks.detailHistory'),
    ...history.slice(0, RUNS_SHOWN).map(runLine),
  ];
  return lines.filter(Boolean).join('\n');
}

function repeatText({ repeat }: HookRecord, t: Translate): string {
  return t(repeat === 'once' ? 'hooks.repeatOnce' : 'hooks.repeatAlways');
}

function scopeText({ sessions = [], channel, ok, taskId }: HookFilter, t: Translate): string {
  const parts = [
    sessions.length > 0 && t('hooks.scopeSessions', { n: sessions.length }),
    channel && `channel=${channel}`,
    ok !== undefined && `ok=${ok}`,
    taskId && `task=${taskId}`,
  ];
  return parts.filter(Boolean).join(', ') || t('hooks.scopeAll');
}

function actionText(action: HookAction): string {
  if (action.type === 'exec') return `exec: ${action.command}`;
  if (action.type === 'prompt') return `prompt${action.inSession ? ' (in-session)' : ''}: ${action.prompt}`;
  if (action.type === 'notify') return `notify: ${action.body}`;
  // A hook written by hand may name any type, or none.
  return asText(asRecord(action).type) || '-';
}

function runLine({ at, ok, ms, trigger, sid, summary }: HookRun): string {
  const run = `  ${localTime(at)} ${ok ? 'ok' : 'error'} ${ms}ms ${trigger}`;
  return `${run}${sid ? ` sid=${sid}` : ''}${summary ? ` — ${summary.slice(0, RUN_SUMMARY_CHARS)}` : ''}`;
}
