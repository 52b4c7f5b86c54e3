/*
 * Connects the text on the slides to the shared spelling tools in two ways. One lists paragraphs
 * as passages that can show and replace a part of themselves; the other replaces marked words in
 * the editor through the browser's selection. Both insert corrections through the editor's text.
 */
import { paragraphText, propsAt } from '../../suite/drawing/text/changes.ts';
import { SpellingMarks } from '../../suite/proofing/marks.ts';
import { addProofingCommands, proofingOptions } from '../../suite/proofing/proofing-commands.ts';
import type { Passage } from '../../suite/proofing/spelling-dialog.ts';
import type { Presentation } from '../model/presentation.ts';
import { textsOf } from '../model/text-places.ts';
import type { SlideApp } from '../slide-app.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';

/** Every paragraph of the slides, in reading order. */
function passagesOf({ deck }: Presentation, editor: SlideEditor, showEditor: () => void): Passage[] {
  return deck.slides.flatMap(({ content }, slide) =>
    Array.from(textsOf(content().objects)).flatMap(({ id, cell, text }) =>
      text.paragraphs.map((paragraph, p): Passage => {
        // The order matters: the editor has to be in view and on the right slide before the text
        // there is opened with the range selected.
        const show = (start: number, end: number) => {
          showEditor();
          editor.goto(slide);
          editor.editText(id, null, { cell: cell ?? null, sel: { p0: p, o0: start, p1: p, o1: end } });
        };
        return {
          text: paragraphText(paragraph),
          // Asks one place further on, past the first character: for offset 4 it looks at 5.
          localeAt: (offset) => propsAt(paragraph, offset + 1).lang,
          show,
          replace: (start, end, by) => {
            // Selects the range first, so that the insertion replaces it.
            show(start, end);
            editor.text.insertText(by, 'Spelling');
          },
        };
      }),
    ),
  );
}

/** Spelling and corrections. Gives the marks, for the menu of a marked word. */
export function addSpellingCommands(app: SlideApp, presentation: Presentation, editor: SlideEditor): SpellingMarks {
  proofingOptions.load(app.opts);
  // A function, so that each call lists the paragraphs from the current deck.
  const passages = () => passagesOf(presentation, editor, () => app.setView('normal'));
  addProofingCommands(passages, () => !presentation.readOnly);
  return new SpellingMarks({
    root: editor.scroller,
    paragraphs: '.drawn-words > p',
    isOn: () => app.opts.spell && !presentation.readOnly,
    replace: ({ startContainer, startOffset, endContainer, endOffset }, text) => {
      // The selection must be set before the insertion, which takes no range of its own.
      document.getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset);
      if (editor.editing()) editor.text.insertText(text, 'Spelling');
    },
  });
}
