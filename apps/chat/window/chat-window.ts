/*
 * Builds one chat window from parts that share a single session object and reach each other
 * through arguments or closures. The binding fetches the session and reports through its hooks: a
 * snapshot fills the conversation, title and sidebar, and a session that was really joined goes on
 * to `onAttached`. The composer is made after several parts that call it, so those calls may run
 * only once setup has passed its declaration; the first attach therefore comes near the end.
 */
import { onScopeDispose, ref, shallowRef, watch } from 'vue';
import { asText } from '../../../src/common/json.ts';
import type { SessionSnapshot } from '../../../src/common/protocol/payloads/session.ts';
import { nowIso } from '../../../src/common/time.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import { isCard } from '../../../web/chat/turn/cards.ts';
import { createComposer } from '../composer/composer.ts';
import { createWorkspace } from '../controls/workspace.ts';
import { createHistory } from '../conversation/history.ts';
import { createLiveEvents } from '../conversation/live-events.ts';
import { createRunControls } from '../conversation/run-controls.ts';
import { createFileList } from '../log/file-list.ts';
import { createGuide } from '../log/guide.ts';
import { createOutline } from '../log/outline.ts';
import { createScrolling } from '../log/scrolling.ts';
import { createFileActions } from '../messages/file-actions.ts';
import { createMessageActions } from '../messages/message-menu.ts';
import { createQuestionEdit } from '../messages/question-edit.ts';
import { createSidebar } from '../sidebar/sidebar.ts';
import { createBinding } from './binding.ts';
import { createSessionActions } from './session-actions.ts';
import { createSession } from './session.ts';
import { driveTitleBar } from './title-bar.ts';

const NARROW_PX = 560;

export type ChatWindow = ReturnType<typeof createChatWindow>;

