// @vitest-environment happy-dom
import { createApp, h, nextTick, ref } from 'vue';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useLoaded } from './loaded.ts';
import { type Shell, SHELL } from './shell.ts';
import { appTexts } from './texts.ts';
import WindowDialog from './WindowDialog.vue';

test('texts follow the language at once, and a name without a value stays as it stands', () => {
  // Changed in place below, while `say` is made once, so the language must be read at every call
  // for the second expectation to hold.
  const os = { lang: 'en' } as Shell['os'];
  const say = appTexts({ greet: 'Hello {name}, see {event}' }, { greet: '{name}，你好，见 {event}' })({ os });
  expect(say('greet', { name: 'Ada' })).toBe('Hello Ada, see {event}');
  Object.assign(os, { lang: 'zh-CN' });
  expect(say('greet', { name: 'Ada' })).toBe('Ada，你好，见 {event}');
});

test('only the latest load counts, and a failure leaves what is there', async () => {
  const answers: PromiseWithResolvers<string>[] = [];
  // Creating the view already starts a load, so `answers[0]` belongs to that one and `answers[1]`
  // to the first `reload`.
  const view = useLoaded(() => {
    answers.push(Promise.withResolvers());
    return answers.at(-1)!.promise;
  });
  const second = view.reload();
  answers[1]?.resolve('new');
  await second;
  // The older load settles last; its value must not replace `new`.
  answers[0]?.resolve('old');
  await nextTick();
  expect([view.value.value, view.loading.value]).toEqual(['new', false]);

  const third = view.reload();
  answers[2]?.reject(new Error('gone'));
  // Does not throw although the load was rejected: the error ends up in `failure`, and the value
  // stays.
  await third;
  expect([view.value.value, view.failure.value]).toEqual(['new', 'gone']);
});

test('a dialog closes by a click that began beside it, and asks first when something was typed', async () => {
  const modalTarget = document.body.appendChild(document.createElement('div'));
  // The user declines, so a dialog with changes must stay open.
  const confirm = vi.fn(async () => false);
  const shell = { os: { modalTarget, confirm, icon: String }, t: String } as unknown as Shell;
  const dirty = ref(false);
  const onClose = vi.fn();
  const app = createApp(() => h(WindowDialog, { title: 'Task', dirty: dirty.value, onClose })).provide(SHELL, shell);
  app.mount(document.createElement('div'));
  onTestFinished(() => app.unmount());

  // Looked up in `modalTarget`, because the dialog appears there and not in the element that the
  // app is mounted on.
  const beside = modalTarget.querySelector('.dialog-scrim')!;
  const inside = modalTarget.querySelector('.dialog')!;
  async function press(from: Element, to = from): Promise<void> {
    from.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    to.dispatchEvent(new MouseEvent('click', { bubbles: true }));
    await nextTick();
  }

  // Like selecting text and letting go outside the dialog: the click lands beside it but the press
  // began inside.
  await press(inside, beside);
  expect(onClose).not.toHaveBeenCalled();
  await press(beside);
  expect(onClose).toHaveBeenCalledOnce();

  dirty.value = true;
  await nextTick();
  await press(beside);
  inside.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  await nextTick();
  // The click and Escape each asked once, and the one close is from before the change.
  expect([confirm.mock.calls.length, onClose.mock.calls.length]).toEqual([2, 1]);
});
