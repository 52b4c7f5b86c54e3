import { autocorrect } from '../../suite/proofing/autocorrect.ts';
import { paragraphOf } from '../model/places.ts';
import { plen } from '../model/text.ts';
import type { Editor } from './editor.ts';
import { signsOf } from './moves.ts';
import { revisionNow } from './reviewer.ts';
import { replaceText } from './text-changes.ts';

/**
 * Puts the word right behind which something was typed, `length` signs of which are in the text already. It is a step of
 * its own: undoing it leaves what was typed.
 */
export function correctTyped(editor: Editor, typed: string, length = typed.length): void {
  const p = editor.curPara();
  const caret = editor.selection?.f.o ?? 0;
  const end = caret - length;
  if (!p || end <= 0) return;
  const correction = autocorrect.after(signsOf(p).slice(0, end), typed, editor.curRun().lang);
  if (!correction) return;
  editor.edit('AutoCorrect', (doc) => {
    const revision = revisionNow(doc);
    const word = { a: { key: p.key, o: end - correction.length }, f: { key: p.key, o: end } };
    const { doc: corrected } = replaceText(doc, word, correction.text, revision ? { revision } : {});
    // What stands behind the caret stays as it is, whatever became of the word.
    const now = paragraphOf(corrected, p.key) ?? p;
    return { doc: corrected, at: { key: p.key, o: plen(now) - (plen(p) - caret) } };
  });
}
