import { inject, type InjectionKey, shallowRef } from 'vue';
import { centerOf } from '../../../../src/common/board/geometry/boxes.ts';
import type { Point } from '../../../../src/common/board/model/records.ts';
import type { Shell } from '../../../../web/app-kit/shell.ts';
import type { Tr } from '../../texts/dictionary.ts';
import { createExportCommands } from '../export/export-commands.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { createSizeMatcher } from './arranging.ts';
import { copySelected, cutSelected, paste, type Pasted } from './clipboard.ts';
import { createLayoutProposal } from './layouts.ts';

/** A panel over the board, of which one is open at a time. What it inserts lands at `at`. */
export type Panel =
  | { name: 'shapes' | 'lines' | 'find' }
  | { name: 'materials' | 'plant'; at: Point }
  /** What was said in the recording of a card. */
  | { name: 'recording'; card: string; tab: 'text' | 'summary' };

export type BoardActions = ReturnType<typeof createBoardActions>;

export const ACTIONS: InjectionKey<BoardActions> = Symbol('board actions');

export function useActions(): BoardActions {
  const actions = inject(ACTIONS);
  if (!actions) throw new Error('The component is outside a board');
  return actions;
}

async function readClipboard(): Promise<Pasted | null> {
  const { clipboard } = navigator;
  try {
    const items = await clipboard.read();
    const pictures = items.flatMap((item) => {
      const type = item.types.find((each) => each.startsWith('image/'));
      return type ? item.getType(type) : [];
    });
    const [plain] = items.filter(({ types }) => types.includes('text/plain'));
    return {
      pictures: await Promise.all(pictures),
      text: plain ? await (await plain.getType('text/plain')).text() : '',
    };
  } catch {
    // Not offered, or not allowed. The text alone may be.
    const text = await clipboard?.readText?.().catch(() => null);
    return text === null || text === undefined ? null : { pictures: [], text };
  }
}

/** What the bars, menus and keys of one board on screen share. */
export function createBoardActions(surface: BoardSurface, { shell, tr }: { shell: Shell; tr: Tr }) {
  const { kit, stageEl } = surface;
  const panel = shallowRef<Panel | null>(null);
  /** The popover of the selection bar that is open, or empty. */
  const popover = shallowRef('');
  /** The button of the toolbar's menu, which a key presses. */
  const menuButton = shallowRef<HTMLElement | null>(null);
  const find = { query: shallowRef(''), replacement: shallowRef(''), isReplacing: shallowRef(false) };
  const proposal = createLayoutProposal(surface);

  const center = (): Point => centerOf(surface.view.value);
  /** Where something lands that no pointer placed: under the pointer while it is over the board, else in the middle. */
  function anchor(): Point {
    const { value: pointer } = surface.pointer;
    return pointer && stageEl.value?.matches(':hover') ? { x: pointer.x, y: pointer.y } : center();
  }

  const toClipboard = (text: string) => text && shell.os.copyText(text).catch(() => undefined);

  return {
    panel,
    popover,
    menuButton,
    find,
    proposal,
    sizes: createSizeMatcher(surface),
    exports: createExportCommands(surface, { shell, tr }),
    center,
    anchor,

    /** Opens a panel, or closes it when it is open. */
    toggle(next: Panel): void {
      panel.value = panel.value?.name === next.name ? null : next;
    },

    // The board's own clipboard works also where the system's can't be written.
    copy: () => toClipboard(copySelected(surface)),
    cut: () => toClipboard(cutSelected(surface)),
    paste: async (at = anchor()) => paste(surface, at, await readClipboard()),

    /** Escape: closes whatever was opened last. False when nothing is open. */
    close(): boolean {
      if (popover.value) popover.value = '';
      else if (panel.value) {
        if (panel.value.name === 'find') find.query.value = '';
        panel.value = null;
      } else if (proposal.patch.value) proposal.reject();
      else if (kit.brush.value) kit.brush.value = '';
      else if (kit.cropping.value) kit.cropping.value = '';
      else return false;
      return true;
    },
  };
}
