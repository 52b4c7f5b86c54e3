import { canvasSelectionText } from '../../../../src/common/board/body/text.ts';
import { exportFreemind, exportOpml } from '../../../../src/common/board/export/outline.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import { downloadBlob } from '../../../../web/widgets/download-link.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { idsOf, selectedItems } from '../commands/selected.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { boardImage, boardPage, type ExportSize } from './board-image.ts';

interface Context {
  shell: Shell;
  tr: Tr;
}

/** How a board leaves the editor. */
export function createExportCommands(surface: BoardSurface, { shell, tr }: Context) {
  const { board, kit } = surface;
  const { os, t } = shell;
  const failed = () => os.notify(t('error'), tr('canvasExportFailed'), { type: 'error' });

  return {
    async png(size: ExportSize): Promise<void> {
      const image = await boardImage(board, { size, transparent: kit.clearExport.value });
      if (!image) return void failed();
      downloadBlob(image.png, `board-${size}.png`);
      const percent = Math.max(1, Math.round(image.scale * 100));
      if (percent < 100) os.notify(tr('canvasExportReduced', { percent }), '', { type: 'info' });
    },

    async pdf(): Promise<void> {
      downloadBlob(await boardPage(board), 'board.pdf');
    },

    /** Puts a picture of the selection, or of the whole board, on the clipboard. */
    async copyImage(): Promise<void> {
      // Handed over while it is being made, as the clipboard opens only during the user's click.
      const image = boardImage(board, { transparent: kit.clearExport.value, ids: board.selection.value }).then(
        (drawn) => drawn?.png,
      );
      try {
        const outcome = await os.copyImage(image, { filename: 'board.png' });
        os.notify(outcome === 'download' ? t('clipboardImageDownloaded') : t('msgCtxCopied'), '', { type: 'success' });
      } catch (error) {
        os.notify(t('error'), t(os.clipboardFailKey(error)), { type: 'error' });
      }
    },

    /** Saves the selected cards as an outline. A FreeMind one stays with the board, too. */
    outline(kind: 'opml' | 'mm'): void {
      const ids = idsOf(selectedItems(surface).cards);
      const text = (kind === 'opml' ? exportOpml : exportFreemind)(board.doc.value, ids);
      downloadBlob(new Blob([text], { type: 'text/xml' }), `board.${kind}`);
      // Nothing that the user would undo.
      if (kind === 'mm' && !board.readonly.value) {
        board.arrive(({ sidecars }) => ({ sidecars: { ...sidecars, 'mind.mm': text } }));
      }
    },

    /** Hands the selection to the window's chat. */
    toChat(): void {
      const { value: ids } = board.selection;
      const text = canvasSelectionText(board.doc.value, board.drawing.value, ids);
      if (!text) return;
      const { kb, id, form } = board.document;
      const label = `${tr('canvasSelChip')} · ${ids.length}`;
      const chip = { kind: 'canvas' as const, text, label, title: form.title, kb, entryId: id, id, source: 'canvas' };
      if (!os.addToChat(chip) && !os.addToChat({ ...chip, kind: 'quote' })) return;
      os.notify(tr('gongwenSelAttached'), label, { type: 'success', channel: 'toast' });
    },
  };
}
