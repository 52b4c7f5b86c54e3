export type CloseAction = 'one' | 'left' | 'right' | 'others' | 'all';

export interface ClosePlan {
  /** The tabs to remove, in their order. */
  keys: string[];
  /** The pane closes. */
  collapse: boolean;
  disabled: Record<CloseAction, boolean>;
}

/** What a close action on the tab `anchorKey` comes to. Closing the only tab closes the pane and keeps the tab. */
export function pickTabClosePlan(
  tabs: readonly { key?: string }[] | null | undefined,
  anchorKey: string,
  which: CloseAction,
): ClosePlan {
  const order = (tabs ?? []).flatMap(({ key }) => key || []);
  const at = order.indexOf(anchorKey);
  const [left, right] = at < 0 ? [[], []] : [order.slice(0, at), order.slice(at + 1)];
  const one = at >= 0 && order.length > 1 ? [anchorKey] : [];
  return {
    keys: { one, left, right, others: [...left, ...right], all: order }[which] ?? [],
    collapse: which === 'all' ? order.length > 0 : which === 'one' && at >= 0 && order.length === 1,
    disabled: {
      one: at < 0,
      left: left.length === 0,
      right: right.length === 0,
      others: order.length < 2,
      all: order.length === 0,
    },
  };
}
