import { type Ref, watch } from 'vue';
import { asRecord } from '../../../src/common/json.ts';
import { FLYOUT_EVENT } from '../../widgets/flyout.ts';

/**
 * While `open`, a press outside `area`, the page's losing the focus or another popup's opening closes the drop-down.
 * `area` holds both the drop-down and its button.
 */
export function useDropdown(source: string, area: Readonly<Ref<HTMLElement | null>>, open: Ref<boolean>): void {
  const close = () => (open.value = false);
  watch(open, (isOpen, _was, onCleanup) => {
    if (!isOpen) return;
    document.dispatchEvent(new CustomEvent(FLYOUT_EVENT, { detail: { source } }));
    const shown = new AbortController();
    const { signal } = shown;
    const onPress = (event: Event) => event.composedPath().some((node) => node === area.value) || close();
    const onFlyout = (event: Event) => asRecord(asRecord(event).detail).source === source || close();
    addEventListener('pointerdown', onPress, { signal, capture: true });
    addEventListener('blur', close, { signal });
    document.addEventListener(FLYOUT_EVENT, onFlyout, { signal });
    onCleanup(() => shown.abort());
  });
}

/** The keys of a menu and its button: the arrows walk its rows, and Escape closes it. */
export function onMenuKey(event: KeyboardEvent, open: Ref<boolean>): void {
  if (!open.value || !(event.currentTarget instanceof HTMLElement)) return;
  const [button, ...rows] = event.currentTarget.querySelectorAll<HTMLElement>('button:enabled');
  const at = rows.findIndex((row) => row === event.target);
  const targets: Record<string, HTMLElement | undefined> = {
    ArrowDown: rows[at + 1] ?? rows[0],
    ArrowUp: rows[at - 1] ?? rows.at(-1),
    Home: rows[0],
    End: rows.at(-1),
    Escape: button,
  };
  const target = targets[event.key];
  if (!target) return;
  event.preventDefault();
  target.focus();
  if (event.key === 'Escape') open.value = false;
}
