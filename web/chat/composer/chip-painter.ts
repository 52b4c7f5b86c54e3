// Gives chips their faces and their behaviour.

import { type EmitFn, ref } from 'vue';
import { bucketsFromRefs, type ComposeFile } from '../../../src/common/compose-refs.ts';
import { FILE_MARKER_KINDS, PIN_KINDS, pinOpenTarget, refChipText } from '../../../src/common/ref-markers.ts';
import { t } from '../../core/i18n/translate.ts';
import { icon } from '../../widgets/icons/icons.ts';
import { setEntryDrag } from '../entry/drag-payloads.ts';
import { mentionKindIcon } from '../mentions/ranking.ts';
import { type ChipRef, chipRefOf, createChipEl, pinShownIcon, pinToRef } from './chips.ts';
import type { ComposerEvents, ComposerProps } from './contract.ts';

/**
 * Builds the inside of a chip (glyph, name, remove button) and binds the behaviour that its kind
 * calls for. `makeChip` creates the element and decorates it once; `paintPinChip` can run again
 * later to refresh a pin from the host's list without adding listeners. All chips share one tip
 * and one timer, so at most one tip is pending or shown.
 */
const TIP_DELAY_MS = 200;
const TIP_GAP = 8;

export function createChipPainter(
  props: Pick<ComposerProps, 'files' | 'chips' | 'onPreview'>,
  emit: EmitFn<ComposerEvents>,
  onRemove: (chip: HTMLElement) => void,
) {
  const chipTip = ref<{ text: string; left: number; top: number } | null>(null);
  let tipTimer: ReturnType<typeof setTimeout> | undefined;

  function hideTip(): void {
    // Also cancels a tip still waiting for its delay, which would otherwise appear after the
    // pointer has left.
    clearTimeout(tipTimer);
    chipTip.value = null;
  }

  function showTipOnHover(chip: HTMLElement): void {
    function place(): void {
      const { left, width, top } = chip.getBoundingClientRect();
      const text = chip.dataset.tip;
      // Anchors the tip to the middle of the chip's upper edge: a chip at left 100, top 300 and 40
      // wide gives left 120, top 292. A chip that was removed during the delay, or has no tip
      // text, shows none.
      chipTip.value = text && chip.isConnected ? { text, left: left + width / 2, top: top - TIP_GAP } : null;
    }
    chip.addEventListener('mouseenter', () => {
      clearTimeout(tipTimer);
      tipTimer = setTimeout(place, chipTip.value ? 0 : TIP_DELAY_MS);
    });
    chip.addEventListener('mouseleave', hideTip);
  }

  function removeButton(chip: HTMLElement): HTMLElement {
    const button = Object.assign(part('button', 'composer-x'), {
      type: 'button',
      tabIndex: -1,
      innerHTML: icon('close'),
    });
    button.setAttribute('aria-label', t('cancel'));
    // The editor keeps its focus and its caret.
    button.addEventListener('mousedown', swallow);
    button.addEventListener('click', (event) => {
      // Keeps the click from bubbling to the chip, whose own handler would open a preview or the
      // pin.
      swallow(event);
      onRemove(chip);
    });
    return button;
  }

  // The file is looked up at each drag or click, not while painting, so the host's current entry
  // is used.
  function paintFileChip(chip: HTMLElement, ref: ChipRef): void {
    // A chip that came with the text has no entry in the host's list.
    const chipFile = (): ComposeFile =>
      props.files?.find(({ path }) => path === ref.id) ?? { path: ref.id, ...bucketsFromRefs([ref]).files[0] };
    chip.dataset.tip = ref.id;
    chip.draggable = true;
    setGlyph(chip, ref.kind === 'dir' ? 'folder' : 'doc');
    showTipOnHover(chip);
    chip.addEventListener('dragstart', (event) => {
      event.stopPropagation();
      setEntryDrag(event.dataTransfer, chipFile());
    });
    chip.addEventListener('click', (event) => {
      swallow(event);
      props.onPreview?.(chipFile());
    });
  }

  function bindPinChip(chip: HTMLElement, ref: ChipRef): void {
    paintPinChip(chip);
    showTipOnHover(chip);
    chip.addEventListener('mouseenter', () => emit('pin-enter', { kind: ref.kind, id: ref.id }));
    chip.addEventListener('mouseleave', () => emit('pin-leave'));
    chip.addEventListener('click', (event) => {
      // A pin with nothing to open lets the click pass on untouched.
      const entry = pinOpenTarget(ref);
      if (!entry) return;
      swallow(event);
      emit('pin-open', entry);
    });
  }

  /** Takes icon and tip from the host's pin, which knows more than a marker does. */
  function paintPinChip(chip: HTMLElement): void {
    // Read back from the data attributes, since a repaint is given only the element.
    const own = chipRefOf(chip);
    const listed = props.chips?.map(pinToRef).find((pin) => pin?.kind === own.kind && pin.id === own.id);
    // A pin without an icon leaves the one the chip already carries.
    if (listed?.icon) chip.dataset.icon = listed.icon;
    // The host's title comes first, then the one derived from the chip's own data, then its label.
    chip.dataset.tip = (listed ?? pinToRef(own))?.title ?? own.label;
    setGlyph(chip, pinShownIcon(chip.dataset.icon, own.kind));
  }

  function decorateChip(chip: HTMLElement, ref: ChipRef): HTMLElement {
    const name = part('span', 'composer-fname');
    name.textContent = refChipText(ref).replace(/^@@/, '@');
    // Has to come before the painting below, because `setGlyph` does nothing until the icon holder
    // is in the chip.
    chip.replaceChildren(part('span', 'composer-fico'), name, removeButton(chip));
    if (FILE_MARKER_KINDS.has(ref.kind)) paintFileChip(chip, ref);
    else if (PIN_KINDS.has(ref.kind)) bindPinChip(chip, ref);
    else setGlyph(chip, mentionKindIcon(ref.kind));
    return chip;
  }

  return { chipTip, hideTip, paintPinChip, makeChip: (ref: ChipRef) => decorateChip(createChipEl(ref), ref) };
}

function part(tag: string, className: string): HTMLElement {
  return Object.assign(document.createElement(tag), { className });
}

function setGlyph(chip: HTMLElement, name: string): void {
  const holder = chip.querySelector<HTMLElement>('.composer-fico');
  // The glyph's name is kept on the holder, so repainting with the same icon leaves the markup as
  // it is.
  if (!holder || holder.dataset.glyph === name) return;
  holder.dataset.glyph = name;
  holder.innerHTML = icon(name);
}

function swallow(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}
