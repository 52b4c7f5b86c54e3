import { watch } from 'vue';
import { asList, asRecord, asText } from '../../../src/common/json.ts';
import type { AppStorage } from '../../../web/services/storage.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { storeKey } from '../data/storage-keys.ts';
import type { DocumentTab } from '../documents/document-tab.ts';
import { documentKey } from '../documents/opened-document.ts';
import type { Show } from '../documents/show.ts';
import { isBoard } from '../entries/kinds.ts';
import type { Passage } from '../window/browse-port.ts';
import type { Running } from '../window/running.ts';
import type { WindowState } from '../window/state.ts';
import type { View } from '../window/views.ts';
import type { Closing } from './closing.ts';
import type { Opening } from './opening.ts';
import type { OtherWindows } from './keepers/windows.ts';
import type { NavStack } from './rules/nav-stack.ts';
import { entryTab, isPinView, newBoardTab, pinTab } from './rules/tabs.ts';
import type { EntryList } from './stores/entry-list.ts';
import type { Metas } from './stores/metas.ts';
import type { Summaries } from './stores/summaries.ts';
import type { Tabs } from './stores/tabs.ts';
import type { TreeView } from './stores/tree-view.ts';

export type Bases = ReturnType<typeof createBases>;

interface Context {
  state: WindowState;
  api: KnowledgeApi;
  storage: AppStorage;
  run: Running['run'];
  tabs: Tabs;
  tree: TreeView;
  list: EntryList;
  metas: Metas;
  summaries: Summaries;
  history: NavStack;
  opening: Opening;
  closing: Closing;
  windows: Pick<OtherWindows, 'isPrimary' | 'isElsewhere' | 'yieldTo' | 'whileOpening'>;
  /** Reads what the tree and the lists show of the base that has just come. */
  refreshBase(): Promise<unknown>;
  /** Brings back the documents with unsaved work. */
  reviewDrafts(): Promise<unknown>;
}

interface StoredBase {
  tabs: DocumentTab[];
  active: string;
  /** False when they could not be read, so that nothing may take their place. */
  restored: boolean;
}

