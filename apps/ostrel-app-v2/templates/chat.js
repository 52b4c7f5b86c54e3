// A conversation with the agent in a window of its own. Copy this file as your app's app.js.
// 业务区 sections are yours to rewrite. 壳层 and 装配 sections stay as they are (勿动: do not touch).
// The frame: va-vstack (a column), va-fill (takes the room that is left), va-bar (a row of fixed height).

// ==== 业务区：Texts ====

const L = {
  'zh-CN': {
    hint: '问我任何事',
    hintSub: '回答边生成边显示，工具调用与产物都会在这里呈现',
    tips: ['帮我梳理一下思路', '用表格对比几个方案', '把这段话改写得更简洁'],
    ph: '输入消息…',
    send: '发送',
    stop: '停止',
    asking: 'VovazoRE 思考中…',
    newChat: '新对话',
    sub: '智能对话',
  },
  en: {
    hint: 'Ask me anything',
    hintSub: 'Answers stream in as they generate; tool calls and artifacts show up here',
    tips: ['Help me think this through', 'Compare the options in a table', 'Rewrite this more concisely'],
    ph: 'Type a message…',
    send: 'Send',
    stop: 'Stop',
    asking: 'VovazoRE is thinking…',
    newChat: 'New chat',
    sub: 'AI chat',
  },
};

const textsOf = (os) => L[os.lang] ?? L.en;

function tr(os, key, vars = {}) {
  let text = textsOf(os)[key] ?? key;
  for (const [name, value] of Object.entries(vars)) text = text.replace(`{${name}}`, () => String(value));
  return text;
}

/** Enter also confirms a word in an input method, and must not send it. */
const imeSafe = (fn) => (event) => {
  if (!event.isComposing && event.keyCode !== 229) fn();
};

// ==== 业务区：Styles ====

const STYLES = `
  .btn { display: inline-flex; flex: none; align-items: center; justify-content: center; gap: 6px;
    height: var(--control-h); padding: 0 var(--space-3); border: 1px solid var(--line-strong);
    border-radius: var(--radius); background: var(--bg-2); color: var(--fg); font: 500 var(--text-md) / 1 var(--font);
    cursor: pointer; }
  .btn:hover:not(:disabled) { background: color-mix(in srgb, var(--bg-2), var(--fg) 6%); }
  .btn:disabled { opacity: 0.5; cursor: not-allowed; }
  .btn.primary { border-color: transparent; background: var(--accent); color: var(--on-accent); }
  .btn.primary:hover:not(:disabled) { background: color-mix(in srgb, var(--accent), var(--fg) 12%); }
  .btn.danger { color: var(--danger); }
  .btn.icon-only { aspect-ratio: 1; padding: 0; }
  .btn-ico { display: inline-flex; flex: none; font-size: 1.2em; }

  .app { position: relative; height: 100%; color: var(--fg); font: var(--text-body) / var(--leading) var(--font);
    accent-color: var(--accent); }

  .welcome { display: flex; flex-direction: column; align-items: center; gap: var(--space-2); max-width: 380px;
    margin: auto; padding: var(--space-6) var(--space-4); text-align: center; }
  .welcome-icon { display: grid; place-items: center; width: 50px; height: 50px; margin-bottom: var(--space-1);
    border-radius: var(--radius-xl); background: var(--accent-soft); color: var(--accent-text); font-size: 24px; }
  .welcome-title { font-size: var(--text-lg); font-weight: 600; }
  .welcome-text { color: var(--fg-dim); font-size: var(--text-md); }
  .tips { display: flex; flex-wrap: wrap; justify-content: center; gap: var(--space-2); margin-top: var(--space-3); }
  .tip { padding: 6px var(--space-3); border: 1px solid var(--line-strong); border-radius: var(--radius-pill);
    background: none; color: var(--fg-dim); font: var(--text-sm) / 1.4 var(--font); cursor: pointer; }
  .tip:hover { border-color: var(--accent); color: var(--fg); }

  .ask-bar { margin: var(--space-2) var(--space-3) var(--space-3); padding: var(--space-1);
    border: 1px solid var(--line-strong); border-radius: var(--radius-lg); background: var(--bg-input); }
  .ask-bar:focus-within { border-color: var(--accent); }
  .ask-input { flex: 1; min-width: 0; padding: 0 var(--space-2); border: 0; outline: none; background: none;
    color: var(--fg); font: inherit; }
  .ask-input::placeholder { color: var(--fg-faint); }
`;

// ==== 业务区：Template ====

const TEMPLATE = `
  <div ref="appEl" class="app va-vstack">
    <ostrel-chat-view class="va-fill" :items="chat.items" :busy="chat.busy"
      @confirm="(item, allow, scope) => chat.answerConfirm(item, allow, scope)"
      @clarify="(item, answers) => chat.answerClarify(item, answers)">
      <template #empty>
        <div class="welcome">
          <span class="welcome-icon" v-html="os.icon('sparkles')"></span>
          <div class="welcome-title">{{ tt.hint }}</div>
          <div class="welcome-text">{{ tt.hintSub }}</div>
          <div class="tips">
            <button v-for="tip in tt.tips" :key="tip" class="tip" type="button" @click="useTip(tip)">{{ tip }}</button>
          </div>
        </div>
      </template>
    </ostrel-chat-view>
    <div class="ask-bar va-bar">
      <input ref="askEl" v-model="q" class="ask-input" :placeholder="tt.ph" :aria-label="tt.ph"
        @keydown.enter="askEnter">
      <button v-if="chat.busy" class="btn danger icon-only" type="button" :title="tt.stop" :aria-label="tt.stop"
        @click="chat.stop()"><span class="btn-ico" v-html="os.icon('stop')"></span></button>
      <button v-else class="btn primary icon-only" type="button" :title="tt.send" :aria-label="tt.send"
        :disabled="!q.trim()" @click="runAsk"><span class="btn-ico" v-html="os.icon('send')"></span></button>
    </div>
  </div>
`;

