// One text in, one call of a model, one answer out. Copy this file as your app's app.js.
// 业务区 sections are yours to rewrite. 壳层 and 装配 sections stay as they are (勿动: do not touch).
// The frame: va-vstack (a column), va-fill (takes the room that is left), va-scroll (scrolls its content),
// va-bar (a row of fixed height).

// ==== 业务区：Texts ====

const L = {
  'zh-CN': {
    ph: '输入要处理的文本…',
    run: '处理',
    running: '生成中…',
    emptyTitle: '还没有结果',
    empty: '在上方输入内容，点「处理」后结果会边生成边显示',
    emptyCta: '去输入',
    thought: '思考过程',
    thoughtLive: '正在思考',
    collapse: '收起',
    copy: '复制结果',
    copied: '已复制',
    clear: '清空',
    failed: '处理失败',
    noModel: '未配置文本模型，请到 设置 → 模型 添加',
    ready: '就绪',
    sub: 'AI 文本工具',
  },
  en: {
    ph: 'Enter text to process…',
    run: 'Run',
    running: 'Generating…',
    emptyTitle: 'No result yet',
    empty: 'Type something above, then hit Run — results stream in as they generate',
    emptyCta: 'Start typing',
    thought: 'Thoughts',
    thoughtLive: 'Thinking',
    collapse: 'Collapse',
    copy: 'Copy result',
    copied: 'Copied',
    clear: 'Clear',
    failed: 'Failed',
    noModel: 'No text model configured. Add one in Settings → Models',
    ready: 'Ready',
    sub: 'AI text tool',
  },
};

/**
 * Only the exact codes in the table match; every other language gets the English texts.
 */
const textsOf = (os) => L[os.lang] ?? L.en;

/**
 * Names in braces are filled from vars, and a name without a value stays in the text as it is. An
 * unknown key is returned itself, so something is always shown.
 */
function tr(os, key, vars = {}) {
  let text = textsOf(os)[key] ?? key;
  // Given as a function, the value goes in literally; in a plain replacement string a $& would
  // stand for the matched text.
  for (const [name, value] of Object.entries(vars)) text = text.replace(`{${name}}`, () => String(value));
  return text;
}

// ==== 业务区：Styles (add rules, remove none) ====

