import { contentBounds, rightOf } from '../../../../src/common/board/geometry/boxes.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import { useShell } from '../../../../web/app-kit/shell.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useActions } from '../commands/actions.ts';
import type { MenuContext } from '../commands/menus.ts';
import { setCardPicture } from '../commands/pictures.ts';
import { importBoardFiles } from '../files/import-board-files.ts';
import { fitSelection } from '../gestures/navigating.ts';
import { type BoardSurface, useSurface } from '../gestures/surface.ts';

/** Around what is imported, in board units. */
const GAP = 80;

/** Lets the user choose files. To be called within a click. */
function chooseFiles(accept: string, use: (files: File[]) => Promise<void>, multiple = false): void {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  input.addEventListener('change', () => use([...(input.files ?? [])]));
  input.click();
}

/** Where there is room for anything: to the right of all that is on the board. */
function besideAll({ board, view }: BoardSurface): Point {
  const { doc, drawing } = board.state.value;
  const isEmpty = doc.nodes.length + drawing.elements.length === 0;
  const content = contentBounds(doc, drawing);
  return isEmpty ? { x: view.value.x + GAP, y: view.value.y + GAP } : { x: rightOf(content) + GAP, y: content.y };
}

/** What the menus of the board need, for the calling component. */
export function useMenuContext(): MenuContext {
  const surface = useSurface();
  const actions = useActions();
  const { notifyFailure } = useShell();
  const tr = useTexts();
  return {
    surface,
    actions,
    tr,
    pickPicture: (cardId) =>
      chooseFiles('image/*', async ([picture]) => {
        if (picture && !(await setCardPicture(surface, cardId, picture))) notifyFailure(tr('canvasPictureUnread'));
      }),
    importFiles: (accept) =>
      chooseFiles(
        accept,
        async (files) => {
          const failed = await importBoardFiles(surface, files, besideAll(surface));
          fitSelection(surface);
          if (failed.length > 0) notifyFailure(tr('canvasImportFailed', { names: failed.join(', ') }));
        },
        true,
      ),
  };
}
