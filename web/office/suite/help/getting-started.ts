/*
 * Builds the task pane with the first steps: links that open or create a document, a search field
 * and a few help topics. The field and the topics lead into the help window that is passed in,
 * while the other links run commands by their id. Each render builds the content anew and replaces
 * what the element held.
 */
import type { TaskPane } from '../contract.ts';
import { h } from '../core/dom.ts';
import { recentLinks } from '../page/recent/recovery.ts';
import { N } from '../page/i18n.ts';
import { isComposing } from '../../../widgets/composing.ts';
import { cmds, exec } from '../ui/commands.ts';
import { labelText } from '../ui/labels.ts';
import { paneLink } from '../ui/task-panes.ts';
import type { HelpWindow } from './help-window.ts';
import type { HelpTopic } from './topics.ts';

export const GETTING_STARTED = 'getting-started';

/**
 * The topics are cut to the first ones, so their order decides which are shown.
 */
const SHOWN_TOPICS = 5;

/** What to begin with: documents, old and new, and the first questions. */
export function gettingStartedPane(help: HelpWindow, topics: readonly HelpTopic[]): TaskPane {
  // A command that isn't registered still gets a link, with its bare id as the label.
  const commandLink = (id: string) =>
    paneLink(cmds[id]?.icon ?? '', labelText(cmds[id]?.label ?? id), () => void exec(id));
  const section = (title: string, ...content: HTMLElement[]) =>
    h('section', { class: 'tp-sec' }, h('div', { class: 'tp-h' }, title), content);

  function render(element: HTMLElement): void {
    const search = h('input', { type: 'search', id: 'gs-search', class: 'wide', placeholder: 'Search Help' });
    search.setAttribute('aria-label', search.placeholder);
    search.addEventListener('keydown', (event) => {
      // Keeps what is typed here from key listeners on the elements around the field.
      event.stopPropagation();
      // An Enter that only confirms text in an input method must not open the help.
      if (event.key === 'Enter' && !isComposing(event)) help.open({ query: search.value });
    });
    element.replaceChildren(
      h('div', { class: 'tp-sec' }, search),
      section(N('Open'), recentLinks(), commandLink('open')),
      section(N('New'), commandLink('newFile')),
      section(
        N('Help'),
        ...topics
          .slice(0, SHOWN_TOPICS)
          .map((topic) => paneLink('help', labelText(topic.title), () => help.open({ topic }))),
        commandLink('keyboardHelp'),
      ),
    );
  }
  return { id: GETTING_STARTED, title: N('Getting Started'), render };
}
