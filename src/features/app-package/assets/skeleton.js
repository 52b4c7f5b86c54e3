// __TITLE__: a VovazoRE app. The skill ostrel-app-v2 has templates for other kinds of apps, the whole app API, and the
// loop to run before delivery: `app check`, `app verify`, look at the screenshot, mend.

const TITLE = '__TITLE__';

/**
 * Both languages need the same keys, because the fallback to English swaps the whole table, not a
 * single missing text. `{n}` is filled in by `increment`.
 */
const STRINGS = {
  'zh-CN': {
    sub: '你的新应用',
    countCap: '计数',
    inc: '+1',
    askPh: '让 VovazoRE 做点什么…',
    ask: '发送',
    asking: 'VovazoRE 正在思考…',
    hint: '编辑 app.js，就能把这个起点变成任何应用。它演示了数据存储、通知、多语言，以及向智能体提问。',
    saved: '计数已保存：{n}',
  },
  en: {
    sub: 'Your new app',
    countCap: 'Count',
    inc: '+1',
    askPh: 'Ask VovazoRE to do something…',
    ask: 'Send',
    asking: 'VovazoRE is thinking…',
    hint: 'Edit app.js to turn this starter into any app. It shows storage, notifications, languages and asking the agent.',
    saved: 'Count saved: {n}',
  },
};

/**
 * The template also uses `btn`, `field` and `md`, which belong to the control layer of the full
 * style tier. `min-height: 0` lets a long answer scroll inside its box instead of stretching the
 * column.
 */
export default {
  styles: `
    .starter { display: flex; flex-direction: column; gap: var(--space-3); box-sizing: border-box; height: 100%;
      padding: var(--space-5); color: var(--fg); font-family: var(--font); }
    .counter { display: flex; flex: none; flex-direction: column; align-items: center; gap: var(--space-1);
      padding-bottom: var(--space-3); }
    .counter-value { font-size: calc(var(--text-2xl) * 2.4); font-weight: 650; line-height: 1.1;
      font-variant-numeric: tabular-nums; }
    .counter-caption { margin-bottom: var(--space-2); color: var(--fg-dim); font-size: var(--text-sm); }
    .counter .btn { min-width: 96px; }
    .ask-row { display: flex; flex: none; gap: var(--space-2); }
    .ask-row .field { flex: 1; min-width: 0; }
    .answer { display: flex; flex: 1; flex-direction: column; min-height: 0; padding: var(--space-3) var(--space-4);
      overflow-y: auto; scrollbar-gutter: stable; border: 1px solid var(--line); border-radius: var(--radius-lg);
      background: var(--bg-soft); }
    .answer-hint { max-width: 36em; margin: auto; color: var(--fg-dim); font-size: var(--text-sm); text-align: center; }
  `,

  // Builds the Vue app inside `el` and returns the function that takes it down again, which the
  // caller has to keep for closing.
  mount({ el, Vue, os }) {
    const { computed, onMounted, ref, watch } = Vue;
    const app = Vue.createApp({
      setup() {
        const count = ref(0);
        const question = ref('');
        const asking = ref(false);
        const answer = ref('');
        // A language without a table, such as "fr", gets the English one.
        const s = computed(() => STRINGS[os.lang] ?? STRINGS.en);
        // Computed anew as pieces stream in, so the Markdown is rendered while it grows. The
        // template inserts the result as HTML, not as text.
        const answerHtml = computed(() => os.md(answer.value));

        // Storage answers later, so the counter shows 0 until then; the second argument covers a
        // first start, when nothing is stored.
        onMounted(async () => {
          count.value = await os.storage.get('count', 0);
        });
        // Without `immediate` the subtitle would stay unset until the language table changed.
        watch(s, ({ sub }) => os.setSub(sub), { immediate: true });

        // The screen changes first, then storage, then the notice: from 4, a click shows 5, stores
        // 5 and announces 5. If the write fails, no notice claims that it was saved.
        async function increment() {
          count.value += 1;
          await os.storage.set('count', count.value);
          os.notify(TITLE, s.value.saved.replace('{n}', count.value));
        }

        async function ask() {
          const prompt = question.value.trim();
          // A second question during a run is dropped, since both would write into the same
          // `answer`.
          if (!prompt || asking.value) return;
          asking.value = true;
          // The pieces are appended, so the old answer must go first; while it is empty, the
          // template shows the "thinking" text.
          answer.value = '';
          os.setStatus({ state: 'thinking', title: s.value.asking });
          try {
            const result = await os.ask(prompt, {
              // The failure of a model is shown below, and is no fault of the app.
              reportError: false,
              onEvent(event) {
                // Events of other kinds are passed over, as only a delta is a piece of the answer.
                if (event.e === 'delta') answer.value += event.text;
              },
            });
            // The result holds the whole answer, so it replaces what was streamed.
            answer.value = result.text;
          } catch (failure) {
            // The message replaces whatever had been streamed before the failure.
            answer.value = failure.message;
          } finally {
            // Runs after success and failure alike; otherwise the button would stay disabled and
            // the status would go on saying "thinking".
            asking.value = false;
            os.setStatus(null);
          }
        }

        return { count, question, asking, answer, answerHtml, s, increment, ask };
      },
      template: `
        <div class="starter">
          <div class="counter">
            <div class="counter-value" aria-live="polite">{{ count }}</div>
            <div class="counter-caption">{{ s.countCap }}</div>
            <button class="btn primary" type="button" @click="increment">{{ s.inc }}</button>
          </div>
          <form class="ask-row" @submit.prevent="ask">
            <input v-model="question" class="field" :placeholder="s.askPh" :aria-label="s.askPh" />
            <button class="btn" :disabled="asking || !question.trim()">{{ s.ask }}</button>
          </form>
          <div class="answer" tabindex="0" :aria-busy="asking">
            <div v-if="answer" class="md" v-html="answerHtml"></div>
            <p v-else class="answer-hint">{{ asking ? s.asking : s.hint }}</p>
          </div>
        </div>
      `,
    });
    app.mount(el);
    return () => app.unmount();
  },

  // `app verify` runs this, with storage kept in memory and no real model behind `ask`.
  async selfTest({ os, assert, mock }) {
    await assert.case('storage', async () => {
      await os.storage.set('count', 7);
      assert.equal(await os.storage.get('count'), 7);
    });

    await assert.case('ask-mock', async () => {
      // Answers in both ways that `ask` relies on, a streamed delta and a final result, so "ping"
      // must come back as "ok:ping" twice. The default and `?.` allow a call without options or
      // listener.
      mock.ask(async (prompt, { onEvent } = {}) => {
        onEvent?.({ e: 'delta', text: `ok:${prompt}`, kind: 'text' });
        return { sid: 't', text: `ok:${prompt}`, files: [], tools: [] };
      });
      let streamed = '';
      const result = await os.ask('ping', { onEvent: (event) => (streamed += event.text) });
      assert.equal(streamed, 'ok:ping');
      assert.equal(result.text, 'ok:ping');
    });
  },
};