// ---- 壳层（勿动）：Clean-ups, run last added first when the window closes ----

function createDispose() {
  const cleanups = [];
  return {
    add(fn) {
      if (typeof fn === 'function') cleanups.push(fn);
    },
    run() {
      while (cleanups.length > 0) cleanups.pop()();
    },
  };
}

// ==== 业务区：Prompt ====

/**
 * What the agent is asked. The user's bubble shows it too, as it stands here. To show only the user's words above
 * instructions of yours, let runAsk call `chat.ask(buildPrompt(text), { echo: text })`.
 */
function buildPrompt(text) {
  return text;
}

// ---- 壳层（勿动）：The conversation ----

function createChatApi({ os, chat, q, askEl }) {
  async function runAsk() {
    const text = q.value.trim();
    if (!text || chat.busy) return;
    q.value = '';
    os.setStatus({ state: 'thinking', title: tr(os, 'asking') });
    await chat.ask(buildPrompt(text)).catch(() => {
      // The conversation shows why.
    });
    // The window may have closed meanwhile, and the session with it.
    if (chat.disposed) return;
    os.setStatus(null);
    if (chat.sid) await remember(chat.sid);
  }

  async function remember(sid) {
    await (sid ? os.storage.set('askSid', sid) : os.storage.remove('askSid')).catch(() => {
      // This conversation goes on; only the next window will begin with another.
    });
  }

  async function restore() {
    chat.sid = await os.storage.get('askSid', '').catch(() => '');
    if (!chat.sid) return;
    await chat.loadHistory({ attach: true }).catch(() => {
      // The session has been deleted.
      chat.sid = '';
    });
  }

  async function newChat() {
    if (chat.busy) return;
    chat.detach();
    chat.reset();
    chat.sid = '';
    await remember('');
  }

  function useTip(text) {
    q.value = text;
    askEl.value?.focus();
  }

  return { runAsk, restore, newChat, useTip, askEnter: imeSafe(runAsk) };
}

// ---- 壳层（勿动）：Menus and subtitle, in the user's language ----

function setupShell({ os, Vue, dispose, newChat }) {
  function apply() {
    const accel = 'mod+n';
    os.setMenu([
      { label: tr(os, 'sub'), items: [{ label: tr(os, 'newChat'), icon: 'chat', accel, onClick: newChat }] },
    ]);
    os.setSub(tr(os, 'sub'));
  }
  dispose.add(Vue.watch(() => os.lang, apply, { immediate: true }));
}

// ---- 装配（勿动）：You may add state of your own, and name it in the last line for the template ----

function makeSetup({ os, Vue }) {
  const { computed, onBeforeUnmount, onMounted, ref } = Vue;
  return () => {
    const tt = computed(() => textsOf(os));
    const q = ref('');
    const chat = os.chat.createSession();
    const [appEl, askEl] = [ref(null), ref(null)];
    const dispose = createDispose();
    const api = createChatApi({ os, chat, q, askEl });

    onMounted(async () => {
      await api.restore();
      askEl.value?.focus();
    });
    setupShell({ os, Vue, dispose, newChat: api.newChat });
    onBeforeUnmount(dispose.run);
    return { os, tt, q, chat, appEl, askEl, ...api };
  };
}

export default {
  styles: STYLES,

  mount({ el, os, Vue }) {
    const app = Vue.createApp({ setup: makeSetup({ os, Vue }), template: TEMPLATE });
    app.mount(el);
    return () => app.unmount();
  },

  // ==== 业务区：Self-test. `app verify` runs it, with storage in memory and no real model ====

  async selfTest({ os, assert, mock }) {
    await assert.case('storage-sid', async () => {
      await os.storage.set('askSid', 's1');
      assert.equal(await os.storage.get('askSid', null), 's1');
    });

    await assert.case('chat-session', async () => {
      mock.ask(async (prompt, { onEvent }) => {
        const { delta, assistant, turnEnd } = os.WS_EVENTS.turn;
        onEvent({ e: delta, text: 'hel', kind: 'text' });
        onEvent({ e: assistant, message: { role: 'assistant', content: 'hello' } });
        onEvent({ e: turnEnd });
        return { sid: 't', text: 'hello', files: [], tools: [] };
      });
      const chat = os.chat.createSession();
      const { text } = await chat.ask('ping');
      assert.equal(text, 'hello');
      assert.equal(chat.items.length, 2);
      assert.equal(chat.items[1].content, 'hello', 'the finished answer replaces the streamed one');
      assert.ok(!chat.busy);
      chat.dispose();
    });
  },
};
