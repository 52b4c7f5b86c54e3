/*
 * Connects the chat pane of a window with the knowledge base beside it, through fields put on
 * `win` and methods returned to the rest of the app. Scopes, files and references gather in
 * `win.kbCompose` and `win.chatContext`. `sendAsk` reads both, builds the prompt and the echo that
 * the user sees, and empties them before the turn runs. Watch effects keep the placeholder,
 * citation names and suggestions on the window in step with the state. In the other direction,
 * `runImportPaper` takes an answer into a document.
 */
import { computed, type InjectionKey, markRaw, reactive, shallowRef, watch, watchEffect } from 'vue';
import { asTexts } from '../../../src/common/json.ts';
import { leadingMdH1 } from '../../../src/common/knowledge/headings.ts';
import type { MentionCandidate } from '../../../src/common/mention.ts';
import { parseRefMarkers } from '../../../src/common/ref-markers.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { AssistantItem } from '../../../web/chat/turn/items.ts';
import { clipLabel } from '../../../web/chat/picks.ts';
import type { ChatContextInput } from '../../../web/core/records/window.ts';
import type {
  AskScope,
  ChatContextItem,
  ComposeRecord,
  KnowledgeMessage,
} from '../../../web/shell/chat-pane/window-fields.ts';
import type { BrowseApi } from '../browsing/browse-api.ts';
import type { AnswerContext, Citations } from '../citations/citations.ts';
import type { KnowledgeApi } from '../data/knowledge-api.ts';
import { storeKey } from '../data/storage-keys.ts';
import type { EditorApi } from '../documents/editor-api.ts';
import { entryIcon } from '../entries/glyphs.ts';
import { canEditEntry } from '../entries/kinds.ts';
import { stripLeadingMdH1 } from '../entries/leading-heading.ts';
import type { SearchApi } from '../search/search-api.ts';
import type { Tr } from '../texts/dictionary.ts';
import type { TreeDragItem } from '../tree/drag-payloads.ts';
import { flattenTree } from '../tree/flatten-tree.ts';
import { parseTreeDragItems, parseWorkspaceDrag } from '../tree/read-drag.ts';
import type { Dispose } from '../window/dispose.ts';
import type { WindowState } from '../window/state.ts';
import type { Status } from '../window/status.ts';
import { buildKnowledgeSelectionPrompt, isBoardSelection } from './attached-material.ts';
import { buildAskLead, buildReadingLead } from './leads.ts';
import { kbMentionCandidates, rankKbMentions } from './mention-rank.ts';
import { appendAskReferences, mergeAskMentions } from './mentions.ts';
import { buildGongwenSkillLead } from './official-writing.ts';
import { createAskSessions } from './sessions.ts';
import { buildAskSuggestions, suggestionKey } from './suggestions.ts';

export type ConversationApi = ReturnType<typeof createConversationApi>;
export const CONVERSATION: InjectionKey<ConversationApi> = Symbol('conversation controller');

const MENTION_KINDS = ['entry', 'skill'];
const MENTION_HITS_MAX = 50;
const SELECTION_LABEL_MAX = 40;

interface Context {
  shell: Shell;
  tr: Tr;
  state: WindowState;
  api: KnowledgeApi;
  browse: BrowseApi;
  editor: Pick<EditorApi, 'document' | 'importPaper' | 'reading'>;
  search: Pick<SearchApi, 'hot'>;
  citations: Pick<Citations, 'follow' | 'citeInlineBody'>;
  dispose: Dispose;
  status: Status;
}

/**
 * Empty and missing parts leave no blank lines behind.
 */
const blocks = (...parts: (string | undefined)[]) => parts.filter(Boolean).join('\n\n');
const isReference = ({ kind }: ChatContextItem) => kind === 'entry';

