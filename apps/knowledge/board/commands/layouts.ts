/*
 * Keeps at most one proposed layout in a shallow ref. Proposing only computes a patch from the
 * current document; the board changes when that patch is accepted, and rejecting just drops it.
 */
import { shallowRef } from 'vue';
import { applyMoves, applyPatch } from '../../../../src/common/board/editing/cards.ts';
import { type GridPatch, gridPatch, regroupPatch, summaryPatch } from '../../../../src/common/board/layout/patches.ts';
import { mindmapPatch } from '../../../../src/common/board/layout/structures.ts';
import type { LayoutPatch, Point } from '../../../../src/common/board/model/records.ts';
import type { BoardSurface } from '../gestures/surface.ts';
import { idsOf, selectedItems } from './selected.ts';

export type LayoutKind = 'mind' | 'grid' | 'summary' | 'regroup';

/** A layout of the selected cards that shows on the board, and changes it only when it is accepted. */
export function createLayoutProposal(surface: BoardSurface) {
  const { board } = surface;
  const patch = shallowRef<LayoutPatch | GridPatch | null>(null);
  const make = { mind: mindmapPatch, grid: gridPatch, summary: summaryPatch, regroup: regroupPatch };

  return {
    patch,

    propose(kind: LayoutKind): void {
      // Locked cards are left out: with three cards selected and one locked, the layout gets two
      // ids.
      const ids = idsOf(selectedItems(surface).cards.filter(({ locked }) => !locked));
      const proposed = ids.length > 0 ? make[kind](board.doc.value, ids) : null;
      // An earlier proposal never survives this line. Without ids, or with a result that has no
      // nodes, it becomes null.
      patch.value = proposed && proposed.nodes.length > 0 ? proposed : null;
    },

    /** Makes a grid's gaps wider or narrower. */
    setGaps(gaps: Point): void {
      const { value: grid } = patch;
      // Works from the ids kept in the grid, so a selection changed since then has no effect.
      if (grid && 'kind' in grid) patch.value = gridPatch(board.doc.value, grid.ids, gaps);
    },

    accept(): void {
      const { value: accepted } = patch;
      // Cleared before the change, so accepting again finds null and does nothing.
      patch.value = null;
      if (!accepted) return;
      board.change(({ doc, sidecars }) => ({
        doc: accepted.moves.length > 0 ? applyMoves(doc, accepted.moves) : applyPatch(doc, accepted),
        ...(accepted.mm && { sidecars: { ...sidecars, 'mind.mm': accepted.mm } }),
      }));
    },

    reject(): void {
      patch.value = null;
    },
  };
}
