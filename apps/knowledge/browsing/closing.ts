import { shallowRef } from 'vue';
import { createQueue } from '../data/queue.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import { isUnsaved } from '../documents/editor-api.ts';
import type { OpenDocuments } from '../documents/open-documents.ts';
import type { OpenedDocument } from '../documents/opened-document.ts';
import type { OfficeKeeper } from '../drafts/office-keeper.ts';
import { isTabUnsaved } from './keepers/unsaved.ts';
import type { Opening } from './opening.ts';
import { neighbours } from './rules/tabs.ts';
import type { Tabs } from './stores/tabs.ts';

/** As long as the tab strip takes to close the gap. */
const CLOSING_MS = 160;

export type Closing = ReturnType<typeof createClosing>;
export type ClosedTabs = 'left' | 'right' | 'others' | 'all';

interface Context {
  tabs: Tabs;
  documents: OpenDocuments;
  opening: Pick<Opening, 'go' | 'arrived' | 'loadFirst' | 'closeUntabbed'>;
  officeKeeper: Pick<OfficeKeeper, 'adopt'>;
  /** The title bar shows the tabs, which has no gap to close. */
  isInTitle(): boolean;
  /** Asks about unsaved work, and sees to it. False when the documents have to stay. */
  settle(leaving: readonly OpenedDocument[]): Promise<boolean>;
}

export function createClosing({ tabs, documents, opening, officeKeeper, isInTitle, settle }: Context) {
  const closingTabKey = shallowRef('');
  const enqueue = createQueue();

  const tabUnsaved = (tab: DocumentTab) => isTabUnsaved(documents, tab);

  async function documentOf({ key, kbId, id, unsaved }: DocumentTab): Promise<OpenedDocument[]> {
    const opened = documents.at(key);
    if (opened) return [opened];
    // A draft that came back has to be read before it can be saved.
    const open = unsaved && id ? await documents.load(kbId, id) : null;
    if (!open) return [];
    const document = open();
    await officeKeeper.adopt(document);
    return [document];
  }

  /** Asks what is to become of the unsaved work in these tabs, all at once. False when the user wants to stay. */
  async function confirmCloseDocs(leaving: readonly DocumentTab[] = tabs.openTabs.value): Promise<boolean> {
    const opened = await Promise.all(leaving.map(documentOf));
    return settle(opened.flat());
  }

  const openedDocuments = () => tabs.openTabs.value.flatMap(({ key }) => documents.at(key) ?? []);

  /** The same for a base that was deleted, from which nothing more can be read. */
  function confirmLeaveGone(): Promise<boolean> {
    const opened = openedDocuments();
    for (const document of opened) document.isGone = true;
    return settle(opened);
  }

  async function closeNow(keys: readonly string[]): Promise<boolean> {
    const leaving = keys.flatMap((key) => tabs.at(key) ?? []);
    const gone = new Set(leaving.map(({ key }) => key));
    if (leaving.length === 0 || !(await confirmCloseDocs(leaving))) return false;
    const [only, ...others] = leaving;
    if (only && others.length === 0 && !isInTitle()) {
      closingTabKey.value = only.key;
      await new Promise((resolve) => setTimeout(resolve, CLOSING_MS));
      closingTabKey.value = '';
    }
    // The active tab may have changed while the user was asked, or be about to: that must not be overtaken.
    await opening.arrived();
    const active = tabs.activeTabKey.value;
    if (gone.has(active)) {
      await opening.go(
        async (preparation) => {
          const screen = (await opening.loadFirst(neighbours(tabs.openTabs.value, gone, active), preparation))();
          return { ...screen, enter: () => (tabs.remove(gone), screen.enter?.()) };
        },
        { skipNav: true },
      );
    }
    // Also when the user has gone somewhere else meanwhile.
    tabs.remove(gone);
    opening.closeUntabbed();
    return true;
  }

  const closeTabs = (keys: readonly string[]) => enqueue(() => closeNow(keys));

  return {
    closingTabKey,
    tabUnsaved,
    confirmCloseDocs,
    confirmLeaveGone,
    hasUnsaved: () => openedDocuments().some(isUnsaved),
    closeTabs,
    closeTab: (key: string) => closeTabs([key]),

    closeTabsFrom(key: string, which: ClosedTabs): Promise<boolean> {
      const keys = tabs.openTabs.value.map((tab) => tab.key);
      const at = keys.indexOf(key);
      if (which === 'all') return closeTabs(keys);
      if (at < 0) return Promise.resolve(false);
      if (which === 'others') return closeTabs(keys.toSpliced(at, 1));
      return closeTabs(which === 'left' ? keys.slice(0, at) : keys.slice(at + 1));
    },
  };
}
