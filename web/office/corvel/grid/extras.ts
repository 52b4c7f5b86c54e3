import type { Icon } from '../model/rules.ts';
import type { Overlay } from '../model/style.ts';

/** What shows in a cell beside its own content and format. */
export interface CellExtras {
  /** Laid over its format, the most important last. */
  overlays?: readonly Overlay[];
  /** Shares of the cell's width; `axis` is where negative bars begin. */
  bar?: { from: number; to: number; color: string; gradient: boolean; axis?: number };
  icon?: Icon;
  hidesValue?: boolean;
  /** A corner says that there is a comment. */
  hasComment?: boolean;
}
