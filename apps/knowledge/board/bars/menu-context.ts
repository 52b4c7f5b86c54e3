import { useShell } from '../../../../web/app-kit/shell.ts';
import { useTexts } from '../../texts/dictionary.ts';
import { useActions } from '../commands/actions.ts';
import type { MenuContext } from '../commands/menus.ts';
import { setCardPicture } from '../commands/pictures.ts';
import { useSurface } from '../gestures/surface.ts';

/** What the menus of the board need, for the calling component. */
export function useMenuContext(): MenuContext {
  const surface = useSurface();
  const { notifyFailure } = useShell();
  const tr = useTexts();

  function pickPicture(cardId: string): void {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    input.addEventListener('change', async () => {
      const [picture] = input.files ?? [];
      if (picture && !(await setCardPicture(surface, cardId, picture))) notifyFailure(tr('canvasPictureUnread'));
    });
    input.click();
  }

  return { surface, actions: useActions(), tr, pickPicture };
}