const STYLES = `
  .btn { display: inline-flex; flex: none; align-items: center; justify-content: center; gap: 6px;
    height: var(--control-h); padding: 0 var(--space-3); border: 1px solid var(--line-strong);
    border-radius: var(--radius); background: var(--bg-2); color: var(--fg); font: 500 var(--text-md) / 1 var(--font);
    cursor: pointer; }
  .btn:hover:not(:disabled) { background: color-mix(in srgb, var(--bg-2), var(--fg) 6%); }
  .btn:disabled { opacity: 0.5; cursor: not-allowed; }
  .btn.primary { border-color: transparent; background: var(--accent); color: var(--on-accent); }
  .btn.primary:hover:not(:disabled) { background: color-mix(in srgb, var(--accent), var(--fg) 12%); }
  .btn.ghost { border-color: transparent; background: none; color: var(--fg-dim); }
  .btn.ghost:hover:not(:disabled) { background: var(--bg-hover); color: var(--fg); }
  .btn.sm { height: var(--control-h-sm); padding: 0 10px; border-radius: var(--radius-sm); font-size: var(--text-sm); }
  .btn-ico { display: inline-flex; flex: none; font-size: 1.2em; }
  .md { overflow-wrap: anywhere; contain: paint; }
  .md > :first-child { margin-top: 0; }
  .md > :last-child { margin-bottom: 0; }
  .md :is(h1, h2, h3, h4) { margin: 1.3em 0 0.5em; font-size: 1.1em; font-weight: 600; }
  .md :is(h1, h2) { font-size: 1.3em; }
  .md :is(p, ul, ol, pre, table, blockquote) { margin: 0.7em 0; }
  .md :is(ul, ol) { padding-left: 1.5em; }
  .md a { color: var(--accent-text); }
  .md code { padding: 0.12em 0.36em; border-radius: 5px; background: var(--bg-hover); font: 0.9em var(--mono); }
  .md pre { padding: var(--space-3); overflow-x: auto; border: 1px solid var(--line); border-radius: var(--radius);
    background: var(--bg-soft); }
  .md pre code { padding: 0; background: none; }
  .md .code-box { position: relative; }
  .md .code-copy { position: absolute; top: 6px; right: 6px; padding: 5px; border: 0; border-radius: var(--radius-sm);
    background: var(--bg-2); color: var(--fg-dim); font-size: 14px; line-height: 0; cursor: pointer; }
  .md blockquote { padding-left: 1em; border-left: 3px solid var(--line-strong); color: var(--fg-dim); }
  .md table { display: block; overflow-x: auto; border-collapse: collapse; }
  .md :is(th, td) { padding: 6px var(--space-3); border: 1px solid var(--line-strong); text-align: start; }
  .md img { max-width: 100%; }

  .app { position: relative; height: 100%; color: var(--fg); font: var(--text-body) / var(--leading) var(--font);
    accent-color: var(--accent); }

  .input-bar { align-items: flex-end; margin: var(--space-3); padding: var(--space-2);
    border: 1px solid var(--line-strong); border-radius: var(--radius-lg); background: var(--bg-input); }
  .input-bar:focus-within { border-color: var(--accent); }
  .input { flex: 1; min-width: 0; height: 52px; padding: 4px var(--space-1); border: 0; outline: none; resize: none;
    background: none; color: var(--fg); font: inherit; }
  .input::placeholder { color: var(--fg-faint); }

  .result { display: flex; flex-direction: column; padding: 0 var(--space-4) var(--space-4); }
  .answer { width: 100%; max-width: 680px; font-size: var(--text-md); line-height: 1.65; }
  .running { display: flex; align-items: center; gap: var(--space-2); color: var(--fg-dim); font-size: var(--text-md); }
  .running::before { content: ''; width: 9px; height: 9px; border: 1.5px solid var(--line-strong);
    border-top-color: var(--accent); border-radius: 50%; animation: turn 0.7s linear infinite; }

  .thinking { flex: none; width: 100%; max-width: 680px; margin-bottom: var(--space-3); overflow: hidden;
    border: 1px solid var(--line); border-radius: var(--radius); font-size: 11.5px; }
  .thinking-head { display: flex; align-items: center; gap: 6px; width: 100%; padding: 6px 10px; border: 0;
    background: none; color: var(--fg-dim); font: inherit; cursor: pointer; }
  .thinking-head:hover { background: var(--bg-hover); }
  .live { background: linear-gradient(90deg, var(--fg-dim) 35%, var(--fg) 50%, var(--fg-dim) 65%) 0 / 250% 100%;
    background-clip: text; color: transparent; animation: shimmer 1.8s linear infinite; }
  .thinking-body { max-height: 140px; overflow-y: auto; padding: 0 10px; color: var(--fg-dim); white-space: pre-wrap; }
  .thinking-fold { position: sticky; bottom: 0; display: block; width: calc(100% + 20px); margin: 4px -10px 0;
    padding: 4px; border: 0; border-top: 1px solid var(--line); background: var(--bg-0); color: var(--fg-dim);
    font: inherit; cursor: pointer; }
  .thinking-fold:hover { color: var(--fg); }

  .empty-note { display: flex; flex-direction: column; align-items: center; gap: var(--space-2); max-width: 320px;
    margin: auto; padding: var(--space-4); text-align: center; }
  .empty-icon { display: grid; place-items: center; width: 44px; height: 44px; margin-bottom: var(--space-1);
    border-radius: var(--radius-lg); background: var(--accent-soft); color: var(--accent-text); font-size: 22px; }
  .empty-title { font-weight: 600; }
  .empty-text { color: var(--fg-dim); font-size: var(--text-sm); }

  .status { justify-content: space-between; padding: var(--space-1) var(--space-2) var(--space-1) var(--space-4);
    border-top: 1px solid var(--line); color: var(--fg-dim); font-size: 11.5px; }
  .status-actions { display: flex; flex: none; }

  @keyframes turn { to { rotate: 1turn; } }
  @keyframes shimmer { from { background-position-x: 100%; } to { background-position-x: -66%; } }
  @media (prefers-reduced-motion: reduce) { .live, .running::before { animation: none; } }
`;

