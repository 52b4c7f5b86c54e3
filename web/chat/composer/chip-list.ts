import { type ChipRef, detachChip, planFileChips } from './chips.ts';

interface ChipListSetup<Item> {
  /** The chips of this list, in the order of the text. */
  chips(): HTMLElement[];
  /** The host's list; undefined while it is not followed. */
  items(): readonly Item[] | undefined;
  toRef(item: Item): ChipRef | null;
  insert(refs: ChipRef[]): void;
  update(items: Item[]): void;
}

/** Keeps a list of the host's and its chips in the editor alike, whichever of the two changes. */
export function createChipList<Item>({ chips, items, toRef, insert, update }: ChipListSetup<Item>) {
  let ownedIds: string[] = [];
  const idOf = (chip: HTMLElement) => chip.dataset.id ?? '';

  return {
    /** The chips follow the list. True when the editor changed. */
    merge(): boolean {
      const wanted = items()?.flatMap((item) => toRef(item) ?? []);
      if (!wanted) return false;
      const { remove, add, owned } = planFileChips(chips().map(idOf), wanted, ownedIds);
      ownedIds = owned;
      for (const chip of chips()) if (remove.includes(idOf(chip))) detachChip(chip);
      insert(add);
      return remove.length + add.length > 0;
    },

    /** The list follows the chips: it loses what they lost, and takes their order. */
    sync(): void {
      const listed = items();
      if (!listed) return;
      const ids = [...new Set(chips().map(idOf))];
      const kept = ids.flatMap((id) => listed.filter((item) => toRef(item)?.id === id).slice(0, 1));
      if (kept.length === listed.length && kept.every((item, index) => item === listed[index])) return;
      ownedIds = kept.map((item) => toRef(item)?.id ?? '');
      update(kept);
    },
  };
}
