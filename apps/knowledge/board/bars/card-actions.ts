import type { CanvasNode } from '../../../../src/common/board/model/records.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useSurface } from '../gestures/surface.ts';
import { editCaption } from '../text/edited-text.ts';

/** A button of the selection bar for a card that is selected alone. */
export interface CardAction {
  id: string;
  icon: string;
  label: string;
  run(event: MouseEvent): unknown;
  disabled?: boolean;
  /** What it opens is open, or what it starts goes on. */
  on?: boolean;
}

type ActionsOf = (card: CanvasNode) => readonly CardAction[];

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
export const CARD_ACTIONS: readonly (() => ActionsOf)[] = [useCaption];
