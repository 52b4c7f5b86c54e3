/*
 * Connects an editor to the shared spelling tools. Paragraphs are offered as passages to the
 * proofing commands, and SpellingMarks works on the editor's drawn page. Both ways of correcting
 * end alike: select the wrong word, then insert the new text over it.
 */
import { SpellingMarks } from '../../suite/proofing/marks.ts';
import { addProofingCommands, proofingOptions } from '../../suite/proofing/proofing-commands.ts';
import type { Passage } from '../../suite/proofing/spelling-dialog.ts';
import type { Editor } from '../edit/editor.ts';
import { signsOf } from '../edit/moves.ts';
import { pointAtDom } from '../layout/points.ts';
import type { Paragraph } from '../model/blocks.ts';
import { cascadeOf } from '../model/cascade.ts';
import { paragraphsIn } from '../model/places.ts';
import { splitRuns } from '../model/text.ts';
import type { WordApp } from '../word-app.ts';

function passageOf(editor: Editor, p: Paragraph): Passage {
  const { key } = p;
  const select = (start: number, end: number) =>
    editor.select({ a: { key, o: start }, f: { key, o: end } }, { focus: false, reveals: true });
  return {
    text: signsOf(p),
    // The language comes from the first text run at or after the offset, with styles taken into
    // account; if no text follows, the result is undefined.
    localeAt: (offset) => {
      const [item] = splitRuns(p.runs, offset, { marks: 'after' })[1].filter(({ t }) => t === 'text');
      return item && cascadeOf(editor.doc).run(p, item).lang;
    },
    show: select,
    replace: (start, end, text) => {
      select(start, end);
      editor.insertTextAt(text, 'Spelling');
    },
  };
}

/** Spelling and corrections. Gives the marks, for the menu of a marked word. */
export function addSpellingCommands(app: WordApp, editor: Editor): SpellingMarks {
  proofingOptions.load(app.opts);
  // A function, so each call reads the document as it is then.
  const passages = () => Array.from(paragraphsIn(editor.doc.main.blocks), (p) => passageOf(editor, p));
  addProofingCommands(passages, () => !editor.readOnly);
  return new SpellingMarks({
    root: editor.view.root,
    paragraphs: '.wp',
    isOn: () => app.opts.spell && !editor.readOnly,
    replace: ({ startContainer, startOffset, endContainer, endOffset }, text) => {
      // Page positions must become document points first; if either has none, nothing is replaced.
      const [a, f] = [pointAtDom(startContainer, startOffset), pointAtDom(endContainer, endOffset)];
      if (!a || !f) return;
      editor.select({ a, f });
      editor.insertTextAt(text, 'Spelling');
    },
  });
}
