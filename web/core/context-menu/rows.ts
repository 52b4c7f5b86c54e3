import type { MenuItem, MenuRow } from '../records/menu.ts';

type WrittenRow = Extract<MenuItem, object>;

function isRow(item: MenuItem): item is WrittenRow {
  return typeof item === 'object' && item !== null;
}

/** The rows to draw: none without a label, and separators only singly and between other rows. */
export function normalizeMenuItems(items: readonly MenuItem[]): MenuRow[] {
  const rows: MenuRow[] = [];
  for (const item of items) {
    if (item === '-' || item === 'separator' || (isRow(item) && item.sep)) {
      if (rows.length > 0 && !rows.at(-1)?.sep) rows.push({ sep: true });
    } else if (isRow(item) && item.label) {
      const { children, ...row } = item;
      rows.push(Array.isArray(children) ? { ...row, children: flatCtxChildren(children) } : row);
    }
  }
  if (rows.at(-1)?.sep) rows.pop();
  return rows;
}

/** The menu draws two levels, so a third becomes rows of the second that are prefixed with their parent's label. */
export function flatCtxChildren(items: readonly MenuItem[]): MenuRow[] {
  return items.filter(isRow).flatMap(({ children, ...parent }): MenuRow[] => {
    if (!Array.isArray(children)) return parent.sep ? [] : [parent];
    return flatCtxChildren(children).map((row) => ({
      ...row,
      label: `${parent.label} · ${row.label}`,
      icon: row.icon || parent.icon,
    }));
  });
}
