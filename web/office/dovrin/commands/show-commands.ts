/*
 * Registers the commands that start the show, from the beginning, from the current slide or to
 * rehearse, and the one that clears the slides' timings.
 */
import { cmd } from '../../suite/ui/commands.ts';
import { changeSheet } from '../model/changes.ts';
import type { Presentation } from '../model/presentation.ts';
import type { Show } from '../show/show.ts';
import { readTransition, withTime } from '../show/transition.ts';

export function addShowCommands(presentation: Presentation, show: Show): void {
  const enabled = () => presentation.deck.slides.length > 0;
  cmd('showFromStart', { label: 'From &Beginning', icon: 'slideshow', key: 'F5', enabled, run: () => show.start() });
  cmd('showFromCurrent', {
    label: 'From &Current Slide',
    icon: 'slideshow',
    key: 'Shift+F5',
    enabled,
    run: () => show.start({ fromCurrent: true }),
  });
  cmd('rehearse', {
    label: '&Rehearse Timings',
    icon: 'rehearse',
    enabled: () => enabled() && !presentation.readOnly,
    run: () => show.start({ rehearse: true }),
  });
  cmd('clearTimings', {
    label: 'C&lear Timings',
    enabled: () => {
      const { readOnly, deck } = presentation;
      // A time of 0 counts too, as only undefined means that there is none.
      return !readOnly && deck.slides.some((slide) => readTransition(slide.content().transition)?.after !== undefined);
    },
    // Each step builds on the deck from the step before, so all slides are cleared in a single
    // change. Slides without a time are skipped.
    run: () =>
      presentation.change('Clear Timings', (deck) =>
        deck.slides.reduce((changed, { key, content }) => {
          const { transition: old } = content();
          if (readTransition(old)?.after === undefined) return changed;
          return changeSheet(changed, key, ({ transition: _, ...sheet }) => {
            // Takes the time out of the transition; if that leaves nothing, the sheet goes without
            // the key.
            const transition = withTime(old, null);
            return { ...sheet, ...(transition && { transition }) };
          });
        }, deck),
      ),
  });
}
