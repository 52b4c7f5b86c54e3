// A job that takes a while, run by the app's own process, with its progress and result in this window. It belongs with
// the service.js beside it: copy this file as your app's app.js and that one as its service.js.
// 业务区 sections are yours to rewrite. 壳层, 装配 and 协议段 sections stay as they are (勿动: do not touch).

// ==== 业务区：Texts ====

const L = {
  'zh-CN': {
    pick: '选择目录',
    run: '开始统计',
    running: '统计中…',
    cancel: '取消',
    emptyTitle: '还没有统计结果',
    empty: '选择一个工作区目录，后台服务会递归统计其中的文件',
    dir: '目录',
    files: '文件数',
    size: '总体积',
    topExt: '扩展名分布',
    failed: '作业失败',
    ended: '后台服务中途退出，作业没有完成',
    doneMsg: '统计完成',
    sub: '长任务后端示例',
  },
  en: {
    pick: 'Pick folder',
    run: 'Run stats',
    running: 'Scanning…',
    cancel: 'Cancel',
    emptyTitle: 'No stats yet',
    empty: 'Pick a workspace folder; the backend service scans it recursively',
    dir: 'Folder',
    files: 'Files',
    size: 'Total size',
    topExt: 'By extension',
    failed: 'Job failed',
    ended: 'The service ended before the job was done',
    doneMsg: 'Done',
    sub: 'Service job demo',
  },
};

/**
 * Looks the language up at each call, so a caller does not hold on to old texts. A language
 * without a table gets English.
 */
const textsOf = (os) => L[os.lang] ?? L.en;

/**
 * A key without a text comes back as itself. Each variable fills the first place that bears its
 * name: '{n} files' with n = 3 gives '3 files'. The replacement is a function so that a '$&'
 * inside a value stays literal and is not read as a pattern.
 */
function tr(os, key, vars = {}) {
  let text = textsOf(os)[key] ?? key;
  for (const [name, value] of Object.entries(vars)) text = text.replace(`{${name}}`, () => String(value));
  return text;
}

/**
 * Divides by 1024 until the value is below it or GB is reached: 1023 gives '1023 B', 1536 gives
 * '1.5 KB', and 5120 GB stays '5120.0 GB'. Whole bytes carry no decimal. Anything but a finite
 * number, undefined included, gives '-'.
 */
