// A chip is a non-editable span in the editor. All that it means is in its data attributes.

import { FILE_MARKER_KINDS, PIN_KINDS, type Ref, refChipText } from '../../../src/common/ref-markers.ts';
import type { ComposerPin } from './contract.ts';

const PIN_ICONS = new Map(
  Object.entries({ folder: 'folder', element: 'mousePointer2', canvas: 'layers', quote: 'quote', app: 'package' }),
);

export interface ChipRef extends Ref {
  path?: string;
  kb?: string;
  icon?: string;
}

export function isChip(node: Node | null | undefined): node is HTMLElement {
  return node instanceof HTMLElement && node.classList.contains('composer-chip');
}

export function createChipEl(ref: ChipRef): HTMLElement {
  const { kind, id, label, path, kb, icon } = ref;
  const chip = document.createElement('span');
  chip.className = 'composer-chip';
  chip.classList.toggle('composer-filechip', FILE_MARKER_KINDS.has(kind));
  chip.classList.toggle('composer-pin', PIN_KINDS.has(kind));
  chip.contentEditable = 'false';
  Object.assign(chip.dataset, { kind, id, label }, path && { path }, kb && { kb }, icon && { icon });
  chip.textContent = refChipText(ref);
  return chip;
}

export function chipRefOf(chip: HTMLElement): ChipRef {
  const { kind = '', id = '', label, path, kb, icon } = chip.dataset;
  return { kind, id, label: label || chip.textContent.replace(/^@/, '') || id, path, kb, icon };
}

/** Takes the chip out, with one of the single spaces beside it. */
export function detachChip(chip: HTMLElement): void {
  const isSpace = (node: Node | null) => node instanceof Text && node.data === ' ';
  [chip.nextSibling, chip.previousSibling].find(isSpace)?.remove();
  chip.remove();
}

/** Null for what is no pin. The id of a quote or a board selection is its whole text, and so makes its title. */
export function pinToRef(pin: ComposerPin): (ChipRef & { title: string }) | null {
  const id = String(pin.id ?? '').trim();
  if (!id || !PIN_KINDS.has(pin.kind)) return null;
  const label = (pin.label || pin.title || '').trim() || id;
  const title = pin.title || (pin.kind === 'quote' || pin.kind === 'canvas' ? id : label);
  const icon = pin.icon?.trim();
  return { kind: pin.kind, id, label, title, ...(icon && { icon }) };
}

export function pinShownIcon(name: string | undefined, kind: string): string {
  return name || (PIN_ICONS.get(kind) ?? 'fileText');
}

/** How the chips have to change to follow a list. A chip that the list has never owned is left alone. */
export function planFileChips(present: readonly string[], wanted: readonly ChipRef[], owned: readonly string[]) {
  const refs = wanted.filter((ref, index) => wanted.findIndex(({ id }) => id === ref.id) === index);
  const ids = refs.map(({ id }) => id);
  return {
    remove: present.filter((id) => owned.includes(id) && !ids.includes(id)),
    add: refs.filter(({ id }) => !present.includes(id)),
    owned: ids,
  };
}
