// Apps in plain JavaScript declare things loosely. These give each field the type that the shell relies on.

/** Empty elements are dropped, so that `condition && item` works. */
export type ListSpec<Item> = readonly (Item | false | null | undefined)[] | null | undefined;

export function present<Item>(list: ListSpec<Item>): Item[] {
  return Array.isArray(list) ? list.filter(Boolean) : [];
}

export function text(value: unknown): string {
  return value ? String(value) : '';
}

export function callback<Callback>(value: Callback | null | undefined): Callback | null {
  return typeof value === 'function' ? value : null;
}
