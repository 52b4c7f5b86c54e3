/*
 * Holds the texts of the app's help as plain data: topics with related commands, and keys with
 * what they do.
 */
import type { AppHelp } from '../suite/help/topics.ts';

/**
 * Commands are named by the ids under which they are registered, such as "newSlide" and
 * "viewSorter". Whoever renames one there has to rename it here, as these are plain strings that
 * the code here doesn't check against the registered commands.
 */
export const HELP: AppHelp = {
  about: 'Dovrin makes presentations, and shows them.',
  topics: [
    {
      title: 'Add and arrange slides',
      text: [
        'A slide’s layout gives it places for a title, text and pictures.',
        'Drag slides in the pane at the side to put them in another order.',
      ],
      commands: ['newSlide', 'duplicateSlide', 'hideSlide', 'viewSorter'],
    },
    {
      title: 'Give the presentation',
      text: [
        'A click or the space bar goes on, Backspace goes back, and Esc ends the show. A number and Enter go to that slide.',
        'The field below each slide is for what you want to say. The audience doesn’t see it.',
      ],
      commands: ['showFromStart', 'showFromCurrent', 'rehearse'],
    },
    {
      title: 'Arrange objects',
      text: [
        'Select several objects by dragging a frame around them. They can then be aligned, grouped and moved together.',
      ],
      commands: ['group', 'objectsLeft', 'distributeAcross', 'bringToFront'],
    },
  ],
  keys: [
    ['Tab', 'Select the next object'],
    ['F2', 'Write into the selected object'],
    ['F6', 'Go to the next part of the window'],
  ],
};
