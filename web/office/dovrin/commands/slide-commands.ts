/*
 * Changes the deck's slides by command (new, duplicate, delete, cut, copy, paste, hide) and builds
 * menu rows for the layouts. Each change hands presentation.change a function from one deck to the
 * next. Those that add or remove slides then set the pane's selection, from which the next command
 * starts. Cut and copy fill the module's clipboard; paste reads it, or asks other windows, which
 * answer from theirs.
 */
import type { MenuItem } from '../../suite/contract.ts';
import { t } from '../../suite/page/i18n.ts';
import { cmd } from '../../suite/ui/commands.ts';
import { changeSheet } from '../model/changes.ts';
import type { Deck, Layout, Slide } from '../model/deck.ts';
import { layoutOf, masterOf } from '../model/deck.ts';
import type { Presentation } from '../model/presentation.ts';
import { adopted, copyOfSlide, insertSlides, neighbourOf, newSlide, removeSlides } from '../model/slides.ts';
import { OtherPresentations } from '../slide/other-presentations.ts';
import { titleOf } from '../slide/prompts.ts';
import type { SlidesPane } from '../slide/slides-pane.ts';

/** Slides that were cut or copied, in this window. Others ask for them by their token or their text. */
let clipboard: { slides: readonly Slide[]; deck: Deck; token: string; text: string } | null = null;

/** What follows a slide: after a title slide comes content, and otherwise more of the same. */
function nextLayout(deck: Deck, slide: Slide | undefined): Layout | undefined {
  const current = slide && layoutOf(deck, slide);
  // Only layouts of the same master are candidates, so a new slide keeps the design around it.
  // Without a current layout, the master of the deck's first layout counts.
  const siblings = deck.layouts.filter(({ master }) => master === (current?.master ?? deck.layouts[0]?.master));
  const isOpening = !current || current.type === 'title' || current.type === 'secHead';
  // After a "title" slide this gives the master's "obj" layout, or else its second or first one. A
  // deck without layouts gives undefined, and add then does nothing.
  return isOpening ? (siblings.find(({ type }) => type === 'obj') ?? siblings[1] ?? siblings[0]) : current;
}

/** What stands for copied slides on the system's clipboard. */
export interface SlideCopy {
  token: string;
  text: string;
}

export const layoutLabel = ({ name }: Layout): string => t(name);

/** The layouts as rows of a menu, under their masters when there are several. */
export function layoutItems(deck: Deck, choose: (layout: Layout) => void, chosen?: Layout): MenuItem[] {
  return deck.masters.flatMap((master): MenuItem[] => {
    // masterOf falls back to the first master, so a layout whose master key fits none is still
    // listed there.
    const own = deck.layouts.filter((layout) => masterOf(deck, layout) === master);
    // A single & marks an access key, so one in a layout's name is doubled: "Text & Chart" becomes
    // "Text && Chart".
    const rows = own.map((layout): MenuItem => ({
      label: layoutLabel(layout).replaceAll('&', '&&'),
      raw: true,
      ...(chosen && { checked: () => layout === chosen, radio: true }),
      run: () => choose(layout),
    }));
    return deck.masters.length > 1 ? [{ heading: master.content().themeName }, ...rows] : rows;
  });
}

