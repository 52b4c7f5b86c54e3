import { computed, reactive, ref, watchEffect } from 'vue';
import type { Translate } from '../../../web/app-kit/shell.ts';
import type { AssistantItem, ChatItem } from '../../../web/chat/turn/items.ts';
import { hasVisibleReply, isRunning } from '../../../web/chat/view/runs.ts';
import { durationLabel, replyMetaOf } from '../messages/timing.ts';
import { stepFoldMask } from './fold-mask.ts';

export type Rounds = ReturnType<typeof createRounds>;

/** What is known of the list question by question: what is folded, which replies close one, and which still runs. */
export function createRounds(items: readonly ChatItem[], busy: () => boolean, t: Translate) {
  /** What the user has opened or closed, by fold key. Everything starts closed. */
  const stepFoldUser = reactive(new Map<string, boolean>());
  const shapes = withoutStreamedText(items);
  const replyMeta = computed(() => replyMetaOf(shapes.value));
  const lastAsk = computed(() => shapes.value.findLastIndex((item) => item.kind === 'user'));
  const lastIsLive = computed(() => {
    const working = (item: ChatItem) => isRunning(item) || isStreaming(item);
    return busy() || shapes.value.slice(lastAsk.value + 1).some(working);
  });

  /** Whether the question that holds this item still runs. Only the last one can. */
  const turnIsLive = (index: number) => index >= lastAsk.value && lastIsLive.value;

  const stepMask = computed(() => {
    const mask = stepFoldMask(shapes.value, {
      isOpen: (key) => stepFoldUser.get(key) === true,
      keepTailThink: (key, tail) => stepFoldUser.get(key) !== false && turnIsLive(tail),
      isDone: (tail) => !turnIsLive(tail),
    });
    for (const bar of Object.values(mask.bar)) {
      const tail = shapes.value[bar.tail];
      bar.done = !turnIsLive(bar.tail);
      bar.dur = durationLabel(replyMeta.value.ask[bar.tail], tail && 'time' in tail ? tail.time : '', t);
    }
    return mask;
  });

  return {
    stepMask,
    replyMeta,
    turnIsLive,
    toggleTurnFold: (key: string) => void stepFoldUser.set(key, !stepFoldUser.get(key)),
  };
}

function isStreaming(item: ChatItem): item is AssistantItem {
  return item.kind === 'assistant' && !!item.streaming;
}

/**
 * The list with a stand-in for the reply that is streaming, which tells only whether it has text yet.
 * What is derived from this list is therefore not worked out again for every fragment.
 */
function withoutStreamedText(items: readonly ChatItem[]) {
  const live = computed(() => items.findLast(isStreaming));
  const [content, thinking] = [ref(''), ref('')];
  // Not computed values: every fragment would mark those stale, and have the whole list checked for changes.
  watchEffect(() => {
    content.value = hasVisibleReply(live.value?.content) ? '…' : '';
    thinking.value = hasVisibleReply(live.value?.thinking) ? '…' : '';
  });

  const standIn = ({ kind, id, time }: AssistantItem): AssistantItem => ({
    kind,
    id,
    time,
    thinkingOpen: false,
    streaming: true,
    content: content.value,
    thinking: thinking.value,
  });
  return computed(() => items.map((item) => (item === live.value ? standIn(item) : item)));
}
