/*
 * Registers the help commands and the pane for getting started, and lists the commands for the
 * menu and the ribbon. One list of topics and one HelpWindow serve both the pane and the help
 * command, so each of them leads to the same open window.
 */
import type { BarMenu, RibbonGroup } from '../contract.ts';
import { APP_NAME } from '../core/page-identity.ts';
import { N } from '../page/i18n.ts';
import { about } from '../ui/about.ts';
import { cmd } from '../ui/commands.ts';
import type { TaskPanes } from '../ui/task-panes.ts';
import { GETTING_STARTED, gettingStartedPane } from './getting-started.ts';
import { HelpWindow } from './help-window.ts';
import { openKeyboardGuide } from './keyboard-guide.ts';
import { type AppHelp, TOPICS } from './topics.ts';

export const HELP_MENU: BarMenu = {
  label: '&Help',
  items: ['help', 'gettingStarted', 'keyboardHelp', '-', 'about'],
};
export const HELP_GROUP: RibbonGroup = { label: 'Help', items: ['help', 'gettingStarted', 'keyboardHelp'] };

/** The commands of the Help menu. What the app tells of itself comes first. */
export function addHelpCommands(panes: TaskPanes, { about: sentence, topics: own, keys }: AppHelp): void {
  // window.parent is the window itself only outside a frame, so inside one the topics marked
  // ownWindow are dropped. The app's own topics come first, which also puts them first in the
  // pane.
  const topics = [...own, ...TOPICS].filter(({ ownWindow }) => !ownWindow || window.parent === window);
  const help = new HelpWindow(`${APP_NAME} Help`, topics);
  panes.register(gettingStartedPane(help, topics));
  cmd('help', { label: `${APP_NAME} &Help`, icon: 'help', key: 'F1', run: () => help.open() });
  cmd('gettingStarted', {
    label: '&Getting Started',
    icon: 'taskpane',
    keys: 'welcome',
    run: () => panes.show(GETTING_STARTED),
  });
  cmd('keyboardHelp', { label: '&Keyboard Shortcuts', icon: 'keyboard', run: () => openKeyboardGuide(keys) });
  cmd('about', { label: `&About ${APP_NAME}`, run: () => about({ name: APP_NAME, text: [N(sentence)] }) });
}
