// The editable element and what it holds, kept in step with the host's text, files and pins.

import type { EmitFn } from 'vue';
import { fileToRef } from '../../../src/common/compose-refs.ts';
import { type MentionCandidate, normalizeMention } from '../../../src/common/mention.ts';
import { createCaret } from './caret.ts';
import { createChipList } from './chip-list.ts';
import { createChipPainter } from './chip-painter.ts';
import { type ChipRef, detachChip, pinToRef } from './chips.ts';
import type { ComposeDoc, ComposeDocInput, ComposerEvents, ComposerProps } from './contract.ts';
import { docFromChildNodes, renderDoc } from './document.ts';

export type Editor = ReturnType<typeof createEditor>;

export function createEditor(
  element: HTMLElement,
  props: ComposerProps,
  emit: EmitFn<ComposerEvents>,
  onChange: (doc: ComposeDoc) => void,
) {
  const caret = createCaret(element);
  const { chipTip, hideTip, makeChip, paintPinChip } = createChipPainter(props, emit, removeInlineChip);

  const chipsOf = (selector: string) => [...element.querySelectorAll<HTMLElement>(selector)];
  const chipNodes = (refs: ChipRef[]) => refs.flatMap((ref) => [makeChip(ref), new Text(' ')]);

  const lists = [
    createChipList({
      chips: () => chipsOf('.composer-filechip'),
      items: () => (props.attach ? props.files : undefined),
      toRef: (file) => (file.path ? fileToRef(file) : null),
      update: (files) => emit('update:files', files),
      insert: (refs) => caret.insertFiles(chipNodes(refs)),
    }),
    createChipList({
      chips: () => chipsOf('.composer-pin'),
      items: () => props.chips,
      toRef: pinToRef,
      update: (pins) => emit('update:chips', pins),
      insert: (refs) => caret.insertNodesAtCaret(chipNodes(refs)),
    }),
  ];

  function getDocument(): ComposeDoc {
    const doc = docFromChildNodes(element.childNodes);
    // The break that a browser leaves behind in an emptied editor is no text, and so no draft to keep.
    return doc.text === '\n' ? { ...doc, text: '' } : doc;
  }

  function emitDoc(): void {
    const doc = getDocument();
    onChange(doc);
    emit('update:modelValue', doc.text);
    emit('change', doc);
    for (const list of lists) list.sync();
  }

  /** True when a chip came or went. */
  function mergeLists(): boolean {
    const changes = lists.map((list) => list.merge());
    chipsOf('.composer-pin').forEach(paintPinChip);
    return changes.includes(true);
  }

  function setDocument(doc: ComposeDocInput): void {
    caret.keepAcross(() => renderDoc(element, doc, makeChip));
    mergeLists();
    emitDoc();
  }

  /** Takes over what the host has changed. The echo of an emission changes nothing, and so needs no guard. */
  function followHost(newText?: string): void {
    // The blank behind a chip may be all that is left of a draft.
    if (newText !== undefined && newText !== getDocument().text) setDocument(newText.trim() && newText);
    else if (mergeLists()) emitDoc();
  }

  function focus(): void {
    if (!props.disabled) caret.focus();
  }

  function removeInlineChip(chip: HTMLElement): void {
    if (!element.contains(chip) || props.disabled) return;
    detachChip(chip);
    caret.noteUserCaret();
    hideTip();
    emitDoc();
    focus();
  }

  /** The chip takes the place of the `@word` being typed. */
  function insertMention(candidate: MentionCandidate): void {
    const mention = normalizeMention(candidate);
    if (!mention) return;
    caret.insertNodesAtCaret(chipNodes([mention]), caret.atQueryFromCaret()?.range);
    emitDoc();
    focus();
  }

  return {
    caret,
    chipTip,
    hideTip,
    getDocument,
    setDocument,
    followHost,
    emitDoc,
    focus,
    removeInlineChip,
    insertMention,
  };
}
