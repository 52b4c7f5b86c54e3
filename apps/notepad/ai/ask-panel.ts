// The side panel in which the agent works on the open text.

import { shallowReactive } from 'vue';
import { errorMessage } from '../../../src/common/errors.ts';
import type { EventFrame } from '../../../src/common/protocol/frames.ts';
import { askToEnd } from '../../../web/app-kit/ask-to-end.ts';
import type { Shell } from '../../../web/app-kit/shell.ts';
import type { Preferences } from '../documents/preferences.ts';
import type { Tab, Tabs } from '../documents/tabs.ts';
import type { Text, TextKey } from '../texts/texts.ts';
import { extractApplyText, fenceFor, inPlaceOf } from './answer-text.ts';
import { findPassage, type Passage } from './passages.ts';
import { type ActionKind, actionPrompt, MAX_CTX, MAX_SELECTION, questionPrompt, type RewriteStyle } from './prompts.ts';

/** How an answer is used: in place of a passage or of the document, after the passage, or at the top. */
export type ApplyMode = 'range' | 'replace' | 'append' | 'insertTop';

export interface UserMessage {
  role: 'user';
  text: string;
}

export interface AssistantMessage {
  role: 'assistant';
  text: string;
  /** All that has been streamed in this turn. */
  buf: string;
  applyMode: ApplyMode;
  tab: Tab;
  /** What the answer is about. For "append" it ends where the answer goes. */
  passage: Passage;
  fence: string;
  /** The turn broke off, so this is an error or half an answer. */
  failed: boolean;
  /** How and where the answer was put into the document last. */
  applied?: Passage & { mode: ApplyMode };
}

interface Turn {
  label: string;
  prompt: string;
  applyMode: ApplyMode;
  passage: Passage;
  /** The whole answer is meant, with its code blocks. */
  whole?: boolean;
}

/** How much of the text before an insertion marks the place. */
const ANCHOR_CHARS = 200;

