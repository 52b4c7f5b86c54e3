import type { CanvasNode } from '../../../../src/common/board/model/records.ts';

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

export type ActionsOf = (card: CanvasNode) => readonly CardAction[];
