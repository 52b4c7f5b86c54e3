/*
 * Works out the bar's buttons for the document behind a card. The services are taken once in the
 * set-up, and the returned function builds a new list for the card it is given. The conditions
 * don't depend on each other, so a card can get several buttons or none.
 */
import { pickLocalFiles } from '../../import/pick-files.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useService } from '../../window/service.ts';
import { BOARD_FILES } from '../files/board-files.ts';
import { useSurface } from '../gestures/surface.ts';
import type { ActionsOf, CardAction } from './card-action.ts';

/** What can be done with the document behind a card. */
export function useFileActions(): ActionsOf {
  const surface = useSurface();
  const files = useService(BOARD_FILES);
  const tr = useTexts();
  const { board } = surface;

  return (card) => {
    // Hides the global `document` within this function.
    const document = files.documentOf(board, card);
    const actions: (CardAction | false)[] = [
      files.isZone(card) && {
        id: 'fill',
        icon: 'upload',
        label: tr('canvasZoneAdd'),
        run: async () => files.fillZone(surface, card.id, await pickLocalFiles()),
      },
      files.isPreviewed(board, card) && {
        id: 'preview',
        icon: 'eye',
        label: tr('canvasPreview'),
        run: () => files.preview(board, card),
      },
      document !== undefined && {
        id: 'document',
        icon: 'external',
        label: tr('canvasOpenInKb'),
        run: () => files.openDocument(board, document),
      },
    ];
    // A condition that doesn't hold leaves `false` in the list, which is dropped here.
    return actions.filter((action) => action !== false);
  };
}