export function createAskPanel(shell: Shell, t: Text, tabs: Tabs, { aiOpen, showAi }: Preferences) {
  const { os } = shell;
  const ask = shallowReactive({
    q: '',
    sid: null as string | null,
    busy: false,
    msgs: [] as readonly (UserMessage | AssistantMessage)[],
  });
  /** The turn that the panel is busy with. One that was stopped may still fill its answer. */
  let running: AssistantMessage | undefined;

  function getSelection() {
    const state = tabs.editor()?.editor.state;
    const { from = 0, to = 0 } = state?.selection.main ?? {};
    return { from, to, text: state?.sliceDoc(from, to) ?? '', hasSel: from !== to };
  }

  function finish(message: AssistantMessage): void {
    if (running !== message) return;
    running = undefined;
    ask.busy = false;
    os.setStatus(null);
  }

  async function runAskTurn({ label, prompt, applyMode, passage, whole = false }: Turn): Promise<void> {
    if (ask.busy) return;
    if (!aiOpen.value) showAi(true);
    const fence = whole ? '' : fenceFor(passage.text);
    ask.busy = true;
    const tab = tabs.active.value;
    const message: AssistantMessage = shallowReactive({
      role: 'assistant',
      text: '',
      buf: '',
      applyMode,
      tab,
      passage,
      fence,
      failed: false,
    });
    ask.msgs = [...ask.msgs, { role: 'user', text: label }, message];
    running = message;
    os.setStatus({ state: 'working', title: t('aiBusy') });

    function onEvent(event: EventFrame): void {
      // The first event names the session, so that its turn can be stopped.
      if (event.sid) ask.sid = event.sid;
      if (event.e === 'delta') message.text = message.buf += event.text;
      else if (event.e === 'assistant' && event.message?.content) message.text = event.message.content;
    }

    try {
      const { sid, text, error } = await askToEnd(os, prompt, { sid: ask.sid, onEvent, reportError: false });
      if (sid) ask.sid = sid;
      if (text) message.text = text;
      message.failed = Boolean(error);
    } catch (error) {
      message.text ||= errorMessage(error);
      message.failed = true;
      os.notify(t('aiFailed'), errorMessage(error), { type: 'error' });
    }
    finish(message);
  }

  function apply(message: AssistantMessage, forced?: ApplyMode): void {
    const text = message.fence ? extractApplyText(message.text, message.fence) : message.text.trim();
    if (!text) return;
    const mode = forced ?? message.applyMode;
    const home = tabs.list.value.find((tab) => tab === message.tab);
    if (home && home !== tabs.active.value) {
      tabs.activeId.value = home.id;
      tabs.show();
    }
    const tab = tabs.active.value;
    const document = tabs.textOf(tab);
    const { applied } = message;
    // A double click, or a second press, finds the answer where the first has put it.
    if (home && applied?.mode === mode && document.startsWith(applied.text, applied.from)) return tabs.focus();
    const cursor = getSelection();
    const place = home && findPassage(document, message.passage);
    const change = changeFor();
    tabs.change(tab, {
      changes: change,
      selection: { anchor: change.from + change.insert.length },
      scrollIntoView: true,
      userEvent: 'input.replace',
    });
    message.applied = { mode, from: change.from, text: change.insert };
    tabs.touch(tab);
    tabs.focus();

    function changeFor(): { from: number; to: number; insert: string } {
      if (home && mode === 'insertTop') return { from: 0, to: 0, insert: document ? `${text}\n\n` : text };
      if (home && forced === 'replace')
        return cursor.hasSel ? { ...span(cursor), insert: text } : { from: 0, to: document.length, insert: text };
      // What the answer is about is no longer there, and nothing else may make room for it.
      if (place === undefined) return { from: cursor.to, to: cursor.to, insert: text };
      const end = place + message.passage.text.length;
      if (mode !== 'append') return { from: place, to: end, insert: inPlaceOf(message.passage.text, text) };
      if (end > 0 && document[end - 1] !== '\n') return { from: end, to: end, insert: `\n${text}` };
      // A file that ends with a line end goes on doing so.
      const close = end > 0 && end === document.length ? '\n' : '';
      return { from: end, to: end, insert: text + close };
    }
  }

  const span = ({ from, to }: { from: number; to: number }) => ({ from, to });

  return {
    ask,
    isRunning: (message: AssistantMessage) => ask.busy && message === running,
    toggleAi: () => showAi(!aiOpen.value),

    async sendAsk(): Promise<void> {
      const question = ask.q.trim();
      if (!question || ask.busy) return;
      await tabs.ensureEditor();
      const { path } = tabs.active.value;
      const text = tabs.textOf(tabs.active.value);
      const selection = getSelection();
      ask.q = '';
      await runAskTurn({
        label: question,
        prompt: questionPrompt(question, { path, text, selected: selection.text }),
        applyMode: selection.hasSel ? 'range' : 'replace',
        passage: selection.hasSel ? cut(selection, MAX_SELECTION) : { from: 0, text: text.slice(0, MAX_CTX) },
      });
    },

    async runAiAction(kind: ActionKind, { style = 'concise' }: { style?: RewriteStyle } = {}): Promise<void> {
      if (ask.busy) return;
      await tabs.ensureEditor();
      const { path } = tabs.active.value;
      const text = tabs.textOf(tabs.active.value);
      const selection = getSelection();
      const labels: Record<RewriteStyle, TextKey> = {
        concise: 'rewriteConcise',
        formal: 'rewriteFormal',
        casual: 'rewriteCasual',
      };

      const whole = kind === 'summarize' || !selection.hasSel;
      let source = whole ? text : selection.text;
      let applyMode: ApplyMode = whole ? 'replace' : 'range';
      // Only what the agent has seen makes room for its answer.
      let passage: Passage = whole ? { from: 0, text: text.slice(0, MAX_CTX) } : cut(selection);
      if (kind === 'summarize') applyMode = 'insertTop';
      if (kind === 'continue') {
        source = text.slice(0, selection.hasSel ? selection.to : text.length);
        applyMode = 'append';
        const from = Math.max(0, source.length - ANCHOR_CHARS);
        passage = { from, text: source.slice(from) };
      } else if (!source.trim()) {
        const topic = await os.prompt(t('topicPrompt'), '', t('appTitle'));
        if (!topic?.trim()) return;
        source = topic.trim();
        applyMode = 'replace';
      }

      const label = t(kind === 'rewrite' ? labels[style] : kind);
      const prompt = actionPrompt({ kind, style, path, source, chinese: os.lang === 'zh-CN' });
      await runAskTurn({ label, prompt, applyMode, passage, whole: kind === 'continue' });
    },

    applyAskMsg: apply,

    stopAsk(): void {
      if (ask.sid) os.ws.send({ op: 'interrupt', sid: ask.sid });
      if (running) finish(running);
    },
  };
}

const cut = ({ from, text }: Passage, most = MAX_CTX): Passage => ({ from, text: text.slice(0, most) });
