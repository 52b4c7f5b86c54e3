/*
 * Walks forward through a document's misspelt words and asks about each in a dialog. One shared
 * `place` marks how far the check has come: `next` searches on from it, `change` moves it past a
 * replacement, and `go` joins the two for whatever the user chooses. The passages are fetched anew
 * for each search, because replacements alter texts and offsets. The closing message appears when
 * the end is reached, not when the dialog is closed early.
 */
import { isComposing } from '../../../widgets/composing.ts';
import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { dialog } from '../ui/dialog.ts';
import { button, field } from '../ui/fields.ts';
import { msg } from '../ui/message.ts';
import { lex } from './lexicon.ts';
import { spell } from './spelling.ts';
import { type Misspelling, misspellings } from './words.ts';

/** A stretch of a document's text, as a paragraph or a cell. */
export interface Passage {
  text: string;
  localeAt?: (offset: number) => string | undefined;
  show: (start: number, end: number) => void;
  /** One step that can be undone. */
  replace: (start: number, end: number, text: string) => void;
}

interface Place {
  passage: number;
  offset: number;
}

/** How much of the text around a word the dialog shows. */
const CONTEXT = 60;

type Found = Misspelling & { index: number; passage: Passage };

function nextFrom(passages: readonly Passage[], { passage: first, offset }: Place): Found | undefined {
  for (const [i, passage] of passages.slice(first).entries()) {
    for (const misspelling of misspellings(passage.text, passage.localeAt)) {
      // The offset counts only in the first passage looked at. From passage 2, offset 10, a slip
      // at 4 in passage 2 is skipped, but one at 4 in passage 3 is found.
      if (i > 0 || misspelling.start >= offset) return { ...misspelling, index: first + i, passage };
    }
  }
  return undefined;
}

/** Waits for the lists that the texts need, so that nothing passes for want of one. */
async function loadLists(passages: readonly Passage[]): Promise<void> {
  // Runs the search only for its lookups and drops the result. `okWord` accepts words whose list
  // is missing, so the lists must be there before the real search.
  for (const { text, localeAt } of passages) Array.from(misspellings(text, localeAt));
  await Promise.all(Object.values(lex.loading));
}

/** Goes through the words of a document that are spelt wrongly, and asks about each. */
export async function checkSpelling(passages: () => readonly Passage[]): Promise<void> {
  await loadLists(passages());
  let place: Place = { passage: 0, offset: 0 };
  const always = new Map<string, string>();

  function next(): Found | undefined {
    for (let found = nextFrom(passages(), place); found; found = nextFrom(passages(), place)) {
      const known = always.get(found.word);
      if (known === undefined) return found;
      change(found, known);
    }
    return undefined;
  }

  function change({ passage, start, end, index }: Found, text: string): void {
    passage.replace(start, end, text);
    // Skips the new text, so a replacement that is itself misspelt cannot be found again without
    // end. Putting `their` for `teh` at 10 moves the place to 15, not to the old end, 13.
    place = { passage: index, offset: start + text.length };
  }

  const first = next();
  if (!first) {
    await msg('The spelling check is complete.');
    return;
  }
  await ask(first);

  async function ask(begin: Found): Promise<void> {
    let found = begin;
    const context = h('p', { class: 'spell-context', translate: 'no' });
    const to = h('input', { type: 'text', class: 'wide', spellcheck: 'false' });
    const list = h('select', { size: 6, class: 'wide', translate: 'no', 'aria-label': 'Suggestions' });
    list.addEventListener('change', () => {
      to.value = list.value;
    });
    list.addEventListener('dblclick', () => go(() => change(found, to.value)));

    function show(): void {
      const { passage, word, start, end } = found;
      passage.show(start, end);
      // A negative start would make `slice` count from the end of the text, so a word at 20 takes
      // its context from 0, not from -40.
      const before = passage.text.slice(Math.max(0, start - CONTEXT), start);
      context.replaceChildren(before, h('mark', { translate: 'no' }, word), passage.text.slice(end, end + CONTEXT));
      const suggestions = spell.suggest(word, found.list);
      list.replaceChildren(...suggestions.map((text) => h('option', { translate: 'no', value: text }, text)));
      list.selectedIndex = suggestions.length > 0 ? 0 : -1;
      to.value = suggestions[0] ?? word;
      to.focus();
      to.select();
    }

    /** Does what was chosen for this word, and shows the next one. */
    function go(work: () => void): void {
      // Set before the work, so that ignoring a word also moves on; `change` then overwrites it,
      // as the length may differ.
      place = { passage: found.index, offset: found.end };
      work();
      const following = next();
      if (following) {
        found = following;
        show();
      } else handle.close('done');
    }

    const row = (...buttons: HTMLElement[]) => h('div', { class: 'spell-row' }, buttons);
    const handle = dialog({
      title: 'Spelling',
      width: 460,
      body: h(
        'div',
        null,
        context,
        field('Change &to:', to),
        list,
        row(
          button('&Change', () => go(() => change(found, to.value)), { class: 'btn primary' }),
          button('Change A&ll', () =>
            go(() => {
              // Keyed by the exact spelling, so `Teh` and `teh` are settled separately. `next`
              // applies it to later places only.
              always.set(found.word, to.value);
              change(found, to.value);
            }),
          ),
        ),
        row(
          button('&Ignore', () => go(() => {})),
          button('I&gnore All', () =>
            go(() => {
              spell.ignoreAll(found.word);
              // `ignoreAll` does not ask for this itself, while `addWord` does through
              // `reloadCustom`.
              spell.refreshSoon();
            }),
          ),
          button('&Add to Dictionary', () => go(() => spell.addWord(found.word))),
        ),
      ),
      focus: to,
      buttons: [{ label: 'Close', cancel: true }],
    });
    show();
    to.addEventListener('keydown', (event) => {
      // An Enter that only confirms text being composed must not change the word.
      if (event.key !== 'Enter' || isComposing(event)) return;
      event.preventDefault();
      event.stopPropagation();
      go(() => change(found, to.value));
    });
    if ((await handle.done) === 'done') await msg(t('The spelling check is complete.'));
  }
}
