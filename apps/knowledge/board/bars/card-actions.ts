import { useTexts } from '../../texts/dictionary.ts';
import { useSurface } from '../gestures/surface.ts';
import { editCaption } from '../text/edited-text.ts';
import type { ActionsOf } from './card-action.ts';
import { useFileActions } from './file-actions.ts';
import { useGenerationActions, useModelActions, useWebActions } from './generation-actions.ts';
import { useSoundActions } from './sound-actions.ts';

function useCaption(): ActionsOf {
  const surface = useSurface();
  const tr = useTexts();
  return (card) => {
    const { kind } = surface.board.cards.media.get(card.id) ?? {};
    if (card.type !== 'file' || (kind !== 'image' && kind !== 'audio')) return [];
    const label = tr(card.label ? 'canvasCardTitle' : 'canvasAddTitle');
    return [{ id: 'caption', icon: 'type', label, run: () => editCaption(surface, card.id) }];
  };
}

/**
 * What each kind of card offers, in the order of the bar. An entry is called once, in the set-up of the bar, and so can
 * take the services of the window; what it gives is asked for the selected card.
 */
export const CARD_ACTIONS: readonly (() => ActionsOf)[] = [
  useGenerationActions,
  useCaption,
  useModelActions,
  useWebActions,
  useSoundActions,
  useFileActions,
];
