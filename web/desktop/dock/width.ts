import { type Ref, ref, watch } from 'vue';

/** The inner width of whichever element `element` holds; 0 while it holds none. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>): Ref<number> {
  const width = ref(0);
  watch(
    element,
    (current, _, onCleanup) => {
      width.value = current?.clientWidth ?? 0;
      if (!current) return;
      const observer = new ResizeObserver(() => (width.value = current.clientWidth));
      observer.observe(current);
      onCleanup(() => observer.disconnect());
    },
    { flush: 'post' },
  );
  return width;
}
