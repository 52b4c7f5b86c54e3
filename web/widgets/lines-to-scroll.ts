import { onBeforeUnmount, onMounted, type Ref, ref } from 'vue';

/**
 * How many lines a text has when its box shows only some of them, else 0. A question that the user is to answer must not
 * look complete when it is not. Without a `box` of its own the text scrolls by itself.
 */
export function useLinesToScroll(text: Readonly<Ref<HTMLElement | null>>, box = text): Readonly<Ref<number>> {
  const lines = ref(0);
  const sizes = new ResizeObserver(() => {
    if (!text.value || !box.value) return;
    const { lineHeight, fontSize, paddingTop } = getComputedStyle(text.value);
    const height = text.value.scrollHeight - 2 * Number.parseFloat(paddingTop);
    const isCut = box.value.scrollHeight > box.value.clientHeight + 1;
    lines.value = isCut ? Math.round(height / (Number.parseFloat(lineHeight) || 1.4 * Number.parseFloat(fontSize))) : 0;
  });
  onMounted(() => {
    for (const element of new Set([text.value, box.value])) if (element) sizes.observe(element);
  });
  onBeforeUnmount(() => sizes.disconnect());
  return lines;
}