/** Puts the parts of one window together. It runs in a component's setup, and they all end with that component. */
export function createChatWindow(shell: Shell) {
  const { os, win, t } = shell;
  const session = createSession(shell);
  const { state } = session;
  const narrow = ref(false);
  /** The list that hangs from the title bar, if one does. */
  const drop = shallowRef<'outline' | 'files' | null>(null);
  session.onLeave(() => (drop.value = null));

  const scrolling = createScrolling();
  const history = createHistory(shell, session, scrolling);
  const files = createFileActions(shell, state);
  const outline = createOutline(shell, session, { scrolling, history });
  const fileList = createFileList(shell, session, files);
  const guide = createGuide(shell, session);
  const workspace = createWorkspace(shell, session);
  const edit = createQuestionEdit(shell, session);
  // Wrapped, because `composer` is a `const` declared further down: reading it here would throw,
  // while the wrapper reads it when text is sent.
  const actions = createSessionActions(shell, session, (text) => composer.sending.sendText(text));

  const sidebar = createSidebar(shell, {
    session: state,
    hasConversation: () => session.hasConversation.value,
    openCard: () => session.items.filter(isCard).find((card) => !card.resolved)?.kind ?? '',
    narrow: () => narrow.value,
    switchSession,
    focusInputEnd: () => composer.fields.focusInputEnd(),
    syncWindowTitle,
    exportMd: actions.exportMd,
  });

  const live = createLiveEvents(session, {
    scrolling,
    history,
    outline,
    fileList,
    workspace,
    edit,
    sidebar,
    syncWindowTitle,
    line: () => composer.sending.line,
    onToolFailed: (tool) => void composer.dirMount.maybeSupply(tool),
  });

  const binding = createBinding(shell, session, {
    onEvent: live.onEvent,
    onShown(snapshot) {
      live.applySnapshot(snapshot);
      syncWindowTitle(snapshot.displayTitle);
      sidebar.revealActive();
    },
    onAttached,
    onMove(move) {
      // Has to precede `move()`, which points `state.sid` at the next session: the stub to drop is
      // that of the session being left.
      if (state.sid && !session.hasConversation.value) sidebar.dropSideStub(state.sid);
      composer.drafts.across(() => {
        move();
        composer.sending.line.point(state.sid);
      });
    },
  });

  const run = createRunControls(shell, state, binding);
  const composer = createComposer(shell, session, { scrolling, sidebar, binding, interrupt: run.interrupt });
  const messages = createMessageActions(shell, session, files, composer.fields);

  async function onAttached(snapshot: SessionSnapshot): Promise<void> {
    workspace.applyWorkspaceSnap(snapshot);
    live.applyPendingInteractions(snapshot.pendingInteractions);
    // A session in which nothing has been said yet stays out of the list.
    if (snapshot.history.length > 0) sidebar.touchSideStub(snapshot.sid, stubOf(snapshot, t('newChat')));
    composer.dirMount.attachAll();

    // Taken out of the options before the wait, so the path is applied once. A later attach, such
    // as the one on `ws:open`, finds nothing to set again.
    const workspacePath = asText(win.options.workspacePath);
    delete win.options.workspacePath;
    if (workspacePath) await workspace.setWorkspace(workspacePath);
    // The window may have moved on while the workspace was being set; the composer must not join a
    // session that is no longer shown.
    if (state.sid === snapshot.sid) composer.sending.joined(snapshot);
  }

  async function switchSession(sid: string, options?: { readonly?: boolean }): Promise<void> {
    // False means that the window stayed: it already shows this session, or another window does
    // and was opened instead. The focus is then left alone.
    if (!(await binding.switchSession(sid, options))) return;
    sidebar.revealActive();
    offerKeyboard(sid);
  }

  /** Not on a touch screen, where the keyboard would rise over the conversation that the user came to read. */
  function offerKeyboard(sid: string): void {
    // With a coarse pointer, a stored session leaves the keyboard down, but an empty `sid`, a new
    // chat, still gets the focus.
    if (!state.readonly && !(sid && matchMedia('(pointer: coarse)').matches)) composer.fields.focusInputEnd();
  }

  // A blank title shows as the general chat label in the window, while the stub keeps the empty
  // string. Only an existing stub is patched, so this adds no row for a session that has none.
  function syncWindowTitle(displayTitle = ''): void {
    const title = displayTitle.trim();
    os.setTitle(title || t('chat'));
    if (sidebar.stubOf(state.sid)) sidebar.touchSideStub(state.sid, { displayTitle: title });
  }

  // The server names an untitled session in the language of the moment.
  watch(
    () => t('newChat'),
    (untitled, before) => win.title === before && os.setTitle(untitled),
  );

  // Each entry is a function that ends its subscription. A width of 559 counts as narrow, 560 does
  // not, and neither does 0.
  const subscriptions = [
    os.onAppResize(({ width }) => (narrow.value = width > 0 && width < NARROW_PX)),
    os.shortcuts.add('mod+b', () => sidebar.toggleSide()),
    os.bus.on('ws:open', () => void binding.attach()),
    os.bus.on('chat:switchSession', ({ winId, sid, readonly }) => {
      if (sid && (!winId || winId === win.id)) void switchSession(sid, { readonly });
    }),
  ];
  onScopeDispose(() => subscriptions.forEach((end) => end()));

  driveTitleBar(shell, session, { drop, sidebar, outline, scrolling, composer, actions, interrupt: run.interrupt });
  // Kept from before the attach, which gives a new chat its id. Read afterwards, `state.sid` would
  // make a new chat look like a stored one, and a touch screen would get no keyboard.
  const openedOn = state.sid;
  void binding.attach().then(() => os.state.keyFocusId === win.id && offerKeyboard(openedOn));

  return {
    session,
    binding,
    narrow,
    drop,
    sidebar,
    scrolling,
    history,
    outline,
    fileList,
    guide,
    files,
    workspace,
    edit,
    actions,
    run,
    composer,
    messages,
  };
}

/**
 * Takes the time of the last row that has one: if the newest of three rows has none, the second
 * row's time is used and the count is still 3. With no times at all, it is now.
 */
function stubOf({ channel, appId, appTitle, busy, displayTitle, history }: SessionSnapshot, untitled: string) {
  return {
    channel,
    appId,
    appTitle,
    busy,
    status: 'open',
    displayTitle: displayTitle.trim() || untitled,
    messageCount: history.length,
    lastTime: history.findLast((row) => row.time)?.time ?? nowIso(),
  };
}
