/*
 * Turns the state of one generating card into values that its parts can show. The card comes in as
 * a getter that is called inside each computed, so the values follow the card when it changes.
 * Run, chat and model are looked up from its id and its request, and the texts are derived from
 * those. A status is given only while the card works and a problem only while it doesn't, so the
 * two never show together.
 */
import { computed } from 'vue';
import type { CanvasNode, GenMode } from '../../../../src/common/board/model/records.ts';
import type { TextKey } from '../../texts/dictionary.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useService } from '../../window/service.ts';
import { useSurface } from '../gestures/surface.ts';
import { BOARDS } from '../session/boards.ts';
import { GENERATION } from './generation.ts';
import { hasOutput } from './outputs.ts';

/** In the order in which a card offers them. */
export const GEN_MODE_LIST = [
  { mode: 'text', icon: 'type', label: 'canvasGenText', prompt: 'canvasGenPromptText', working: 'canvasGenRunText' },
  {
    mode: 'image',
    icon: 'image',
    label: 'canvasGenImage',
    prompt: 'canvasGenPromptImage',
    working: 'canvasGenRunImage',
  },
  {
    mode: 'video',
    icon: 'video',
    label: 'canvasGenVideo',
    prompt: 'canvasGenPromptVideo',
    working: 'canvasGenRunVideo',
  },
  {
    mode: 'music',
    icon: 'music',
    label: 'canvasGenMusic',
    prompt: 'canvasGenPromptMusic',
    working: 'canvasGenRunMusic',
  },
  {
    mode: 'speech',
    icon: 'volume2',
    label: 'canvasGenSpeech',
    prompt: 'canvasGenPromptSpeech',
    working: 'canvasGenRunSpeech',
  },
  {
    mode: 'ask',
    icon: 'messageSquare',
    label: 'canvasGenAsk',
    prompt: 'canvasGenPromptAsk',
    working: 'canvasGenRunAsk',
  },
] as const satisfies readonly { mode: GenMode; icon: string; label: TextKey; prompt: TextKey; working: TextKey }[];

export type CardState = ReturnType<typeof useCardState>;

/** All that the parts of a generating card have to know of it. */
export function useCardState(card: () => CanvasNode) {
  const { board } = useSurface();
  const { models } = useService(BOARDS);
  const generation = useService(GENERATION);
  const tr = useTexts();

  // A card without a request counts as an empty text request, so nothing below has to handle a
  // missing one.
  const gen = computed(() => card().gen ?? { v: 1 as const, mode: 'text' as const });
  // An unknown mode falls back to the first entry, so reordering the list also changes this
  // fallback.
  const kind = computed(() => GEN_MODE_LIST.find(({ mode }) => mode === gen.value.mode) ?? GEN_MODE_LIST[0]);
  const run = computed(() => generation.runOf(board, card().id));
  const chat = computed(() => generation.chatOf(board, card().id));
  const isWorking = computed(() => generation.isWorking(board, card()));
  const model = computed(() => models.modelFor(gen.value));

  /** Which step the card is at. */
  const status = computed(() => {
    // A job can keep the card working with no run on this page, hence the empty default.
    const { phase, at = 0, of = 0 } = run.value ?? {};
    // An ended run can still be held, as its error is read below, so its phase counts only during
    // work.
    if (!isWorking.value) return '';
    if (phase === 'prepare') return tr('canvasGenRequest');
    if (phase === 'save') return tr('canvasGenSave');
    // With at 2 and of 3 the text counts the files; a single file gets the plain text.
    if (phase === 'ingest') return of > 1 ? tr('canvasGenIngestN', { i: at, n: of }) : tr('canvasGenIngest');
    if (gen.value.job) return tr('canvasGenPending');
    const tool = chat.value?.items.findLast((item) => item.kind === 'tool');
    // A tool whose ok is null has not reported back yet. Once the latest one has, the text of the
    // mode returns.
    return tool && tool.ok === null ? tr('canvasGenTool', { name: tool.title || tool.name }) : tr(kind.value.working);
  });

  return {
    board,
    generation,
    models,
    gen,
    kind,
    run,
    chat,
    isWorking,
    model,
    status,
    hasOutput: computed(() => hasOutput(card())),
    /** Why the card can't do or hasn't done what was asked. */
    problem: computed(() => {
      if (isWorking.value) return '';
      if (run.value?.status === 'error') return run.value.error || tr('canvasGenFail');
      // Asking needs no model, and a missing one is no problem until the list of models has
      // loaded.
      return gen.value.mode === 'ask' || model.value || !models.isLoaded.value ? '' : tr('canvasGenNeed');
    }),
  };
}