export function addSlideCommands(
  presentation: Presentation,
  pane: SlidesPane,
  write: (slides: readonly Slide[]) => Promise<Blob>,
): void {
  // Text is accepted as well as the token, as a paste that reads the system's clipboard as plain
  // text may know nothing else. Any other name gets null.
  const others = new OtherPresentations('slides', (name) =>
    clipboard && [clipboard.token, clipboard.text].includes(name) ? write(clipboard.slides) : null,
  );
  /** Gives what the system's clipboard has to hold for them. */
  function copy(): SlideCopy {
    const { deck } = presentation;
    const titles = pane.selected.map(({ content }) => titleOf(content().objects) || t('Slide'));
    // The deck is kept too, because a paste needs it to adopt the slides. Records are never
    // changed, so later edits don't reach what was copied.
    clipboard = { slides: pane.selected, deck, token: crypto.randomUUID(), text: titles.join('\n') };
    return clipboard;
  }

  const hasSlides = () => presentation.deck.slides.length > 0;
  const keysOf = (slides: readonly Slide[]) => new Set(slides.map(({ key }) => key));

  /** Puts slides behind the chosen ones, and shows the first of them. */
  function insert(label: string, slides: readonly Slide[]): void {
    const { deck, index } = presentation;
    const last = deck.slides.findLastIndex((slide) => pane.selected.includes(slide));
    // With the slides at 1 and 3 chosen, the new ones go to 4; with none chosen, right behind the
    // current index.
    const at = (last < 0 ? index : last) + 1;
    const [first] = slides;
    if (!first) return;
    presentation.change(label, (now) => insertSlides(now, slides, at), { focus: { slide: first.key, objects: [] } });
    pane.choose(slides.map(({ key }) => key));
  }

  function remove(label: string): void {
    // Keys and neighbour are taken while the slides are still in the deck, as the selection has to
    // move to that neighbour afterwards.
    const keys = keysOf(pane.selected);
    const focus = { slide: neighbourOf(presentation.deck, keys), objects: [] };
    presentation.change(label, (deck) => removeSlides(deck, keys), { focus });
    pane.choose([focus.slide]);
  }

  function add(layout = nextLayout(presentation.deck, presentation.slide)): void {
    if (layout) insert('New Slide', [newSlide(layout)]);
  }

  // The arrow function keeps arguments of run away from add, which would take the first for a
  // layout.
  cmd('newSlide', { label: '&New Slide', icon: 'newSlide', key: 'Ctrl+M', run: () => add() });
  cmd('newSlideFrom', { label: 'New Slide &From Layout', icon: 'newSlide', run: (layout) => add(layout as Layout) });
  cmd('duplicateSlide', {
    label: 'D&uplicate Slide',
    icon: 'duplicate',
    key: 'Ctrl+Shift+D',
    enabled: hasSlides,
    run: () => insert('Duplicate Slide', pane.selected.map(copyOfSlide)),
  });
  cmd('deleteSlide', { label: '&Delete Slide', icon: 'delete', enabled: hasSlides, run: () => remove('Delete Slide') });
  cmd('cutSlide', {
    label: 'Cu&t',
    icon: 'cut',
    enabled: hasSlides,
    run: () => {
      // Copying comes first, since remove moves the selection to the neighbour.
      const copied = copy();
      remove('Cut');
      return copied;
    },
  });
  cmd('copySlide', {
    label: '&Copy',
    icon: 'copy',
    enabled: hasSlides,
    run: copy,
  });
  cmd('pasteSlide', {
    label: '&Paste',
    icon: 'paste',
    enabled: () => !presentation.readOnly,
    run: async (from) => {
      // A refused read counts as empty, and then this window's own copy is pasted, if there is
      // one.
      const name = typeof from === 'string' ? from : await navigator.clipboard.readText().catch(() => '');
      const isOwn = !name || name === clipboard?.token || name === clipboard?.text;
      const own = isOwn ? clipboard : null;
      const deck = isOwn ? own?.deck : await others.ask(name);
      if (!deck) return;
      // Another window writes just its copied slides, so all slides of the deck it sends are
      // taken.
      const slides = own?.slides ?? deck.slides;
      insert(
        'Paste',
        slides.map((slide) => adopted(presentation.deck, slide, deck)),
      );
    },
  });
  cmd('hideSlide', {
    label: '&Hide Slide',
    icon: 'hideSlide',
    enabled: hasSlides,
    checked: () => presentation.slide?.content().hidden,
    run: () => {
      // The slide shown decides for all chosen ones: if it is hidden, all become visible,
      // otherwise all hidden. The flag is left out rather than set to false, as its type allows
      // only true.
      const isHidden = presentation.slide?.content().hidden;
      const slides = pane.selected;
      presentation.change('Hide Slide', (deck) =>
        slides.reduce(
          (changed, { key }) =>
            changeSheet(changed, key, ({ hidden: _, ...sheet }) => (isHidden ? sheet : { ...sheet, hidden: true })),
          deck,
        ),
      );
    },
  });
}
