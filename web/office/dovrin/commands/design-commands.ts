/*
 * Gives slides their layout, design and background. Layout and background go to the slides chosen
 * in the pane, by key, while a design goes to the master behind the slide that shows. The layout
 * and design commands work in two rounds: run without an argument they open a menu, whose entries
 * run the same command again with the choice as its argument. Text being edited is ended before
 * the deck changes, and each change goes through presentation.change under a label.
 */
import type { MenuEntry } from '../../suite/contract.ts';
import { h } from '../../suite/core/dom.ts';
import type { Fill } from '../../suite/drawing/model.ts';
import { pickFiles } from '../../suite/files/pick.ts';
import { formats } from '../../suite/package/formats.ts';
import { cmd, exec } from '../../suite/ui/commands.ts';
import { dialog } from '../../suite/ui/dialog.ts';
import { openMenu } from '../../suite/ui/menus.ts';
import { adoptDesign } from '../model/adopted-design.ts';
import { type Layout, layoutOf, masterOf } from '../model/deck.ts';
import {
  applyDesign,
  type Design,
  designLabel,
  DESIGNS,
  setBackground,
  setMasterBackground,
} from '../model/designs.ts';
import { stackOf } from '../model/inheritance.ts';
import { setLayout } from '../model/layouts.ts';
import type { Presentation } from '../model/presentation.ts';
import { openPresentation } from '../open-file.ts';
import type { SlideEditor } from '../slide/slide-editor.ts';
import type { SlidesPane } from '../slide/slides-pane.ts';
import { fillField } from './look-fields.ts';
import { layoutItems } from './slide-commands.ts';

/** The layouts to give the chosen slides. */
export function layoutChoices({ deck, slide }: Presentation): MenuEntry[] {
  // Picking an entry runs slideLayout with that layout. The current slide's own layout is passed
  // along as the third argument, and without a slide the list is empty.
  return slide ? layoutItems(deck, (layout) => exec('slideLayout', layout), layoutOf(deck, slide)) : [];
}

/**
 * Calling join without an argument puts commas between the extensions, the form in which a file
 * input takes its accepted types.
 */
const PRESENTATIONS = Object.values(formats)
  .filter(({ family }) => family === 'presentationml')
  .map(({ ext }) => `.${ext}`)
  .join();

/** A design's ground with its first colours on it. */
function sample({ colors, colorMap }: Design): string {
  // Three bars at x 3, 7 and 11, each 3 wide, leave gaps of 1 between them. The text colour goes
  // through the design's colour map, while the accents are looked up directly.
  const shown = [colorMap.tx1, 'accent1', 'accent2'].map(
    (name, i) => `<rect x="${3 + i * 4}" y="4" width="3" height="8" fill="${colors[name]}"/>`,
  );
  // The half-unit offsets put the one-unit outline on whole pixels: a left edge at 0.5 is drawn
  // from 0 to 1. The outline's grey is half transparent, so it shows on light and dark grounds
  // alike.
  return `<svg width="16" height="16" viewBox="0 0 16 16" aria-hidden="true"><rect x=".5" y="1.5" width="15" height="13" fill="${colors[colorMap.bg1]}" stroke="#8888"/>${shown.join('')}</svg>`;
}

export const designItems = (): MenuEntry[] => [
  ...DESIGNS.map((design): MenuEntry => {
    return { label: designLabel(design.name), html: sample(design), cmd: 'applyDesign', arg: design };
  }),
  '-',
  'designFromFile',
];

/** Lets the user choose when a command was found by its name, and not in a list of what it can be given. */
const offer = (choices: MenuEntry[]) => openMenu(choices, { x: innerWidth / 2 - 100, y: innerHeight / 4 });

/** Commands for what lies behind the objects of slides. */
export function addDesignCommands(presentation: Presentation, pane: SlidesPane, editor: SlideEditor): void {
  const enabled = () => !presentation.readOnly && presentation.slide !== undefined;
  // Read afresh at each use, since the selection in the pane can change between two commands and
  // while a dialog is open.
  const chosenKeys = () => new Set(pane.selected.map(({ key }) => key));
  const master = () => {
    const { deck, slide } = presentation;
    return slide && masterOf(deck, layoutOf(deck, slide));
  };

  cmd('slideLayout', {
    label: '&Layout',
    enabled,
    run: (layout) => {
      editor.endText();
      if (!layout) return void offer(layoutChoices(presentation));
      presentation.change('Layout', (deck) => setLayout(deck, chosenKeys(), layout as Layout));
    },
  });
  cmd('applyDesign', {
    label: 'Desi&gn',
    enabled,
    run: (design) => {
      editor.endText();
      if (!design) return void offer(designItems());
      const own = master();
      // A design belongs to a master, so every slide that is built on this one is affected,
      // whether it is chosen in the pane or not.
      if (own) presentation.change('Design', (deck) => applyDesign(deck, own, design as Design));
    },
  });
  cmd('designFromFile', {
    label: 'From Another &Presentation...',
    icon: 'open',
    enabled,
    run: async () => {
      // When no file is picked, `file` is undefined and so is `from`, and the deck stays as it is.
      // Text editing goes on until the other presentation has been opened.
      const [file] = await pickFiles(PRESENTATIONS);
      const from = file && (await openPresentation(file));
      if (!from) return;
      editor.endText();
      presentation.change('Design', (deck) => adoptDesign(deck, from.deck));
    },
  });
  cmd('background', { label: '&Background...', icon: 'background', enabled, run: openBackground });

  function openBackground(): void {
    const { deck, slide } = presentation;
    const own = master();
    if (!slide || !own) return;
    editor.endText();
    const { layout, master: behind } = stackOf(deck, slide);
    // The nearest background wins: the slide's own, else its layout's, else its master's. The
    // search stops at the first background there is, even if that one has no fill.
    const shown = (slide.content().background ?? layout?.content().background ?? behind?.background)?.fill;
    const fill = fillField(shown);
    // Makes a click handler out of a change. If the field wasn't touched, the fill that shows is
    // used, so "Apply to All" can spread the current slide's background without a new choice. With
    // neither there is nothing to apply.
    const apply = (change: (chosen: Fill) => typeof deck) => () => {
      const chosen = fill.chosen() ?? shown;
      if (chosen) presentation.change('Background', () => change(chosen));
    };
    dialog({
      title: 'Background',
      width: 420,
      body: h('div', null, fill.element),
      buttons: [
        { label: 'Apply to A&ll', onClick: apply((chosen) => setMasterBackground(presentation.deck, own, chosen)) },
        {
          label: '&Apply',
          primary: true,
          onClick: apply((chosen) => setBackground(presentation.deck, chosenKeys(), chosen)),
        },
        {
          label: '&Reset',
          // Null instead of a fill takes away the background of the chosen slides, where Apply
          // would set one.
          onClick: () => presentation.change('Background', (now) => setBackground(now, chosenKeys(), null)),
        },
        { label: 'Cancel', cancel: true },
      ],
    });
  }
}