// ==== 业务区：Template (keep the va- classes of the frame) ====

const TEMPLATE = `
  <div ref="appEl" class="app va-vstack">
    <div class="input-bar va-bar">
      <textarea ref="inputEl" v-model="state.input" class="input" :placeholder="tt.ph" :aria-label="tt.ph"></textarea>
      <button class="btn primary" type="button" :title="models.text ? '' : tt.noModel"
        :disabled="state.busy || !state.input.trim() || !models.text" @click="run">
        <span class="btn-ico" v-html="os.icon('wand')"></span>{{ tt.run }}</button>
    </div>

    <div ref="resultEl" class="result va-fill va-scroll" tabindex="0" role="region" :aria-label="tt.sub"
      :aria-busy="state.busy">
      <div v-if="state.thinking" class="thinking">
        <button class="thinking-head" type="button" :aria-expanded="state.thinkOpen"
          @click="state.thinkOpen = !state.thinkOpen">
          <span class="btn-ico" v-html="os.icon('brain')"></span>
          <span v-if="state.busy && !state.text" class="live">{{ tt.thoughtLive }}</span>
          <span v-else>{{ tt.thought }}</span></button>
        <div v-if="state.thinkOpen" class="thinking-body">{{ state.thinking }}
          <button class="thinking-fold" type="button" @click="state.thinkOpen = false">{{ tt.collapse }}</button></div>
      </div>

      <div v-if="state.busy && !state.text && !state.thinking" class="running">{{ tt.running }}</div>
      <div v-else-if="state.text" class="answer md" v-html="os.md(state.text)"></div>
      <div v-else class="empty-note">
        <span class="empty-icon" v-html="os.icon('sparkles')"></span>
        <div class="empty-title">{{ tt.emptyTitle }}</div>
        <div class="empty-text">{{ tt.empty }}</div>
        <button class="btn sm" type="button" @click="inputEl.focus()">{{ tt.emptyCta }}</button>
      </div>
    </div>

    <div class="status va-bar">
      <span role="status">{{ state.busy ? tt.running : models.text ? tt.ready : tt.noModel }}</span>
      <span class="status-actions">
        <button class="btn ghost sm" type="button" :disabled="!state.text" @click="copyResult">
          <span class="btn-ico" v-html="os.icon('copy')"></span>{{ tt.copy }}</button>
        <button class="btn ghost sm" type="button" :disabled="state.busy" @click="clearAll">
          <span class="btn-ico" v-html="os.icon('trash')"></span>{{ tt.clear }}</button>
      </span>
    </div>
  </div>
`;

// ---- 壳层（勿动）：Clean-ups, run last added first when the window closes ----

function createDispose() {
  // Held in the closure, so run works when it is passed on without its object, as it is to
  // onBeforeUnmount.
  const cleanups = [];
  return {
    add(fn) {
      // What is not a function is ignored, so setupShell can pass on whatever a registration
      // returns.
      if (typeof fn === 'function') cleanups.push(fn);
    },
    // Taking each one off before calling it means that none runs twice, even if run is called
    // again.
    run() {
      while (cleanups.length > 0) cleanups.pop()();
    },
  };
}

// ---- 壳层（勿动）：The model ----

async function loadModels({ os, models }) {
  // Called once, when the window is mounted. On failure models.text stays empty, and that alone
  // disables the Run button, changes the status line and makes run return early.
  try {
    models.text = (await os.pickModel()).model;
  } catch {
    // Without a model the window says where to add one.
  }
}

