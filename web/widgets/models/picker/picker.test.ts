/*
 * Drives the picker's list and effort logic without a server or a mounted component. The fake
 * shell holds reactive state and collects one reply function per request, so each test decides
 * when and in which order answers arrive. State changes are made by hand, separately from the
 * replies, which lets a test look at the moment between an answer and the saved value.
 */
import { expect, test, vi } from 'vitest';
import { nextTick, reactive } from 'vue';
import type { EventFrame } from '../../../../src/common/protocol/frames.ts';
import { createRequest } from '../../../../src/common/protocol/request.ts';
import { useEffort } from './effort.ts';
import type { PickerShell } from './picker-shell.ts';
import { useModelList } from './use-model-list.ts';

function fakeShell() {
  const replies: ((frame: object) => void)[] = [];
  const modelReasoning = { m: { supportedEfforts: ['high', 'low', 'medium'], defaultEffort: 'low' } };
  const shell = {
    t: String,
    state: reactive({
      defaultModel: 'm',
      modelWindows: {},
      modelDetails: {},
      modelReasoning,
      thinkingEffort: { m: 'medium' },
    }),
    request: createRequest(
      () => new Promise<EventFrame>((resolve) => replies.push((frame) => resolve(frame as EventFrame))),
    ),
    notify: vi.fn(),
  } satisfies PickerShell;
  return { shell, replies };
}

test('a long provider starts collapsed, the current model is never folded away, and a search shows everything', () => {
  const numbered = (provider: string, length: number) => Array.from({ length }, (_, n) => `${provider}/m${n + 1}`);
  const options = [...numbered('big', 12), ...numbered('small', 5)];
  const list = useModelList(fakeShell().shell, { options, value: 'small/m1' });
  const shown = () => list.groupedModels.value.map(({ vendors }) => vendors.flatMap(({ rows }) => rows).length);

  // "big" reaches the threshold of 12 and starts closed. "small" shows its first three rows plus
  // m1, the current model, which sorts last.
  expect(shown()).toEqual([0, 4]);
  list.toggleSubProv('big');
  // Opening "big" puts three rows ahead, so the highlight moves from index 3 to 6 to stay on the
  // same model.
  expect([shown(), list.activeRow.value?.id]).toEqual([[3, 4], 'small/m1']);
  list.modelQuery.value = ' BIG ';
  // The query is trimmed and lower-cased, folding is off, and the highlight returns to the top,
  // where the highest number sorts first.
  expect([shown(), list.activeRow.value?.id]).toEqual([[12], 'big/m12']);
});

test('only the latest change of effort counts, and its failure goes back to the saved effort', async () => {
  const { shell, replies } = fakeShell();
  const { modelEffortValue, pickModelEffort } = useEffort(shell, 'm');
  await pickModelEffort('medium');
  // "medium" is already saved and nothing is pending, so no request goes out.
  expect(replies).toHaveLength(0);

  const [outdated, latest] = [pickModelEffort('low'), pickModelEffort('high')];
  replies[0]?.({ e: 'error', message: 'first' });
  await outdated;
  // The failure of the older request leaves the newer draft in place.
  expect(modelEffortValue.value).toBe('high');

  replies[1]?.({ e: 'error', message: 'second' });
  await latest;
  expect([modelEffortValue.value, shell.notify.mock.calls]).toEqual([
    'medium',
    [['error', 'second', { type: 'error' }]],
  ]);
});

test('a chosen effort shows until the saved one has caught up, and then follows that', async () => {
  const { shell, replies } = fakeShell();
  const { modelEffortValue, pickModelEffort } = useEffort(shell, 'm');
  const sent = pickModelEffort('high');
  replies[0]?.({ e: 'model_effort_set' });
  await sent;
  // The saved value is still "medium" here, so this reads the draft.
  expect(modelEffortValue.value).toBe('high');

  for (const saved of ['high', 'low']) {
    shell.state.thinkingEffort.m = saved;
    // The watcher runs in Vue's next flush; "high" clears the draft by matching it, and "low" then
    // shows directly.
    await nextTick();
    expect(modelEffortValue.value).toBe(saved);
  }
});
