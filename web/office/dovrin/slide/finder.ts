/*
 * Steps through the matches in a deck by turning each into a text selection in the slide editor,
 * which is also where the next search starts. Callers hold the search from `prepareFind` as a
 * plain object and must pass that same kind back, since it is cast unchecked. A single replacement
 * goes through the text editor, replacing all through one change of the deck.
 */
import type { SlideFindOptions } from '../../suite/contract/dovrin.ts';
import { nextMatch, type Query, replaceEverywhere } from '../model/find.ts';
import type { Presentation } from '../model/presentation.ts';
import type { TextPlace } from '../model/text-places.ts';
import type { SlideEditor } from './slide-editor.ts';

interface Search extends Query {
  with: string;
}

/** Finds and replaces text in all slides, showing each match selected where it stands. */
export class Finder {
  private readonly presentation: Presentation;
  private readonly editor: SlideEditor;
  private readonly showEditor: () => void;

  constructor(presentation: Presentation, editor: SlideEditor, showEditor: () => void) {
    this.presentation = presentation;
    this.editor = editor;
    this.showEditor = showEditor;
  }

  prepareFind({ what, matchCase = false, whole = false, ...options }: SlideFindOptions): Search {
    return { what, with: options.with ?? '', matchCase, whole };
  }

  /** Selects the next match behind the caret. False when there is none anywhere. */
  findNext(search: object): boolean {
    const { text } = this.editor;
    const [target, selection] = [text.target(), text.getSel()];
    const place: TextPlace | undefined = target
      ? { id: target.object.id, ...(target.cell && { cell: [...target.cell] }) }
      : undefined;
    // Without a caret in a text, the search has only the current slide to start from.
    const at = place && selection ? { ...place, selection } : undefined;
    const match = nextMatch(this.presentation.deck, search as Search, {
      slide: this.presentation.index,
      ...(at && { at }),
    });
    if (!match) return false;
    this.showEditor();
    // The slide has to change first: going to another one ends any text editing, so a selection
    // made before would be lost.
    this.editor.goto(match.slide);
    this.editor.editText(match.id, null, { cell: match.cell ?? null, sel: match.selection });
    return true;
  }

  /** Replaces the selected match, and goes on to the next. */
  findReplaceOne(search: object): boolean {
    const { what, matchCase, with: by } = search as Search;
    const selected = this.editor.text.selectedText();
    // Only a selection that equals the search text is replaced, so the first call may just find
    // one. The result tells of the next match, not of a replacement.
    const isMatch = matchCase ? selected === what : selected.toLowerCase() === what.toLowerCase();
    if (selected && isMatch) this.editor.text.insertText(by, 'Replace');
    return this.findNext(search);
  }

  findReplaceAll(search: object): number {
    const query = search as Search;
    this.editor.endText();
    let count = 0;
    this.presentation.change('Replace All', (deck) => {
      const replaced = replaceEverywhere(deck, query, query.with);
      // The count leaves the callback this way, so `change` has to run it before returning.
      ({ count } = replaced);
      return replaced.deck;
    });
    return count;
  }
}