// ==== 业务区：Instruction and run. What createToolApi returns, the template has: state of your own as well ====

function buildPrompt(text) {
  // The instruction, in Chinese, asks the model to process the text below and to answer in the
  // language of the input. The text follows on a new line, so for 'abc' the prompt ends in a line
  // with just abc.
  return `请处理以下文本并用与输入相同的语言输出结果：\n${text}`;
}

/**
 * The operations share one reactive state with the template: they write to it and the window
 * follows. The clean-up list is needed here because a call to the model can outlast the window.
 */
function createToolApi({ os, Vue, state, models, resultEl, dispose }) {
  // Set by the clean-up when the window closes. After each wait in run it decides whether there is
  // still a window to typeset, notify or set a status for.
  let closed = false;
  dispose.add(() => (closed = true));

  // Called for each piece of the stream while run waits for the whole result. A piece without text
  // adds an empty string and not the word 'undefined'.
  function onDelta({ kind, text = '' }) {
    // Only the kind 'thinking' goes to the thoughts; a piece of another kind, or of none, counts
    // as part of the answer.
    state[kind === 'thinking' ? 'thinking' : 'text'] += text;
  }

  // One call from start to end: clear the old result, let onDelta fill in the new one, then put
  // the complete answer in its place. The failure is handled here, so the promise does not reject
  // because the model did.
  async function run() {
    const input = state.input.trim();
    // The button is disabled in the same cases, but the shortcut calls run directly and gets past
    // that. The input is trimmed first, so blanks alone do not start a call.
    if (!input || state.busy || !models.text) return;
    // Must come before the first wait. Setting busy at once turns a second start away, and the old
    // texts have to be empty because onDelta only appends.
    Object.assign(state, { busy: true, text: '', thinking: '' });
    os.setStatus({ state: 'working', title: tr(os, 'running') });
    try {
      const { data } = await os.invoke(
        'llm',
        { action: 'ask', model: models.text, prompt: buildPrompt(input) },
        // The window tells of a failure itself, and is not broken by it.
        { onDelta, reportError: false },
      );
      // Leaves out the display, but the finally block below still runs.
      if (closed) return;
      // The result has the whole answer, also when parts of the stream were lost.
      state.text = data?.text || state.text;
      // Vue puts the new text into the page only at its next update. Without this wait, typeset
      // would be given the element with the content from before.
      await Vue.nextTick();
      await os.typeset(resultEl.value);
    } catch (error) {
      // The part of the answer that had arrived stays on screen, since nothing here clears it.
      // After closing, nobody is told.
      if (!closed) os.notify(tr(os, 'failed'), error.message, { type: 'error' });
    } finally {
      // Reached on success, on failure and on the early return alike, so busy cannot stay set and
      // block the next run. The status is cleared only while the window is open.
      state.busy = false;
      if (!closed) os.setStatus(null);
    }
  }

  // Copies the answer as the model wrote it, in Markdown source and without the thoughts, and not
  // as it is rendered.
  async function copyResult() {
    if (!state.text) return;
    try {
      await os.copyText(state.text);
      os.notify(tr(os, 'copied'), '', { type: 'success' });
    } catch {
      // The reason comes from os.t and not from the table above, which has no text for it. The
      // error itself is not shown.
      os.notify(tr(os, 'failed'), os.t('clipboardUnavailable'), { type: 'error' });
    }
  }

  // Empties the three texts in one go. The model and the open or closed state of the thoughts stay
  // as they are.
  function clearAll() {
    Object.assign(state, { input: '', text: '', thinking: '' });
  }

  return { run, copyResult, clearAll };
}

// ---- 壳层（勿动）：Subtitle and keys ----

