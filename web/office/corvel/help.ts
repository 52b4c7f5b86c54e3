/*
 * Holds the app's help as plain data: a summary, topics with their texts, and a list of keys.
 * Nothing is computed here. A topic names its commands by plain strings, so these have to stay in
 * step with the commands they refer to.
 */
import type { AppHelp } from '../suite/help/topics.ts';

/**
 * The text of a topic is a list even where it has one entry. Each entry of keys is a pair, first
 * the keys to press and then what they do.
 */
export const HELP: AppHelp = {
  about: 'Corvel calculates, sorts and draws charts.',
  topics: [
    {
      title: 'Calculate with formulas',
      text: [
        'A formula begins with an equals sign. =SUM(B2:B9) adds up the cells from B2 to B9, and changes with them.',
        'While you write a formula, a click on a cell puts its name there.',
      ],
      commands: ['autoSum', 'editCell', 'fillDown', 'viewFormulas'],
    },
    {
      title: 'Sort and filter a list',
      text: ['Select a cell of the list. A filter hides the rows that you don’t need, and deletes nothing.'],
      commands: ['sort', 'autoFilter', 'clearFilter', 'insertTable'],
    },
    {
      title: 'Keep headings in view',
      text: ['Frozen rows and columns stay where they are while the rest of the sheet scrolls.'],
      commands: ['freezeTopRow', 'freezeFirstCol', 'freezePanes', 'unfreezePanes'],
    },
    {
      title: 'Draw a chart',
      text: ['Select the numbers together with their headings. The chart follows the cells when they change.'],
      commands: ['insertChart', 'editChart'],
    },
  ],
  keys: [
    ['Ctrl+Down', 'Go to the last cell with data'],
    ['Ctrl+PgDn', 'Go to the next sheet'],
    ['Ctrl+Space', 'Select the whole column'],
    ['Shift+Space', 'Select the whole row'],
  ],
};
