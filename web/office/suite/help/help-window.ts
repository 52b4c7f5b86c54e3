/*
 * Shows help in a modeless dialog, with a search field, a list of topics and an article.
 * HelpWindow keeps at most one dialog: open builds it if there is none, puts the query in the
 * field, runs find and then reads the topic, if one was given. find narrows the list and fills the
 * article with matching commands, the first matching topic or a note that nothing was found.
 * Closing the dialog drops it, so the next open starts afresh.
 */
import type { DialogHandle } from '../contract.ts';
import { h } from '../core/dom.ts';
import { t } from '../page/i18n.ts';
import { SEARCH_SYNONYMS } from '../search/synonyms.ts';
import { bestMatch, searchWords } from '../search/words.ts';
import { dialog } from '../ui/dialog.ts';
import { ui } from '../ui/toolkit.ts';
import { commandRow } from './command-row.ts';
import type { HelpTopic } from './topics.ts';

/** Whether each word of the query stands in the topic, in the page's language or in English. */
function fits({ title, text }: HelpTopic, query: readonly string[]): boolean {
  const words = [title, ...text].flatMap((part) => [...searchWords(t(part)), ...searchWords(part)]);
  // An empty query has no words, so every() is true and all topics fit.
  return query.every((word) => bestMatch(word, words, SEARCH_SYNONYMS.get(word) ?? []) > 0);
}

/**
 * The dialog's handle with the field and the functions that work on its elements, which open needs
 * from outside #show.
 */
interface Shown extends DialogHandle {
  search: HTMLInputElement;
  find: () => void;
  read: (topic: HelpTopic) => void;
}

/** The app's help, which stays open beside the document. */
export class HelpWindow {
  readonly #title: string;
  readonly #topics: readonly HelpTopic[];
  /**
   * Null while the dialog is closed.
   */
  #shown: Shown | null = null;

  constructor(title: string, topics: readonly HelpTopic[]) {
    this.#title = title;
    this.#topics = topics;
  }

  /** Begins with a topic, or with what is found for a query. */
  open({ topic, query = '' }: { topic?: HelpTopic; query?: string } = {}): void {
    this.#shown ??= this.#show();
    const { search, find, read } = this.#shown;
    search.value = query;
    // Comes before read, because find fills the article too and would replace the requested topic.
    find();
    if (topic) read(topic);
    search.focus();
  }

  #show(): Shown {
    const search = h('input', {
      type: 'search',
      class: 'wide',
      placeholder: 'Search Help',
      'aria-label': 'Search Help',
      oninput: () => find(),
    });
    const list = h('nav', { class: 'help-topics', 'aria-label': 'Topics' });
    const article = h('article', { class: 'help-text', tabindex: 0, 'aria-live': 'polite' });
    // The buttons are made once and keyed by topic. find puts the matching ones back in their
    // first order, and show marks the current one.
    const links = new Map(
      this.#topics.map((topic) => [
        topic,
        h('button', { type: 'button', class: 'tp-link', onclick: () => read(topic) }, topic.title),
      ]),
    );

    function show(chosen: HelpTopic | null, ...content: (Node | false)[]): void {
      for (const [topic, link] of links) link.setAttribute('aria-current', String(topic === chosen));
      article.replaceChildren(...content.filter((part) => part !== false));
      article.scrollTop = 0;
    }

    function read(topic: HelpTopic): void {
      const paragraphs = topic.text.map((paragraph) => h('p', null, paragraph));
      show(topic, h('h3', null, topic.title), ...paragraphs, ...ui.findCommands(topic.commands).map(commandRow));
    }

    function find(): void {
      const query = search.value.trim();
      const words = searchWords(query);
      const topics = [...links.keys()].filter((topic) => fits(topic, words));
      list.replaceChildren(...topics.flatMap((topic) => links.get(topic) ?? []));
      // A row runs its command by id, so a match without one could do nothing.
      const commands = ui.searchCommands(query).filter(({ id }) => id !== undefined);
      const [first] = topics;
      // Commands take the article ahead of topics; the topics that fit still stand in the list
      // beside it.
      if (commands.length > 0) show(null, h('h3', null, 'Commands'), ...commands.map(commandRow));
      else if (first) read(first);
      else show(null, h('p', { translate: 'no' }, t('Nothing in Help matches “{0}”.', query)));
    }

    const handle = dialog({
      title: this.#title,
      width: 620,
      modeless: true,
      focus: search,
      body: h('div', { class: 'help' }, search, h('div', { class: 'help-pages' }, list, article)),
      buttons: [{ label: 'Close', cancel: true }],
      onClose: () => {
        this.#shown = null;
      },
    });
    return { ...handle, search, find, read };
  }
}