function setupShell({ os, Vue, dispose, run, clearAll }) {
  // What is watched is the finished text, so the subtitle is set at once and then only when the
  // text itself changes. Vue also hands setSub the previous text as a second argument.
  dispose.add(Vue.watch(() => tr(os, 'sub'), os.setSub, { immediate: true }));
  // What each registration returns goes to the clean-ups, so that a shortcut can end with its
  // window. The keys call the same functions as the buttons, but without the disabled state of
  // those buttons.
  dispose.add(os.shortcuts.add('mod+enter', run));
  dispose.add(os.shortcuts.add('mod+k', clearAll));
}

// ---- 装配（勿动）：Only the list of operations and what the template gets may change ----

function makeSetup({ os, Vue }) {
  // Vue is handed in, not imported, and the state is created within the returned setup function,
  // so two mounts share nothing.
  const { computed, onBeforeUnmount, onMounted, reactive, ref } = Vue;
  return () => {
    const tt = computed(() => textsOf(os));
    // The thoughts begin folded. The user's choice to open them is not reset by a run, so they
    // stay open for the next one.
    const state = reactive({ input: '', text: '', thinking: '', thinkOpen: false, busy: false });
    // Empty until loadModels has found one, so Run is disabled during the search as well.
    const models = reactive({ text: '' });
    const [appEl, inputEl, resultEl] = [ref(null), ref(null), ref(null)];
    const dispose = createDispose();
    // Comes before setupShell, which needs run and clearAll. It also adds its clean-up first, so
    // the closed mark is set last, after the shortcuts and the subtitle watcher have been
    // released.
    const api = createToolApi({ os, Vue, state, models, resultEl, dispose });

    // The input gets the focus only after the search for a model. The window may have closed by
    // then, and the element is null in that case.
    onMounted(async () => {
      await loadModels({ os, models });
      inputEl.value?.focus();
    });
    setupShell({ os, Vue, dispose, ...api });
    onBeforeUnmount(dispose.run);
    // Refs returned under the same names as in the template receive their elements when it is
    // mounted. Renaming one here means renaming its ref there, or it stays null.
    return { os, tt, state, models, appEl, inputEl, resultEl, ...api };
  };
}

export default {
  styles: STYLES,

  // Returns the function that closes the app. Unmounting leads to the clean-ups by way of
  // onBeforeUnmount.
  mount({ el, os, Vue }) {
    const app = Vue.createApp({ setup: makeSetup({ os, Vue }), template: TEMPLATE });
    app.mount(el);
    return () => app.unmount();
  },

  // ==== 业务区：Self-test. `app verify` runs it; no case may reach a real model ====

  async selfTest({ os, assert, mock }) {
    // Checks that the answer has a model that is a string, which is the one property loadModels
    // reads.
    await assert.case('pick-model', async () => {
      const { model } = await os.pickModel();
      assert.equal(typeof model, 'string');
    });

    await assert.case('llm-ask-envelope', async () => {
      const entry = { name: 'm/text', capability: 'text', input: ['text'], output: ['text'] };
      // Stands in for the model and answers both actions in the shape that run reads: the full
      // text in data.text. The options default to an empty object, so a call without them works
      // too.
      mock.invoke('llm', async ({ action, model }, { onDelta } = {}) => {
        if (action === 'list') return { ok: true, text: '', data: { default: 'm/text', models: [entry] }, file: null };
        // The piece is sent before the result is returned, the order in which run meets them. The
        // callback is optional, as a caller may not want the stream.
        onDelta?.({ text: 'hi', kind: 'text' });
        return { ok: true, text: 'hi', data: { text: 'hi', model }, file: null };
      });
      let streamed = '';
      const onDelta = ({ text }) => (streamed += text);
      // Both ways in which an answer arrives are checked: the result gives 'hi' whole, and the
      // pieces joined by onDelta give 'hi' too. This tests the form of the call, not run itself.
      const { data } = await os.invoke('llm', { action: 'ask', model: 'm/text', prompt: 'x' }, { onDelta });
      assert.equal(data.text, 'hi');
      assert.equal(streamed, 'hi');
    });
  },
};