/** What the chat beside the documents is about, and how it asks. The shell's chat pane draws it. */
export function createConversationApi(context: Context) {
  const { shell, tr, state, api, browse, editor, search, citations, dispose, status } = context;
  const { os, win } = shell;
  const { kbId, kbs, kbMeta, tree } = state;
  const { scopeAll } = browse.scope;

  // The unsent message lives on the window, and so outlasts the app when that is started again.
  const compose: ComposeRecord = (win.kbCompose ??= reactive({ draft: '', mentions: [], pending: [], scope: null }));
  win.chatContext ??= [];
  /** The folder of the persona that the user talks to. */
  const personaScope = shallowRef<AskScope | null>(null);
  const sessions = createAskSessions({ os, win, kbId, isAboutAll: () => scopeAll.value });

  // Read from the window at each call, because dropping and clearing put a new array there.
  const references = () => (win.chatContext ?? []).filter(isReference);
  const dropReferences = () => (win.chatContext = (win.chatContext ?? []).filter((item) => !isReference(item)));

  /** The marker of a quote holds its whole text, so one that came back with a stored draft is still a quote. */
  function selectionsOf(text: string): ChatContextItem[] {
    // An item without a kind counts as a quote. References to entries are left out, as they travel
    // among the mentions.
    const listed = (win.chatContext ?? []).filter(
      (item) => (item.kind || 'quote') === 'quote' || isBoardSelection(item),
    );
    // A quote may be both in the list and in the text as a marker; comparing the trimmed texts
    // keeps it from being sent twice.
    const known = new Set(listed.map((item) => item.text?.trim()));
    const marked = parseRefMarkers(text).refs.filter(({ kind, id }) => kind === 'quote' && !known.has(id.trim()));
    return [...listed, ...marked.map(({ id, label }): ChatContextItem => ({ kind: 'quote', text: id, label }))];
  }

  function syncAskComposerDocument(): void {
    win.kbSetComposer?.({ text: compose.draft, mentions: compose.mentions });
  }

  // The record is emptied in place and not replaced, since the window and this controller hold the
  // same reactive object.
  function clearUnsent(): void {
    Object.assign(compose, { draft: '', mentions: [], pending: [], scope: null });
    personaScope.value = null;
    win.chatContext = [];
    win.kbResetComposer?.();
  }

  let running = 0;
  /** Several conversations may be waiting for their answers. */
  function noteRunning(by: 1 | -1): void {
    // A count and not a flag: when one of two running turns ends, 1 is left and the status stays
    // busy.
    running += by;
    status.set('ask', running > 0 ? tr('busy') : '');
  }

  // Sends the message together with all that was gathered for it. Conversation, base and scope are
  // read once at the start, so a switch during the turn does not touch this question.
  async function sendAsk(message: KnowledgeMessage): Promise<void> {
    const chat = message.chat ?? sessions.current();
    const text = message.text.trim();
    // A scope chosen for this question goes before the folder of the persona.
    const scope = compose.scope ?? personaScope.value;
    const kb = kbId.value;
    // Two lists on purpose: `visible` holds what the user mentioned or attached and goes into the
    // echo, while `mentions` also takes in the scope and goes to the agent.
    const visible = appendAskReferences(message.mentions, references(), kb);
    const mentions = mergeAskMentions(visible, scope, kb);
    const files = [...compose.pending];
    const selections = selectionsOf(text);
    // Returns before anything is cleared, so a message sent to a busy conversation stays in the
    // composer. Attachments alone are enough to ask.
    if (chat.busy || (!text && files.length + mentions.length + selections.length === 0)) return;

    const wire = os.composeWireText({ files, mentions, text }) || text;
    // Pieces of boards have chips of their own in the text.
    const picks = selections
      .filter((item) => !isBoardSelection(item) || !text)
      .map(({ id, label, text: quoted }) => ({ id, label, text: quoted }));
    const echo = os.composeDisplayText({ files, mentions: visible, text, picks }).trim() || wire;
    const asked = blocks(buildGongwenSkillLead(mentions), buildKnowledgeSelectionPrompt(selections, wire));
    // Has to be read before the question is asked, since it tells whether the conversation has a
    // session yet.
    const isFirst = !chat.sid;
    const all = scopeAll.value;
    // The lead on the base goes with the first question, and again whenever a scope is set. What
    // is being read is told only without a scope. The question itself comes last.
    const prompt = blocks(
      isFirst || scope ? buildAskLead(all ? null : scope, kb, tr(all ? 'askEmptyAll' : 'askEmpty'), { all }) : '',
      scope ? '' : buildReadingLead(os.pick.context()),
      message.lead,
      os.prependDirDraft(asked, files),
    );
    // With the question, since the server takes no bases while a turn runs, and a private one is only searched then.
    const knowledge = all ? kbs.value.map(({ id }) => id) : [kb].filter(Boolean);
    // All that the turn needs has been copied by now, so the user can write the next message while
    // this one runs.
    clearUnsent();
    citations.follow(chat);
    noteRunning(1);
    try {
      await chat.ask(prompt, { echo, knowledge, ...(message.model && { model: message.model }) });
    } catch (error) {
      // The conversation shows it.
      console.warn('[knowledge] ask', error);
    } finally {
      // Also reached after a failure; otherwise the status would stay busy for good.
      noteRunning(-1);
    }
  }

  /** The next question is about the current base alone, and about nothing that was attached before. */
  function narrowTo(scope: AskScope | null): void {
    // Not awaited: the scope below is set at once, while the switch may still be under way.
    if (state.workScope.value !== 'current') void browse.setWorkScope('current');
    personaScope.value = null;
    compose.scope = scope;
  }

  // Starts a question about one scope and opens the pane for it. An entry also becomes the picked
  // context, which `sendAsk` reads for its reading lead on questions without a scope.
  function askAbout(scope: AskScope | null): void {
    narrowTo(scope);
    dropReferences();
    win.pickChatOpen = true;
    if (scope?.kind === 'entry') os.pick.context({ kb: kbId.value, id: scope.id ?? '', title: scope.title ?? '' });
    win.kbFocusComposer?.();
  }

  /** Documents become references of the next question, and a base its scope. */
  function addItemsToChat(items: readonly TreeDragItem[], { focusAsk = true } = {}): void {
    // Only the first base becomes the scope; the loop below passes over them all. Without one the
    // scope is cleared, and the documents alone say what the question is about.
    const base = items.find(({ kind }) => kind === 'kb');
    narrowTo(base ? { kind: 'kb', id: base.id, title: base.title || base.id } : null);
    for (const item of items) {
      if (item.kind === 'kb') continue;
      // What the dragged item carries goes before what is known of the entry.
      const { id, title, path } = { ...browse.findMeta(item.id), ...item };
      const icon = entryIcon(browse.findMeta(id));
      const named = { id, entryId: id, title, path, label: title || id, kb: kbId.value, icon };
      // The pane is opened once after the loop, not for each item.
      os.addToChat({ kind: 'entry', ...named }, { open: false });
    }
    win.pickChatOpen = true;
    if (focusAsk) win.kbFocusComposer?.();
  }

  /** Files and folders of the workspace, which the agent finds where they are. */
  function attachAskFiles(transfer: DataTransfer): void {
    const known = new Set(compose.pending.map(({ path }) => path));
    // A path that is already pending is not attached again, and when nothing new is left the
    // composer keeps its focus as it was.
    const added = parseWorkspaceDrag(transfer).filter(({ path }) => !known.has(path));
    if (added.length === 0) return;
    const fileOf = ({ path, dir }: (typeof added)[number]) => ({
      ...os.makeComposeFile(path, null, 0, 'upload', dir ? false : null),
      dir,
    });
    compose.pending = [...compose.pending, ...added.map(fileOf)];
    win.kbFocusComposer?.();
  }

  // Tells whether the passage was attached. A plain string counts as coming from the browse view;
  // an object brings its own origin.
  function addTextSelectionToAsk(selection: string | ChatContextInput): boolean {
    const given = typeof selection === 'string' ? { text: selection, source: 'browse' } : selection;
    const text = given.text?.trim();
    if (!text) {
      os.notify(tr('gongwenAddSelEmpty'), '', { type: 'warn', channel: 'toast' });
      return false;
    }
    const shown = editor.document.value;
    const label = clipLabel(text, SELECTION_LABEL_MAX);
    const origin = shown && { entryId: shown.id, title: shown.form.title || shown.entry.title };
    // The order of the spreads decides: what the caller gave overrides the base, document and
    // label found here, and the trimmed text overrides the caller's.
    if (!os.addToChat({ kb: kbId.value, ...origin, label, ...given, text })) return false;
    os.notify(tr('gongwenSelAttached'), label, { type: 'success', channel: 'toast' });
    return true;
  }

  // Gathers skills and entries for the mention list. Each source that fails counts as empty, so
  // one of them cannot take the other down. With nothing typed, no entries are looked up, and the
  // tree and the recent ones have to do.
  async function kbMentionSearch(typed: string): Promise<MentionCandidate[]> {
    const query = typed.trim();
    const kb = kbId.value;
    const call = { query, embedded: false, limit: MENTION_HITS_MAX };
    const [skills, hits] = await Promise.all([
      os.mentionSearch(query, ['skill']).catch(() => []),
      query && kb ? api.listEntries(kb, call).catch(() => []) : [],
    ]);
    // Outside the browse view, or while a new document is open, no entry counts as the current
    // one.
    const isRead = state.view.value === 'browse' && !editor.document.value?.isNew;
    const current = isRead ? state.sel.value : null;
    const kbTitle = kbMeta.value?.title || kb;
    // Hits from the server stand before the tree, as children of a made-up root.
    const all = { children: [...hits, ...(tree.value?.children ?? [])] };
    const recent = browse.metas.recent.value;
    return [...skills, ...kbMentionCandidates({ query, tree: all, kb, kbTitle, current, recent })];
  }

  const askSuggHide = shallowRef<readonly string[]>([]);
  watch(
    kbId,
    async (kb) => {
      // Emptied before the read, so that what was hidden in the last base does not count in this
      // one.
      askSuggHide.value = [];
      if (!kb) return;
      const hidden = asTexts(await os.storage.get(storeKey(kb, 'askSuggHide'), []).catch(() => []));
      // The base may have changed during the read: an answer for the first that arrives after a
      // switch to the second is dropped.
      if (kb === kbId.value) askSuggHide.value = hidden;
    },
    { immediate: true },
  );

  // Both must agree: while the tree is not loaded but the base reports 12 entries, it does not
  // count as empty.
  const isEmpty = computed(() => (tree.value?.children.length ?? 0) === 0 && !kbMeta.value?.entries);
  // The title is filled in with its own placeholder, so the translated pattern keeps `{title}` for
  // each pinned entry to take its place.
  const askSuggestions = computed(() =>
    buildAskSuggestions({
      hot: search.hot.value,
      pinnedTitles: flattenTree(tree.value).flatMap((row) => (row.kind === 'entry' && row.pinned ? row.title : [])),
      hasEntries: !isEmpty.value,
      starters: [tr('askSuggTopics'), tr('askSuggRecent')],
      pinTemplate: tr('askSuggPin', { title: '{title}' }),
      hidden: askSuggHide.value,
    }),
  );

  // Compares by key and not by text, so a suggestion that differs only in what the key ignores is
  // not stored twice.
  async function hideAskSugg(text: string): Promise<void> {
    const key = suggestionKey(text);
    if (!key || askSuggHide.value.some((other) => suggestionKey(other) === key)) return;
    // Shown as hidden at once, and stored after that.
    askSuggHide.value = [...askSuggHide.value, text.trim()];
    await os.storage.set(storeKey(kbId.value, 'askSuggHide'), askSuggHide.value);
  }

  // The narrowest wins: a single entry, then all bases, then the current one, with a text of its
  // own while that is empty.
  const askPh = computed(() => {
    const { scope } = compose;
    if (scope?.kind === 'entry') return tr('askPhScopeEntry', { title: scope.title || scope.id || '' });
    if (scopeAll.value) return tr('askPhAll');
    return tr(isEmpty.value ? 'askPhEmpty' : 'askPh');
  });

  /** Names a citation before the turn's sources have arrived. */
  const askCiteMeta = computed(() => {
    const kb = kbId.value;
    return [...browse.tree.index.value.values()].map((node) => {
      const { id, title, source, modality } = node;
      return { kb, id, title, path: 'path' in node ? node.path : '', source, modality };
    });
  });

  /** Takes an answer into the note that is open at this moment, or makes a document of it. False when cancelled. */
  async function runImportPaper(answer: AssistantItem, chat?: AnswerContext): Promise<boolean> {
    const kb = kbId.value;
    const shown = editor.document.value;
    const readonly = editor.reading.readonly.value;
    // A note that cannot be edited is no target, and the answer then becomes a new document.
    const target = shown && canEditEntry(shown.entry, readonly) ? shown : null;
    // Thrown, not returned: false is kept for a cancelled import.
    if (!kb || browse.readonly.value) throw new Error(tr('importPaperNeedDoc'));
    const text = answer.content.trim();
    if (!text) throw new Error(tr('importPaperEmpty'));
    // A leading heading becomes the title and leaves the body, so that it does not stand there
    // twice: `# Budget` above a text gives the title Budget and the text alone.
    const written = stripLeadingMdH1(text);
    const body = chat ? await citations.citeInlineBody(written, answer, chat) : written;
    const title = leadingMdH1(text) || target?.form.title || tr('untitledDoc');
    // Base and target were taken before the citations were awaited, so opening another note
    // meanwhile does not redirect the answer.
    return editor.importPaper({ title, body, mode: target ? 'ask' : 'new' }, kb, target);
  }

  // The label is a getter, so it is translated at each reading. It survives the assignment below
  // because the object is passed on whole.
  const pickChatImport = {
    get label() {
      return tr('importPaper');
    },
    can: () => kbId.value !== '' && !browse.readonly.value,
    run: runImportPaper,
  };
  // These fields are how the chat pane reaches the knowledge base; the pane calls them without
  // knowing this controller.
  Object.assign(win, {
    kbSendAsk: sendAsk,
    kbAttachDrop: attachAskFiles,
    // True when the text held items of the tree, false when the drop was something else. The focus
    // is left where it is.
    kbTakeTreeDrag(text: string) {
      const items = parseTreeDragItems(text);
      if (items.length > 0) addItemsToChat(items, { focusAsk: false });
      return items.length > 0;
    },
    kbFocusAsk: () => win.kbFocusComposer?.(),
    kbNewAsk: sessions.renew,
    kbMentionKinds: MENTION_KINDS,
    kbMentionSearch,
    kbMentionRank: rankKbMentions,
    // An entry is called by its present title, even if it was renamed after the mention was made.
    kbMentionLabel: ({ kind, id = '', label, path }: MentionCandidate) =>
      (kind === 'entry' && browse.findMeta(id)?.title) || label || path || id,
    // An entry of another base needs a jump there; one of the current base opens in a tab of its
    // own. Other kinds have nothing to open.
    kbOpenMention({ kind, id, kb }: MentionCandidate) {
      if (kind !== 'entry' || !id) return;
      if (kb && kb !== kbId.value) void browse.jumpTo(kb, id);
      else void browse.openEntry(id, null, { newTab: true });
    },
    pickChatImport,
  });
  watchEffect(() => (win.kbPlaceholder = askPh.value));
  // Marked raw, so that Vue does not wrap an item for every node of the tree in a proxy.
  watchEffect(() => (win.kbCiteMeta = markRaw(askCiteMeta.value)));
  watchEffect(() => (win.kbSuggestions = { texts: askSuggestions.value, hide: hideAskSugg }));
  // Removed only if it is still this one: an app started again on the same window may have put its
  // own there. The import below follows the same rule.
  dispose.add(() => {
    if (win.kbAttachDrop === attachAskFiles) delete win.kbAttachDrop;
  });
  dispose.add(() => {
    if (win.pickChatImport?.run === runImportPaper) delete win.pickChatImport;
  });

  return {
    askAbout,
    addItemsToChat,
    addTextSelectionToAsk,
    personaScope,
    newAsk: sessions.renew,
    sendAsk,

    /** Puts a text into the composer, ready to be sent, and what is mentioned in it. */
    writeDraft(text: string, mentions: MentionCandidate[] = []): void {
      // Replaces the mentions along with the draft, while the scope and the pending files stay.
      // The composer holds its own copy and has to be told.
      Object.assign(compose, { draft: text, mentions });
      win.pickChatOpen = true;
      syncAskComposerDocument();
    },
  };
}