function fmtBytes(bytes) {
  if (!Number.isFinite(bytes)) return '-';
  const units = ['B', 'KB', 'MB', 'GB'];
  let [value, unit] = [bytes, 0];
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${unit === 0 ? value : value.toFixed(1)} ${units[unit]}`;
}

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
  .btn-ico { display: inline-flex; flex: none; font-size: 1.2em; }
  .kv { display: flex; align-items: baseline; gap: var(--space-4); padding: 6px 0; font-size: var(--text-md); }
  .kv + .kv { border-top: 1px solid var(--line); }
  .kv .k { flex: 0 0 min(140px, 36%); color: var(--fg-dim); }
  .kv .v { flex: 1; min-width: 0; overflow-wrap: anywhere; font-variant-numeric: tabular-nums; }

  .app { position: relative; height: 100%; color: var(--fg); font: var(--text-body) / var(--leading) var(--font);
    accent-color: var(--accent); }

  .toolbar { padding: var(--space-3) var(--space-4); border-bottom: 1px solid var(--line); }
  .dir { flex: 1; min-width: 0; overflow: hidden; color: var(--fg-dim); font: var(--text-sm) var(--mono);
    text-overflow: ellipsis; white-space: nowrap; }

  .body { display: flex; flex-direction: column; padding: var(--space-4); }
  .column { width: 100%; max-width: 560px; }
  .track { height: 6px; overflow: hidden; border-radius: var(--radius-pill); background: var(--bg-strong); }
  .track-fill { height: 100%; background: var(--accent); transition: width 0.2s; }
  .progress-line { margin-top: var(--space-2); color: var(--fg-dim); font-size: var(--text-sm);
    font-variant-numeric: tabular-nums; overflow-wrap: anywhere; }
  .heading { margin: var(--space-5) 0 var(--space-1); color: var(--fg-dim); font-size: var(--text-sm);
    font-weight: 600; }

  .empty-note { display: flex; flex-direction: column; align-items: center; gap: var(--space-2); max-width: 320px;
    margin: auto; padding: var(--space-4); text-align: center; }
  .empty-icon { display: grid; place-items: center; width: 44px; height: 44px; margin-bottom: var(--space-1);
    border-radius: var(--radius-lg); background: var(--accent-soft); color: var(--accent-text); font-size: 22px; }
  .empty-title { font-weight: 600; }
  .empty-text { margin-bottom: var(--space-2); color: var(--fg-dim); font-size: var(--text-sm); }

  @media (prefers-reduced-motion: reduce) { .track-fill { transition: none; } }
`;

// ==== 业务区：Template ====

const TEMPLATE = `
  <div ref="appEl" class="app va-vstack">
    <div class="toolbar va-bar">
      <button class="btn" type="button" :disabled="job.busy" @click="pickDir">
        <span class="btn-ico" v-html="os.icon('folder')"></span>{{ tt.pick }}</button>
      <span class="dir" :title="job.dir">{{ job.dir || '—' }}</span>
      <button v-if="job.busy" class="btn danger" type="button" @click="cancel">
        <span class="btn-ico" v-html="os.icon('stop')"></span>{{ tt.cancel }}</button>
      <button v-else class="btn primary" type="button" :disabled="!job.dir" @click="run">
        <span class="btn-ico" v-html="os.icon('play')"></span>{{ tt.run }}</button>
    </div>

    <div class="body va-fill va-scroll">
      <div v-if="job.busy" class="column">
        <div class="track" role="progressbar" :aria-label="tt.running" aria-valuemin="0" aria-valuemax="100"
          :aria-valuenow="job.percent"><div class="track-fill" :style="{ width: job.percent + '%' }"></div></div>
        <div class="progress-line">{{ job.phase ? job.phase + ' ' + job.message : tt.running }} · {{ job.percent }}%</div>
      </div>

      <div v-if="result" class="column">
        <div class="kv"><span class="k">{{ tt.dir }}</span><span class="v">{{ result.dir }}</span></div>
        <div class="kv"><span class="k">{{ tt.files }}</span><span class="v">{{ result.files }}</span></div>
        <div class="kv"><span class="k">{{ tt.size }}</span><span class="v">{{ fmtBytes(result.bytes) }}</span></div>
        <template v-if="result.topExt.length > 0">
          <div class="heading">{{ tt.topExt }}</div>
          <div v-for="[extension, count] in result.topExt" :key="extension" class="kv">
            <span class="k">{{ extension }}</span><span class="v">{{ count }}</span></div>
        </template>
      </div>

      <div v-else-if="!job.busy" class="empty-note">
        <span class="empty-icon" v-html="os.icon('folder')"></span>
        <div class="empty-title">{{ tt.emptyTitle }}</div>
        <div class="empty-text">{{ tt.empty }}</div>
        <button class="btn" type="button" @click="pickDir">{{ tt.pick }}</button>
      </div>
    </div>
  </div>
`;

// ---- 壳层（勿动）：Clean-ups, run last added first when the window closes ----

function createDispose() {
  // Each clean-up is taken off the list before it is called, so a second run finds nothing left to
  // repeat. Neither method uses this, which is why run can be handed to Vue as a bare function.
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

// ---- 协议段（勿动）：The channel to the service ----

function createJobApi({ os, job, result, appId }) {
  // The open channel, or null while none is being listened to. The stops beside it end the
  // subscriptions to its data and its exit.
  let channel = null;
  let stops = [];
  /** Names the run that the window shows. A channel that opens after its run was cancelled belongs to none. */
  let current = null;

  async function run() {
    if (job.busy || !job.dir) return;
    // A fresh symbol marks this run before the wait for the service. If the user cancels and
    // starts again meanwhile, current holds the second run's symbol, so the first channel is
    // closed as it arrives and a late error of the first is not reported.
    const own = Symbol('run');
    current = own;
    // Set before the first await, so that a second click meets the guard above.
    Object.assign(job, { busy: true, percent: 0, phase: '', message: '' });
    result.value = null;
    os.setStatus({ state: 'working', title: tr(os, 'running') });
    os.setIndicator({ icon: 'activity', title: tr(os, 'running'), pulse: true, state: 'recording' });
    try {
      const opened = await os.service.open(appId, { dir: job.dir });
      if (current === own) listen(opened);
      else opened.close();
    } catch (error) {
      if (current === own) fail(error.message);
    }
  }

  function listen(opened) {
    // Remembers whether a message has announced the ending. The exit then decides: after 'done' or
    // 'error' the run settles quietly, without either it is reported as failed. The window
    // therefore stays busy until the channel exits, even when the result is already shown.
    let told = false;
    channel = opened;
    stops = [
      channel.onData((data) => {
        // The call stands before the || so that every message is handled. The other way round,
        // messages after the ending would be skipped.
        told = handle(parse(data)) || told;
      }),
      channel.onExit(() => (told ? settle() : fail(tr(os, 'ended')))),
    ];
  }

  function parse(data) {
    try {
      // Takes text or bytes, and expects one whole JSON message in each piece of data. A JSON null
      // becomes an empty object, whose missing type lets handle ignore it.
      return JSON.parse(typeof data === 'string' ? data : new TextDecoder().decode(data)) ?? {};
    } catch {
      // Not one of the job's messages.
      return {};
    }
  }

  /** Tells whether the message says how the job has ended. */
  function handle(message) {
    switch (message.type) {
      case 'progress':
        // Phase and text are replaced each time, and emptied if the message lacks them. The
        // percentage changes only for a finite number: after 40, a message without one leaves the
        // bar at 40.
        Object.assign(job, { phase: message.phase ?? '', message: message.message ?? '' });
        if (Number.isFinite(message.percent)) job.percent = message.percent;
        return false;
      case 'done':
        result.value = message.result;
        os.notify(tr(os, 'doneMsg'), '', { type: 'success' });
        return true;
      // Only tells the user. The run settles when the channel exits, and since the ending has been
      // told, no second failure is shown.
      case 'error':
        os.notify(tr(os, 'failed'), message.message ?? '', { type: 'error' });
        return true;
      default:
        return false;
    }
  }

  function fail(reason) {
    os.notify(tr(os, 'failed'), reason, { type: 'error' });
    settle();
  }

  // The common end of a run, used after an exit, after a failure and as the cancel button's
  // action. It leaves the result alone, so one that has already arrived stays on show.
  function settle() {
    job.busy = false;
    os.setStatus(null);
    dispose();
  }

  // Clearing current disowns a channel that is still opening. The subscriptions stop before the
  // close, so an exit caused by closing cannot be reported as a failed job. It may be called again
  // or without a run: the list has been emptied and the channel is null.
  function dispose() {
    current = null;
    for (const stop of stops.splice(0)) stop();
    channel?.close();
    channel = null;
    os.setIndicator(null);
  }

  async function pickDir() {
    const picked = await os.pickDir({ path: job.dir || '.' });
    // Leaving the picker without a choice keeps the earlier folder.
    if (!picked) return;
    job.dir = picked.path;
    await os.storage.set('dir', job.dir).catch(() => {
      // The next window will begin without a folder.
    });
  }

  return { run, cancel: settle, pickDir, dispose };
}

// ---- 壳层（勿动）：Subtitle ----

function setupShell({ os, Vue, dispose }) {
  // The getter reads the language through tr, so the subtitle follows a change of it; immediate
  // sets the first one. The watcher's stop function goes to the clean-ups.
  dispose.add(Vue.watch(() => tr(os, 'sub'), os.setSub, { immediate: true }));
}

// ---- 装配（勿动）：You may add state of your own, and name it in the last line for the template ----

function makeSetup({ os, Vue, appId }) {
  const { computed, onBeforeUnmount, onMounted, reactive, ref, shallowRef } = Vue;
  return () => {
    const tt = computed(() => textsOf(os));
    const job = reactive({ dir: '', busy: false, percent: 0, phase: '', message: '' });
    // Shallow, so the view follows only a new value. Replace the result as a whole; a change
    // inside it would not be drawn.
    const result = shallowRef(null);
    const appEl = ref(null);
    const dispose = createDispose();
    // The job's own dispose is renamed beside the clean-up list of that name, and kept out of what
    // the template receives.
    const { dispose: endJob, ...api } = createJobApi({ os, job, result, appId });

    onMounted(async () => {
      // Until the stored folder arrives, or if reading it fails, dir is empty and the run button
      // stays disabled.
      job.dir = await os.storage.get('dir', '').catch(() => '');
    });
    setupShell({ os, Vue, dispose });
    // Added after the subtitle's watcher and so run before it: closing the window first ends the
    // job and closes its channel.
    dispose.add(endJob);
    onBeforeUnmount(dispose.run);
    return { os, tt, job, result, appEl, fmtBytes, ...api };
  };
}

/**
 * Mounting returns the function that unmounts. Unmounting fires onBeforeUnmount, which runs the
 * clean-ups, so the host has to call it for a running job to be let go.
 */
export default {
  styles: STYLES,

  mount({ el, os, Vue, win }) {
    const app = Vue.createApp({ setup: makeSetup({ os, Vue, appId: win.appId }), template: TEMPLATE });
    app.mount(el);
    return () => app.unmount();
  },

  // ==== 业务区：Self-test. `app verify` runs it, without the service: test what can be told without one ====

  async selfTest({ os, assert }) {
    await assert.case('storage-dir', async () => {
      await os.storage.set('dir', 'generated/demo');
      assert.equal(await os.storage.get('dir', ''), 'generated/demo');
    });

    // Covers both forms of the number: bytes without a decimal, and 2048 / 1024 = 2 written with
    // one.
    await assert.case('fmt-bytes', () => {
      assert.equal(fmtBytes(0), '0 B');
      assert.equal(fmtBytes(2048), '2.0 KB');
    });
  },
};
