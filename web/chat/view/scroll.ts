// The log follows new content, but never fights a reader who has scrolled up.

import { nextTick, onBeforeUnmount, onMounted, ref, type Ref, watch } from 'vue';
import type { ChatViewEvents, ChatViewProps } from './contract.ts';

const STEP_ROWS = '.cv-chip, .cv-run, .cv-fold';

type Scrollable = Partial<Pick<Element, 'scrollHeight' | 'scrollTop' | 'clientHeight'>>;
type ElementRef = Readonly<Ref<HTMLElement | null>>;

export function isChatLogAtBottom(log: Scrollable | null | undefined, slack = 40): boolean {
  const { scrollHeight = 0, scrollTop = 0, clientHeight = 0 } = log ?? {};
  return !log || scrollHeight - scrollTop - clientHeight < slack;
}

/** `log` is the element that scrolls, and `body` its content. */
export function useLogScroll(
  log: ElementRef,
  body: ElementRef,
  props: Pick<ChatViewProps, 'items' | 'busy' | 'autoScroll'>,
  onScrolled: (...position: ChatViewEvents['scrolled']) => void,
) {
  const newBelow = ref(false);
  let atBottom = true;
  let lastTop = 0;
  let lastHeight = 0;
  let lastItem: unknown;

  function follow(following: boolean): void {
    atBottom = following;
    if (following) newBelow.value = false;
  }

  /** Only the reader lowers the offset, except that a log which shrinks takes its end up with it. */
  function noteOffset(element: HTMLElement): void {
    const scrolledUp = element.scrollTop < lastTop - 1 && !isChatLogAtBottom(element, 1);
    follow(!scrolledUp && (atBottom || isChatLogAtBottom(element)));
    lastTop = element.scrollTop;
  }

  function onScroll(): void {
    if (!log.value) return;
    noteOffset(log.value);
    onScrolled({ atBottom, scrollTop: lastTop });
  }

  function toEnd(force: boolean): void {
    const element = log.value;
    if (!element) return;
    // The scroll event of a reader's move may still be on its way.
    if (element.scrollTop !== lastTop) noteOffset(element);
    if (!force && !atBottom && !isChatLogAtBottom(element)) {
      newBelow.value = true;
      return;
    }
    element.scrollTop = element.scrollHeight;
    lastTop = element.scrollTop;
    follow(true);
  }

  function scrollToBottom(force = false): void {
    void nextTick(() => toEnd(force));
  }

  function alignCard(id: string): void {
    const card = body.value?.querySelector(`[data-clarify-id="${CSS.escape(id)}"]`);
    if (!card || !log.value) return;
    let step = card.previousElementSibling;
    while (step && !step.matches(STEP_ROWS)) step = step.previousElementSibling;

    const frame = log.value.getBoundingClientRect();
    const distance = (step ?? card).getBoundingClientRect().top - frame.top;
    // The distance is in the page's pixels, which differ from an app's under a font scale.
    if (Math.abs(distance) > 1) log.value.scrollTop += distance / (log.value.currentCSSZoom || 1);
    lastTop = log.value.scrollTop;
    follow(card.getBoundingClientRect().bottom <= frame.bottom + 1);
  }

  function holdHeight(height: string): void {
    if (body.value) body.value.style.minHeight = height;
  }

  function onResize(): void {
    const height = body.value?.offsetHeight ?? 0;
    const grew = height > lastHeight;
    lastHeight = height;
    // In mid-turn a step that folds leaves its space to what comes next, so the text above it does not drop.
    if (props.busy && grew) holdHeight(`${height}px`);
    // A step that the reader has unfolded is no news.
    const news = grew && (props.busy || props.items?.at(-1) !== lastItem);
    lastItem = props.items?.at(-1);
    if (props.autoScroll && (news || atBottom)) toEnd(false);
  }

  const observer = new ResizeObserver(onResize);
  onMounted(() => {
    // The log too, which shrinks when the composer below it grows.
    for (const element of [body.value, log.value]) if (element) observer.observe(element);
    scrollToBottom(true);
  });
  onBeforeUnmount(() => observer.disconnect());

  watch(
    () => props.busy,
    (busy) => busy || holdHeight(''),
  );
  watch(
    () => props.items,
    () => {
      holdHeight('');
      if (props.autoScroll) scrollToBottom(true);
    },
  );

  return {
    newBelow,
    onScroll,
    scrollToBottom,
    revealClarify: (id: string) => void nextTick(() => alignCard(id)),
    isAtBottom: () => atBottom,
  };
}
