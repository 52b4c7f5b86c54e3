/*
 * Listens to what the browser is about to write, refuses it, and makes the matching edit through
 * `typing`, `editor` or a command. Input methods are the exception: their text goes into the page
 * first, and is read back and written to the document when the composition ends. `composition`
 * links the two ways, for while it is set, `beforeinput` lets everything through.
 */
import { exec } from '../../suite/ui/commands.ts';
import { pointAtDom } from '../layout/points.ts';
import type { Selection } from '../model/places.ts';
import { correctTyped } from './autocorrect.ts';
import { Composition } from './composition.ts';
import type { Editor } from './editor.ts';
import type { Typing } from './typing.ts';

const COMMANDS: Record<string, string> = {
  historyUndo: 'undo',
  historyRedo: 'redo',
  formatBold: 'bold',
  formatItalic: 'italic',
  formatUnderline: 'underline',
  formatStrikeThrough: 'strike',
  formatSuperscript: 'superscript',
  formatSubscript: 'subscript',
};

/** How far one press deletes. */
const DELETIONS: Record<string, readonly [direction: 1 | -1, unit: 'letter' | 'word' | 'line']> = {
  deleteContentBackward: [-1, 'letter'],
  deleteContentForward: [1, 'letter'],
  deleteWordBackward: [-1, 'word'],
  deleteWordForward: [1, 'word'],
  deleteSoftLineBackward: [-1, 'line'],
  deleteSoftLineForward: [1, 'line'],
  deleteHardLineBackward: [-1, 'line'],
  deleteHardLineForward: [1, 'line'],
};

/** Turns what the keyboard writes into edits. The page shows the document, so a change is made there first. */
export function startInput(editor: Editor, typing: Typing, toLineEnd: (direction: 1 | -1) => void): void {
  const { root } = editor.view;
  let composition: Composition | null = null;

  /** The stretch that the browser means to replace, as a corrected word. */
  const target = (event: InputEvent): Selection | null => {
    // Only the first range is used. Null if either of its ends has no place in the document.
    const [range] = event.getTargetRanges();
    const a = range && pointAtDom(range.startContainer, range.startOffset);
    const f = range && pointAtDom(range.endContainer, range.endOffset);
    return a && f ? { a, f } : null;
  };

  root.addEventListener('beforeinput', (event) => {
    const { inputType, data } = event;
    // What an input method writes can't be refused, and is read back.
    if (inputType === 'insertCompositionText' || composition) return;
    // Refused before the kind is looked at, so input that no branch below handles changes nothing.
    event.preventDefault();
    const deletion = DELETIONS[inputType];
    const command = COMMANDS[inputType];
    if (command) exec(command);
    else if (deletion) {
      const [direction, unit] = deletion;
      if (unit !== 'line') typing.delete(direction, unit);
      else {
        // The order matters: `toLineEnd` has to run first, as the deletion is then called without
        // a unit.
        toLineEnd(direction);
        typing.delete(direction);
      }
    } else if (inputType === 'insertParagraph') {
      // A word ended by a new paragraph is corrected before the break, but one ended by a typed
      // letter after that letter is in.
      correctTyped(editor, '\n', 0);
      typing.breakParagraph();
    } else if (inputType === 'insertLineBreak') editor.insert('Typing', (look) => [{ t: 'br', type: 'line', ...look }]);
    else if (inputType === 'insertText' && data) {
      typing.type(data);
      correctTyped(editor, data);
    } else if (inputType === 'insertReplacementText') {
      const place = target(event);
      const text = data ?? event.dataTransfer?.getData('text/plain');
      if (!place || !text) return;
      editor.select(place);
      typing.type(text);
    }
  });

  root.addEventListener('compositionstart', () => {
    if (editor.readOnly) return;
    typing.beginComposition();
    const { anchorNode } = document.getSelection() ?? {};
    const element = anchorNode instanceof Element ? anchorNode : anchorNode?.parentElement;
    const paragraph = element?.closest<HTMLElement>('.wp');
    // Without a paragraph, `composition` stays null, and the end of the composition is ignored.
    if (!paragraph) return;
    composition = new Composition(paragraph);
    editor.isComposing = true;
  });

  root.addEventListener('compositionend', () => {
    const written = composition;
    if (!written) return;
    // Cleared first, so that `beforeinput` handles input again whichever way this function is
    // left.
    composition = null;
    // The last letters arrive in the page together with this event.
    const result = written.result();
    editor.isComposing = false;
    // The text was read above, because redrawing replaces what the browser wrote. This happens
    // even when nothing is written back.
    editor.view.redraw(written.paragraph);
    if (!result || editor.readOnly) {
      editor.show();
      return;
    }
    typing.writeBack({ a: result.from, f: result.to }, result.text);
  });
}