/** The knowledge bases, of which the window shows one at a time. */
export function createBases(context: Context) {
  const { state, api, storage, run, tabs, tree, list, metas, summaries, history, opening, closing, windows } = context;
  const { kbId } = state;

  /** Its tabs as they were, without those whose documents are gone or lie in another window. */
  async function readTabs(kb: string): Promise<StoredBase> {
    if (!windows.isPrimary()) return { tabs: [], active: '', restored: true };
    const stored = asRecord(await storage.get(storeKey(kb, 'openTabs'), null));
    const rows = asList(stored.tabs).map(asRecord);
    const ids = rows.map(({ id, draftId }) => asText(id) || asText(draftId)).filter(Boolean);
    const found = new Map((await api.entryMetas(kb, ids)).map((meta) => [meta.id, meta]));
    const restored = new Map<string, DocumentTab>();
    for (const row of rows) {
      const [kind, draftId] = [asText(row.kind), asText(row.draftId)];
      const id = asText(row.id) || draftId;
      const meta = found.get(id);
      if (!id && isPinView(kind)) restored.set(`pin:${kind}`, pinTab(kb, kind));
      if (!meta && draftId) restored.set(documentKey(kb, id), newBoardTab(kb, id, { title: asText(row.title) }));
      if (!meta || windows.isElsewhere(kb, id)) continue;
      const { title, path } = meta;
      const scrollTop = Math.max(0, Number(row.scrollTop) || 0);
      const tab = entryTab(kb, id, { title, path, scrollTop, ...(isBoard(meta) && { kind: 'canvas' }) });
      restored.set(tab.key, tab);
    }
    return { tabs: [...restored.values()], active: asText(stored.active), restored: true };
  }

  /** Without its tabs the base opens all the same, and its stored list stays. */
  const readTabsOrNone = (kb: string): Promise<StoredBase> =>
    readTabs(kb).catch(() => ({ tabs: [], active: '', restored: false }));

  type Prepare = Parameters<Show>[0];

  /** Asks about what is unsaved in the base that is left, which may have been deleted. */
  async function mayLeave(): Promise<boolean> {
    const { value: left } = kbId;
    if (!left) return true;
    const isGone = !state.kbs.value.some(({ id }) => id === left) && (await api.kbBrief(left)) === null;
    return isGone ? closing.confirmLeaveGone() : closing.confirmCloseDocs();
  }

  /** Shows a base, with its last document or with `wanted`. */
  async function enterBase(kb: string, { wanted, openActive = true }: { wanted?: DocumentTab; openActive?: boolean }) {
    const keptView: View = ['search', 'stats'].includes(state.view.value) ? state.view.value : 'browse';
    let isEntered = false;
    const prepare: Prepare = async (preparation) => {
      const { load } = preparation;
      // An earlier call may have got there first.
      if (kb === kbId.value) return (wanted && (await opening.loadTab(wanted, preparation))?.()) ?? null;
      // Whether it is there can't be told when the question fails.
      const summary = await load(api.kbBrief(kb).catch(() => undefined));
      if (summary === null) {
        summaries.drop(kb);
        return null;
      }
      const reads = [metas.read(kb), tree.readOpen(kb), readTabsOrNone(kb)] as const;
      const [lists, open, { tabs: stored, active, restored }] = await load(Promise.all(reads));
      const last = stored.find(({ key }) => key === active) ?? stored[0];
      const first = wanted ?? (openActive && keptView === 'browse' ? last : undefined);
      const openFirst = first && (await opening.loadTab(first, wanted ? preparation : calm(preparation)));
      if (wanted && !openFirst) return null;
      // Last, as the answer changes the documents.
      if (!(await mayLeave())) return null;
      const screen = openFirst ? openFirst() : { kb, view: keptView };
      return {
        ...screen,
        enter() {
          isEntered = true;
          // It may have been made since the window has listed them.
          if (summary) summaries.take(summary);
          state.selKeys.value = [];
          state.tagList.value = [];
          tree.enterBase(open);
          metas.enter(lists);
          history.reset();
          tabs.enter(kb, stored, '', restored);
          if (screen.enter) {
            screen.enter();
          } else if (isPinView(keptView)) {
            const kept = pinTab(kb, keptView);
            tabs.put(tabs.at(kept.key) ? stored : [...stored, kept], kept.key);
          }
          if (!openFirst) list.enter(undefined);
        },
      };
    };
    if (!(await opening.go(prepare))) return false;
    if (!isEntered) return true;
    summaries.enter(kb);
    await run(context.refreshBase);
    // Drafts that can't be read now come back another time.
    if (windows.isPrimary() && kbId.value === kb) await context.reviewDrafts().catch(() => {});
    return true;
  }

  /** The base is gone, and its documents with it. Another takes its place, if there is one. */
  async function leaveKb(kb: string): Promise<void> {
    if (kbId.value !== kb) return;
    const [next] = state.kbs.value;
    if (next && (await enterBase(next.id, {}))) return;
    // The user wants to keep that text on screen.
    if (closing.hasUnsaved()) return;
    await opening.go(async () => ({
      kb: '',
      enter() {
        state.selKeys.value = [];
        state.tagList.value = [];
        tree.enterBase([]);
        metas.enter({ recent: [], fav: [] });
        history.reset();
        tabs.enter('', [], '');
        summaries.enter('');
        list.enter(undefined);
      },
    }));
  }
  watch(summaries.dropped, (kb) => void leaveKb(kb));

  return {
    leaveKb,

    async selectKb(kb: string, options: { openActive?: boolean } = {}): Promise<boolean> {
      return kb !== '' && enterBase(kb, options);
    },

    /** Goes over to another base, straight to one of its documents. */
    async openIn(kb: string, id: string, passage: Passage | null = null): Promise<boolean> {
      if (await windows.yieldTo(kb, id, passage)) return false;
      return windows.whileOpening(kb, id, () => enterBase(kb, { wanted: entryTab(kb, id) }));
    },
  };
}

/** A document that can't be read is no reason not to show its base. */
const calm = ({ load }: Parameters<Parameters<Show>[0]>[0]) => ({
  load: <Value>(reading: Promise<Value>) => load(reading.catch(() => null as Value)),
});
