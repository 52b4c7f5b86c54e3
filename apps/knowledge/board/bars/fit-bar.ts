import { nextTick, onScopeDispose, type Ref, shallowRef, watch } from 'vue';

/**
 * Hides the buttons of a bar that have no room, from its end. Gives their ids, the last one first. Those are the
 * elements with a `data-bar`; what else is in the bar always stays.
 */
export function useFittingBar(bar: Readonly<Ref<HTMLElement | null>>): Readonly<Ref<readonly string[]>> {
  const hidden = shallowRef<readonly string[]>([]);

  function layOut(): void {
    const { value: element } = bar;
    if (!element?.clientWidth) return;
    const buttons = [...element.querySelectorAll<HTMLElement>('[data-bar]')];
    for (const button of buttons) button.hidden = false;
    const overflows = () => {
      const last = element.lastElementChild?.getBoundingClientRect();
      return last !== undefined && last.right > element.getBoundingClientRect().right + 1;
    };
    const ids: string[] = [];
    for (let button = buttons.pop(); button && overflows(); button = buttons.pop()) {
      button.hidden = true;
      ids.push(button.dataset.bar ?? '');
    }
    if (ids.join() !== hidden.value.join()) hidden.value = ids;
  }

  const observer = new ResizeObserver(layOut);
  watch(
    bar,
    (element) => {
      observer.disconnect();
      // The bar is as wide as its buttons, so it is the room around it that tells.
      if (element?.parentElement) observer.observe(element.parentElement);
      void nextTick(layOut);
    },
    { flush: 'post' },
  );
  onScopeDispose(() => observer.disconnect());
  return hidden;
}
