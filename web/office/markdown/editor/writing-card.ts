/*
 * Runs a writing action on a text and keeps its result on a card until the user applies or closes
 * it. open() puts up a loading card, awaits the run and settles it as ready or failed; apply()
 * then hands the changed document to replace(). A run number shared by open() and close() makes
 * answers from earlier runs fall away. Placement is worked out separately, from rectangles
 * measured each time position() is called.
 */
import { computed, nextTick, type Ref, ref, shallowRef } from 'vue';
import { inLanguage } from '../texts.ts';
import { boxOf } from './block-actions.ts';
import type { BlockAction, BlockActionPayload, Box } from './contract.ts';
import type { Written } from './writing-runner.ts';

const IDEAL_WIDTH = 640;
const EDGE = 8;

/**
 * The anchor, content and toolbar are measured inside the frame, the frame and root in the page
 * around it. Adding the frame's offset and taking away the root's brings them together.
 */
interface Placing {
  anchor: Box | null;
  content: Box | null;
  frame: Box;
  root: Box;
  toolbar?: Box;
  zoom?: number;
}

type CardStyle = { left: string; top: string; width: string; visibility: 'visible' } | { visibility: 'hidden' };

/** Where the card stands: below its text, within the editor. Rectangles of the frame's page begin at the frame. */
export function positionAiResult({ anchor, content, frame, root, toolbar, zoom = 1 }: Placing): CardStyle | null {
  if (!anchor) return null;
  // Hidden only once the text has wholly left the editor, above or below.
  if (anchor.bottom + frame.top < root.top || anchor.top + frame.top > root.bottom) return { visibility: 'hidden' };
  const scale = zoom > 0 ? zoom : 1;
  // At scale 1 a root 500 wide leaves 484 after both edges; from 656 on the card has its full 640.
  const width = Math.max(0, Math.min(IDEAL_WIDTH * scale, root.width - 2 * EDGE));
  const highest = Math.max(EDGE, root.width - width - EDGE);
  // Lines up with the content's left side but stays inside the root. With content at 100, the
  // frame at 50 and the root at 20, it is 130.
  const left = Math.min(highest, Math.max(EDGE, (content ?? anchor).left + frame.left - root.left));
  const lowest = toolbar ? toolbar.bottom + frame.top - root.top + EDGE : EDGE;
  // When the anchor's end has scrolled up behind the toolbar, the card stops just below the
  // toolbar.
  const top = Math.max(lowest, anchor.bottom + frame.top - root.top + EDGE);
  // Lengths are divided by the scale, so a width of 1280 at zoom 2 is written as 640px.
  const px = (length: number) => `${Math.round(length / scale)}px`;
  return { left: px(left), top: px(top), width: px(width), visibility: 'visible' };
}

interface Candidate {
  action: BlockActionPayload;
  title: string;
  status: 'loading' | 'ready' | 'error';
  text: string;
  error: string;
}

interface CardOptions {
  run: (action: BlockActionPayload) => Promise<Written | undefined>;
  actions: () => BlockAction[];
  replace: (value: string) => void;
  frame: Ref<HTMLIFrameElement | null>;
  root: Ref<HTMLElement | null>;
}

/** The card that shows what the assistant made of a text, until it is put in or thrown away. */
export function useWritingCard({ run, actions, replace, frame, root }: CardOptions) {
  const candidate = ref<Candidate | null>(null);
  const style = shallowRef<CardStyle>({ visibility: 'hidden' });
  let runs = 0;

  const modes = computed(() => actions().filter(({ name }) => name.startsWith('ai-')));
  // Looks through the submenus too, so an action nested there still finds its label.
  const named = (name: string) =>
    modes.value.flatMap((mode) => [mode, ...(mode.menu ?? [])]).find((mode) => mode.name === name);

  function position(): void {
    const action = candidate.value?.action;
    if (!action || !frame.value || !root.value) return;
    const toolbar = frame.value.contentDocument?.querySelector('.vditor-toolbar')?.getBoundingClientRect();
    // The selection is the closest anchor; the whole content and then the action's own anchor
    // stand in when it has no rectangle.
    const placed = positionAiResult({
      anchor: action.selectionRect() ?? action.contentRect() ?? action.anchorRect(),
      content: action.contentRect(),
      frame: boxOf(frame.value.getBoundingClientRect()),
      root: boxOf(root.value.getBoundingClientRect()),
      toolbar: toolbar?.height ? boxOf(toolbar) : undefined,
    });
    // Out of view, the card keeps its place and only hides.
    if (placed) style.value = { ...style.value, ...placed };
  }

  async function open(action: BlockActionPayload): Promise<void> {
    const own = ++runs;
    const title = named(action.name)?.label ?? action.name.replace(/^ai-/, '');
    candidate.value = { action, title, status: 'loading', text: '', error: '' };
    position();
    // Placed once more after Vue has updated the DOM, when the measurements may differ.
    void nextTick(position);
    const settle = (result: Partial<Candidate>) => {
      // A later open() or a close() has raised the number by now if this answer is out of date,
      // and it is then ignored.
      if (own === runs && candidate.value) Object.assign(candidate.value, result);
    };
    try {
      const text = (await run(action))?.text;
      // An empty text is treated like no answer, so a ready card has something to apply.
      if (text) settle({ status: 'ready', text });
      else settle({ status: 'error', error: inLanguage('AI 没有返回可用内容', 'AI returned no usable content') });
    } catch (error) {
      const message = error instanceof Error ? error.message : '';
      settle({ status: 'error', error: message || inLanguage('AI 写作失败', 'AI writing failed') });
    }
  }

  function close(): void {
    // The run itself isn't cancelled; raising the number only makes its answer count for nothing.
    runs++;
    candidate.value = null;
  }

  return {
    candidate,
    style,
    modes,
    position,
    open,
    close,

    /** Runs the same action again, or another on the same text. */
    async retry(name = candidate.value?.action.name): Promise<void> {
      const action = candidate.value?.action;
      // The copy keeps the action's target and changes the name alone. It goes through open(), so
      // a run still under way is superseded.
      if (action && name) await open({ ...action, name });
    },

    apply(): void {
      const card = candidate.value;
      if (card?.status !== 'ready') return;
      const applied = card.action.apply(card.text);
      if (applied.ok) {
        replace(applied.value);
        close();
      } else {
        const error = inLanguage(
          '文档已经变化，本次结果未应用',
          'The document changed, so this result was not applied',
        );
        // The card stays open with its text, and the error status keeps apply() from trying it
        // again, while retry() still works.
        Object.assign(card, { status: 'error', error });
      }
    },
  };
}

export type WritingCardModel = ReturnType<typeof useWritingCard>;
