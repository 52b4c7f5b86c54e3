/*
 * Connects the hooks window to the `hooks` tool on the server. `useRecords` holds the list and the
 * one open form; this code adds the calls that fill the list, store the form and act on stored
 * hooks. A form is opened blank, from a record or from an example, is checked in `save`, and is
 * then turned into arguments by `saveArguments`. After a change the list is read again rather than
 * patched here.
 */
import type { HookEventName, HookRecord } from '../../../src/common/hook.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { useRecords } from '../records.ts';
import { instructionOf } from '../tasks/tasks.ts';
import { hasText, type Text } from '../texts/texts.ts';
import { blankDraft, draftOf, type HookDraft, isComplete, saveArguments, typeAllowed } from './hook-draft.ts';

export type Hooks = ReturnType<typeof createHooks>;

/** "turn.end" as texts are named after it. */
export const evKey = (event: string): string => event.replaceAll('.', '_');

/**
 * The one text that matters for the action's type; what is neither exec nor prompt is a
 * notification with a body.
 */
export const actionText = ({ action }: HookRecord): string =>
  action.type === 'exec' ? action.command : action.type === 'prompt' ? action.prompt : action.body;

/** The server's event hooks, and the form that changes them. */
export function createHooks({ os, t: shellText, attempt, notifyFailure }: Shell, t: Text) {
  /** Refused or failed, a call is no fault of the window. */
  const call = <Data>(args: Record<string, unknown>) => os.invoke<Data>('hooks', args, { reportError: false });

  // An empty `runningId` becomes null too, because `useRecords` tests it with `??`, which an empty
  // string would pass.
  const { members, openForm, save } = useRecords<HookRecord, HookDraft>(os, 'ev:hooks', async () => {
    const { data } = await call<{ hooks?: HookRecord[]; runningId?: string }>({ action: 'list' });
    return { items: data?.hooks ?? [], runningId: data?.runningId || null };
  });
  const { list, draft: edited, textMissed } = members;

  /** What the user does to a stored hook. The list is read again also after a failure. */
  async function change(args: Record<string, unknown>): Promise<void> {
    await attempt(() => call(args));
    await list.reload();
  }

  return {
    ...members,

    startNew(): void {
      // A form that is already open keeps its input.
      if (!edited.value) openForm(blankDraft());
    },
    startEdit: (hook: HookRecord) => openForm(draftOf(hook)),
    applyExample(example: 1 | 2): void {
      const isChinese = os.lang === 'zh-CN';
      const notes = {
        name: isChinese ? '对话要点归档' : 'Archive conversation notes',
        cooldown: 300,
        prompt: instructionOf(t('hkEx1')),
      };
      // The braces are stored as they stand, since this text doesn't go through `t`. Fields not
      // named here come from `blankDraft`, so the cooldown is 0, while the first example has 300
      // and keeps the event "turn.end".
      const alert = {
        name: isChinese ? '任务失败提醒' : 'Task failure alert',
        event: 'task.end',
        type: 'notify',
        result: 'error',
        body: isChinese ? '任务「{taskName}」失败：{summary}' : 'Task "{taskName}" failed: {summary}',
      } as const;
      openForm({ ...blankDraft(), ...(example === 1 ? notes : alert) });
    },

    async save(): Promise<void> {
      const draft = edited.value;
      if (!draft) return;
      // The type is checked first, so a draft with both problems reports only that one. Only
      // missing text raises `textMissed`, whose change `focusWhenMissed` answers by moving the
      // user to the field.
      const problem = !typeAllowed(draft, draft.type) ? 'hkStopOnlyExec' : !isComplete(draft) ? 'hkInvalid' : null;
      if (problem) {
        os.notify(t(problem), '', { type: 'error' });
        if (problem === 'hkInvalid') textMissed.value++;
        return;
      }
      // A failed call leaves the form open with its input and skips the reload. As the second
      // argument of `then`, `notifyFailure` hears of a failed save but not of a failed reload.
      await save((current) => call(saveArguments(current))).then(list.reload, notifyFailure);
    },

    // The direction follows the record as the list shows it: an enabled hook is sent "disable".
    toggle: ({ id, enabled }: HookRecord) => change({ action: enabled ? 'disable' : 'enable', id }),
    runNow: ({ id }: HookRecord) => change({ action: 'run', id }),
    async remove({ id, name }: HookRecord): Promise<void> {
      if (await os.confirm(t('hkRemoveConfirm', { name }))) await change({ action: 'remove', id });
    },
    openSession: (sid: string) => os.open('chat', { sid, title: shellText('chat'), readonly: true }),

    evLabel(event: HookEventName): string {
      const key = `ev_${evKey(event)}`;
      // "turn.end" looks for the text "ev_turn_end"; an event without one shows its own name.
      return hasText(key) ? t(key) : event;
    },
    scopeText({ filter: { sessions = [] } }: HookRecord): string {
      // No sessions in the filter means no restriction, so an empty list reads as all and not as
      // none.
      return sessions.length > 0 ? t('hkScopeN', { n: sessions.length }) : t('hkScopeAll');
    },
  };
}
