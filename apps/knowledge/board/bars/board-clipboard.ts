/*
 * Handles the document's copy, cut and paste events for the board, but only while the stage
 * element itself has the focus, so a text field being edited keeps the browser's own behaviour.
 * Copy and cut share one helper, which differs only in the function that supplies the text.
 */
import { deepActiveElement } from '../../../../web/widgets/active-element.ts';
import { useListener } from '../../../../web/widgets/use-listener.ts';
import type { BoardActions } from '../commands/actions.ts';
import { copySelected, cutSelected, paste } from '../commands/clipboard.ts';
import type { BoardSurface } from '../gestures/surface.ts';

/** Copies, cuts and pastes with the system's own keys and menu, which need no leave to use the clipboard. */
export function useBoardClipboard(surface: BoardSurface, { anchor }: Pick<BoardActions, 'anchor'>): void {
  const isOnBoard = () => surface.stageEl.value !== null && deepActiveElement() === surface.stageEl.value;

  function give(event: ClipboardEvent, take: (surface: BoardSurface) => string): void {
    const text = isOnBoard() ? take(surface) : '';
    // With no text to give, the event isn't prevented and the browser does what it would have
    // done.
    if (!text) return;
    event.preventDefault();
    event.clipboardData?.setData('text/plain', text);
  }

  useListener(document, 'copy', (event) => give(event, copySelected));
  useListener(document, 'cut', (event) => give(event, cutSelected));
  useListener(document, 'paste', (event) => {
    const { clipboardData: data } = event;
    if (!isOnBoard() || !data) return;
    event.preventDefault();
    // Files and text are both read before the handler returns, because the event's data can't be
    // read later.
    const pictures = [...data.files].filter(({ type }) => type.startsWith('image/'));
    void paste(surface, anchor(), { pictures, text: data.getData('text/plain') });
  });
}
