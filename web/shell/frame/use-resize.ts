import { type Ref, watch } from 'vue';

/** Calls `onResize` when the element appears and whenever its size changes. */
export function useResize(element: Readonly<Ref<HTMLElement | null>>, onResize: (element: HTMLElement) => void): void {
  watch(element, (current, _previous, onCleanup) => {
    if (!current) return;
    const observer = new ResizeObserver(() => onResize(current));
    observer.observe(current);
    onCleanup(() => observer.disconnect());
  });
}
