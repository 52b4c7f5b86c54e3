// A list at the side and the selected item beside it. Copy this file as your app's app.js.
// 业务区 sections are yours to rewrite. 壳层 and 装配 sections stay as they are (勿动: do not touch).
// The frame: va-hstack (columns side by side), va-vstack (a column), va-fill (takes the room that is left),
// va-scroll (scrolls its content), va-bar (a row of fixed height).

// ==== 业务区：Texts ====

const L = {
  'zh-CN': {
    listTitle: '条目',
    add: '添加条目…',
    empty: '还没有条目',
    emptySub: '在上方输入名称，回车即可新建第一条',
    del: '删除',
    pickHint: '未选中条目',
    pickHintSub: '在左侧列表点任意条目，详情会显示在这里',
    name: '名称',
    note: '备注',
    notePh: '写点什么…',
    clear: '清空全部',
    menuAdd: '新建条目',
    sub: '{n} 条',
    resize: '拖动调整宽度',
    unsaved: '未能保存',
  },
  en: {
    listTitle: 'Items',
    add: 'Add an item…',
    empty: 'No items yet',
    emptySub: 'Type a name above and press Enter to create the first one',
    del: 'Delete',
    pickHint: 'Nothing selected',
    pickHintSub: 'Pick any item on the left and its details show up here',
    name: 'Name',
    note: 'Note',
    notePh: 'Write something…',
    clear: 'Clear all',
    menuAdd: 'New item',
    sub: '{n} items',
    resize: 'Drag to resize',
    unsaved: 'Not saved',
  },
};

/**
 * An exact match on the language code picks the table, so 'en-GB' or 'zh-TW' gets the English
 * texts just as an unknown code does.
 */
const textsOf = (os) => L[os.lang] ?? L.en;

/**
 * A key that the table lacks comes back as the text itself, so a forgotten text shows as its key.
 * With n = 3, the English 'sub' goes from '{n} items' to '3 items'.
 */
function tr(os, key, vars = {}) {
  let text = textsOf(os)[key] ?? key;
  // The value is given through a function because a plain replacement string would have its $
  // patterns, such as $&, expanded. Each name replaces the first place where it stands in the
  // text.
  for (const [name, value] of Object.entries(vars)) text = text.replace(`{${name}}`, () => String(value));
  return text;
}

/** Enter also confirms a word in an input method, and must not add it. */
const imeSafe = (fn) => (event) => {
  // Key code 229 is what browsers report for a key that an input method handles, and some send it
  // for the confirming Enter when isComposing is already false. Both checks are needed. The
  // wrapped function is called without the event.
  if (!event.isComposing && event.keyCode !== 229) fn();
};

// ==== 业务区：Styles (add rules, remove none) ====

const STYLES = `
  .btn { display: inline-flex; flex: none; align-items: center; justify-content: center; gap: 6px;
    height: var(--control-h); padding: 0 var(--space-3); border: 1px solid var(--line-strong);
    border-radius: var(--radius); background: var(--bg-2); color: var(--fg); font: 500 var(--text-md) / 1 var(--font);
    cursor: pointer; }
  .btn:hover:not(:disabled) { background: color-mix(in srgb, var(--bg-2), var(--fg) 6%); }
  .btn:disabled { opacity: 0.5; cursor: not-allowed; }
  .btn.ghost { border-color: transparent; background: none; color: var(--fg-dim); }
  .btn.ghost:hover:not(:disabled) { background: var(--bg-hover); color: var(--fg); }
  .btn.sm { height: var(--control-h-sm); padding: 0 10px; border-radius: var(--radius-sm); font-size: var(--text-sm); }
  .btn.icon-only, .btn.sm.icon-only { aspect-ratio: 1; padding: 0; }
  .btn-ico { display: inline-flex; flex: none; font-size: 1.2em; }
  .field { width: 100%; min-width: 0; min-height: var(--control-h); padding: 5px 10px;
    border: 1px solid var(--line-strong); border-radius: var(--radius); background: var(--bg-input); color: var(--fg);
    font: var(--text-md) / 20px var(--font); }
  .field::placeholder { color: var(--fg-faint); }
  .field:focus { border-color: var(--accent); outline: none; box-shadow: var(--focus-ring); }
  .field.sm { min-height: var(--control-h-sm); padding: 2px var(--space-2); border-radius: var(--radius-sm);
    font-size: var(--text-sm); }
  .form-row { display: flex; flex-direction: column; gap: 6px; margin-bottom: var(--space-4); }
  .form-row > label { color: var(--fg-dim); font-size: var(--text-sm); font-weight: 500; }

  :host { container-type: inline-size; }
  .app { position: relative; height: 100%; color: var(--fg); font: var(--text-body) / var(--leading) var(--font);
    accent-color: var(--accent); }

  .side { flex: none; width: var(--side-width); border-right: 1px solid var(--line); background: var(--bg-soft); }
  .side-head { padding: var(--space-3) var(--space-3) var(--space-2); font-size: var(--text-md); font-weight: 600; }
  .badge { padding: 0 7px; border-radius: var(--radius-pill); background: var(--bg-hover); color: var(--fg-dim);
    font-size: var(--text-xs); font-weight: 500; line-height: 18px; }
  .side-add { padding: 0 var(--space-3) var(--space-2); }
  .list { margin: 0; padding: 0 var(--space-2) var(--space-2); list-style: none; }
  .row { display: flex; align-items: center; border-radius: var(--radius); }
  .row:hover { background: var(--bg-hover); }
  .row.active { background: var(--accent-soft); }
  .row-name { flex: 1; min-width: 0; height: 34px; padding: 0 var(--space-2); overflow: hidden; border: 0;
    border-radius: var(--radius); background: none; color: inherit; font: var(--text-md) / 34px var(--font);
    text-align: start; text-overflow: ellipsis; white-space: nowrap; cursor: pointer; }
  .row.active .row-name { color: var(--accent-text); font-weight: 500; }
  .row-del { margin-right: var(--space-1); opacity: 0; }
  .row:hover .row-del, .row-del:focus-visible { opacity: 1; }
  @media (hover: none) { .row-del { opacity: 1; } }

  .resizer { position: relative; z-index: 1; flex: none; width: 5px; margin: 0 -2px; cursor: col-resize;
    touch-action: none; }
  .resizer::after { content: ''; position: absolute; inset: 0 2px; }
  .resizer:hover::after, .resizer.active::after { background: var(--accent); opacity: 0.55; }

  .detail { padding: var(--space-5) var(--space-6) var(--space-5) var(--space-5); }
  .detail-form { max-width: 720px; }

  .empty { display: flex; flex-direction: column; align-items: center; gap: var(--space-2); max-width: 320px;
    margin: auto; padding: var(--space-6) var(--space-4); text-align: center; }
  .empty-icon { display: grid; place-items: center; width: 44px; height: 44px; margin-bottom: var(--space-1);
    border-radius: var(--radius-lg); background: var(--bg-hover); color: var(--fg-dim); font-size: 22px; }
  .empty-title { font-weight: 600; }
  .empty-text { color: var(--fg-dim); font-size: var(--text-sm); }
  .empty .btn { margin-top: var(--space-2); }

  /* In a narrow window the list stands above the item. */
  @container (width < 460px) {
    .app { flex-direction: column; }
    .side { width: auto; height: 42%; border-right: 0; border-bottom: 1px solid var(--line); }
    .resizer { display: none; }
    .detail { padding: var(--space-4); }
  }
`;

// ==== 业务区：Template (keep the va- classes of the frame) ====

const TPL_SIDE = `
  <div class="side va-vstack" :style="{ '--side-width': sideWidth + 'px' }">
    <div class="side-head va-bar">{{ tt.listTitle }}<span class="badge">{{ items.length }}</span></div>
    <div class="side-add va-bar">
      <input ref="addEl" v-model="draft" class="field sm" :placeholder="tt.add" :aria-label="tt.add"
        :disabled="!loaded" @keydown.enter="addEnter">
      <button class="btn sm icon-only" type="button" :title="tt.menuAdd" :aria-label="tt.menuAdd" :disabled="!loaded"
        @click="add"><span class="btn-ico" v-html="os.icon('plus')"></span></button>
    </div>
    <div class="va-fill va-scroll">
      <div v-if="loaded && items.length === 0" class="empty">
        <span class="empty-icon" v-html="os.icon('layers')"></span>
        <div class="empty-title">{{ tt.empty }}</div>
        <div class="empty-text">{{ tt.emptySub }}</div>
        <button class="btn sm" type="button" @click="focusAdd">{{ tt.menuAdd }}</button>
      </div>
      <ul v-else class="list" :aria-label="tt.listTitle">
        <li v-for="item in items" :key="item.id" class="row" :class="{ active: item.id === sel }">
          <button class="row-name" type="button" :aria-current="item.id === sel" @click="sel = item.id">
            {{ item.name || '—' }}</button>
          <button class="btn ghost sm icon-only row-del" type="button" :title="tt.del"
            :aria-label="tt.del + ' ' + item.name" @click="removeItem(item)">
            <span class="btn-ico" v-html="os.icon('trash')"></span></button>
        </li>
      </ul>
    </div>
  </div>
`;

/**
 * The fields write straight into the item object in the list, so the name at the side changes with
 * each key. Typing only marks the list as unsaved through edited; the change event, which comes
 * when the field is left, saves it. Until the list is loaded neither branch shows, so the hint
 * does not flash up first.
 */
const TPL_MAIN = `
  <div class="va-vstack va-fill">
    <div v-if="current" class="detail va-fill va-scroll">
      <div class="detail-form">
        <div class="form-row">
          <label for="item-name">{{ tt.name }}</label>
          <input id="item-name" v-model="current.name" class="field" @input="edited" @change="persist">
        </div>
        <div class="form-row">
          <label for="item-note">{{ tt.note }}</label>
          <textarea id="item-note" v-model="current.note" class="field" rows="6" :placeholder="tt.notePh"
            @input="edited" @change="persist"></textarea>
        </div>
      </div>
    </div>
    <div v-else-if="loaded" class="empty">
      <span class="empty-icon" v-html="os.icon('caretLeft')"></span>
      <div class="empty-title">{{ tt.pickHint }}</div>
      <div class="empty-text">{{ tt.pickHintSub }}</div>
    </div>
  </div>
`;

/**
 * The two parts are put in once, when the module loads, while the {{ }} places are left for Vue.
 * The root element is what startResize measures, so the side column has to begin at its left edge.
 */
const TEMPLATE = `
  <div ref="appEl" class="app va-hstack">
    ${TPL_SIDE}
    <div ref="resizerEl" class="resizer" :title="tt.resize" @pointerdown="startResize" @dblclick="resetWidth"></div>
    ${TPL_MAIN}
  </div>
`;

// ---- 壳层（勿动）：Clean-ups, run last added first when the window closes ----

function createDispose() {
  // Both functions reach this array through the closure and not through this, which is why
  // dispose.run can be handed to onBeforeUnmount bare.
  const cleanups = [];
  return {
    // Anything but a function is passed over, so the result of a call can be added without first
    // checking that it is a clean-up.
    add(fn) {
      if (typeof fn === 'function') cleanups.push(fn);
    },
    // Each clean-up is taken off the list before it is called, so a second run does not repeat it,
    // and one that is added during the run is still called.
    run() {
      while (cleanups.length > 0) cleanups.pop()();
    },
  };
}

// ---- 壳层（勿动）：The stored list, which other windows of the app change as well ----

/** `mine`, with what others have made of the list since it was `before`. An item that both changed is as in `mine`. */
function mergeLists(before, mine, stored) {
  // Items are compared by their JSON text, so the order of the properties counts as well as their
  // values.
  const known = new Map(before.map((item) => [item.id, JSON.stringify(item)]));
  // True for an edited item and also for a new one: the map has no text for an unknown id, and
  // undefined differs from any text.
  const isChanged = (item) => known.get(item.id) !== JSON.stringify(item);
  // Nobody else has added, removed or edited anything, so the list goes back as it is, with its
  // own order and deletions.
  if (stored.length === before.length && !stored.some(isChanged)) return mine;
  const own = new Map(mine.map((item) => [item.id, item]));
  // A stored item stays if it is still here or if someone else added it. One that was known before
  // and is gone from here was deleted here, and is dropped.
  const kept = stored.filter(({ id }) => own.has(id) || !known.has(id));
  // These are the items the store lacks although they are new or edited here. An edit here
  // therefore outlives a deletion elsewhere, while an untouched item that was deleted elsewhere
  // goes.
  const added = mine.filter((item) => isChanged(item) && !stored.some(({ id }) => id === item.id));
  // Own additions come first, then the stored order. With ids 1 and 2 before, 3 and an edited 1
  // here, and 1, 2 and 4 in the store, the outcome is 3, the edited 1, then 4.
  return [...added, ...kept.map((item) => (own.has(item.id) && isChanged(own.get(item.id)) ? own.get(item.id) : item))];
}

/**
 * Saving is a three-way merge: the list last agreed with the store, the list on screen, and what
 * the store holds now. The functions share the first of these and a queue, and change the screen
 * through items.
 */
function createStoredList({ os, items }) {
  // The base of the next merge. It must match what was last read from or written to the store,
  // since deletions and edits are recognised only by comparing with it.
  let before = [];
  // Saves run one after another, because two at once would read the same stored list and the later
  // write would undo the earlier. A failed save is caught before the next is chained, so it
  // rejects for its own caller without stopping the queue.
  let queue = Promise.resolve();
  const read = () => os.storage.get('items', []);
  // A deep, plain copy without Vue's proxies. Typing that goes on during a save cannot change a
  // list taken this way.
  const shown = () => JSON.parse(JSON.stringify(items.value));

  // The screen gets copies of the items. If it shared the objects with the base, an edit would
  // change both and mergeLists would see no difference.
  async function load() {
    before = await read();
    items.value = before.map((item) => ({ ...item }));
  }

  // The order is read, merge, write, and only then move the base. If the write fails the base
  // stays as it was, so the next save still finds the same changes and sends them again.
  async function exchange() {
    const mine = shown();
    const merged = mergeLists(before, mine, await read());
    await os.storage.set('items', merged);
    before = merged;
    // The user may have gone on meanwhile.
    const latest = mergeLists(mine, shown(), merged);
    // Here the list that was sent is the base, so edits made during the save are kept and items
    // from other windows come in. The screen is replaced only if something differs, and again with
    // copies, as the items may be shared with the new base.
    if (JSON.stringify(latest) !== JSON.stringify(shown())) items.value = latest.map((item) => ({ ...item }));
  }

  return {
    load,
    /** Rejects when the list could not be saved. It stays on screen, and goes out with the next change. */
    save: () => (queue = queue.catch(() => {}).then(exchange)),
  };
}

// ==== 业务区：The list. What it returns, the template has: state of your own (Vue.ref) as well as operations ====

function createListApi({ os, Vue, draft, items, sel, save, dispose }) {
  // Found by id each time, because a save may replace every item object and a reference kept from
  // before would then point to one no longer in the list. It is null when nothing is selected or
  // the item has gone.
  const current = Vue.computed(() => items.value.find(({ id }) => id === sel.value) ?? null);
  let unsaved = false;
  const edited = () => (unsaved = true);
  // A field that is still being typed in when the window closes has not reported its change.
  dispose.add(() => unsaved && persist());

  // A failure is shown to the user and goes no further, so add, removeItem and clearAll need not
  // handle it.
  async function persist() {
    // Cleared before the wait and not after it: a key typed during the save sets it again, and
    // closing the window then still saves.
    unsaved = false;
    await save().catch((error) => {
      os.notify(tr(os, 'unsaved'), error.message, { type: 'error' });
    });
  }

  function add() {
    const name = draft.value.trim();
    if (!name) return undefined;
    // The id is a number, the time in milliseconds. The row's key, the selection and mergeLists
    // all tell items apart by it, so it must not change later.
    const item = { id: Date.now(), name, note: '' };
    // New items go to the front, which is also where mergeLists puts them.
    items.value.unshift(item);
    sel.value = item.id;
    draft.value = '';
    return persist();
  }

  function removeItem({ id }) {
    items.value = items.value.filter((item) => item.id !== id);
    // Comes after the filter, so the first item that is left is chosen, or null when the list is
    // now empty. Deleting another item leaves the selection alone.
    if (sel.value === id) sel.value = items.value[0]?.id ?? null;
    return persist();
  }

  // Removes the items this window knows of. One that another window has added since the last
  // exchange is not in the base, so the merge keeps it and it appears here after the save.
  async function clearAll() {
    if (!(await os.confirm(`${tr(os, 'clear')}?`))) return;
    items.value = [];
    sel.value = null;
    await persist();
  }

  return { current, edited, persist, add, removeItem, clearAll, addEnter: imeSafe(add) };
}

// ---- 壳层（勿动）：The divider ----

const SIDE_WIDTH = 260;

/**
 * The width lives under a storage key of its own and is written whole, without the merge that the
 * list needs, so the last window to write it wins.
 */
function createResizeApi({ os, sideWidth, appEl }) {
  async function keepWidth() {
    await os.storage.set('sideWidth', sideWidth.value).catch(() => {
      // The next window will begin with another width.
    });
  }

  /** The divider captures the pointer, so it gets every move and nothing listens on the page. */
  function startResize(event) {
    // Kept in a variable because currentTarget is null once the event has been dispatched, and the
    // later handlers still need the element.
    const divider = event.currentTarget;
    const { left, width } = appEl.value.getBoundingClientRect();
    // The user may have enlarged the content of windows.
    const room = appEl.value.clientWidth;
    // The rectangle is measured as drawn on screen, clientWidth in the window's own pixels. Drawn
    // 1200 wide with a clientWidth of 800, the scale is 1.5, and a pointer 450 from the left edge
    // gives a width of 300.
    const scale = width / room;
    function move({ clientX }) {
      // At least 180 is kept for the list and 280 for the item: with 800 of room the width stays
      // between 180 and 520. Below 460 both cannot be met and 180 wins; that is also the width
      // under which the styles hide the divider.
      sideWidth.value = Math.max(180, Math.min((clientX - left) / scale, room - 280));
    }
    // Both listeners go, or the next drag would add to them. The width is stored here, once for a
    // drag, and not at each move.
    function end() {
      divider.classList.remove('active');
      divider.removeEventListener('pointermove', move);
      divider.removeEventListener('lostpointercapture', end);
      void keepWidth();
    }
    event.preventDefault();
    divider.setPointerCapture(event.pointerId);
    divider.classList.add('active');
    divider.addEventListener('pointermove', move);
    // Comes when the pointer is let go, and also when the system takes it away.
    divider.addEventListener('lostpointercapture', end);
  }

  // The default is stored too, so the next window does not return to the width that was dragged
  // before.
  function resetWidth() {
    sideWidth.value = SIDE_WIDTH;
    return keepWidth();
  }

  return { startResize, resetWidth };
}

// ---- 壳层（勿动）：Menus and subtitle, in the user's language ----

function setupShell({ os, Vue, dispose, items, focusAdd, clearAll }) {
  // The labels are handed over as finished text, so the whole menu has to be set again when the
  // language changes.
  function applyMenu() {
    const entries = [
      { label: tr(os, 'menuAdd'), icon: 'plus', accel: 'mod+n', onClick: focusAdd },
      'separator',
      { label: tr(os, 'clear'), icon: 'trash', danger: true, onClick: clearAll },
    ];
    os.setMenu([{ label: tr(os, 'listTitle'), items: entries }]);
  }
  const applySub = () => os.setSub(tr(os, 'sub', { n: items.value.length }));
  // The first run comes at once and sets the menu at the start. Vue.watch returns the function
  // that stops it, and that is what is kept for closing.
  dispose.add(Vue.watch(() => os.lang, applyMenu, { immediate: true }));
  // Only the language and the number of items are watched, so typing in a name or note does not
  // set the subtitle again.
  dispose.add(Vue.watch(() => [os.lang, items.value.length], applySub, { immediate: true }));
}

// ---- 装配（勿动）：Only the list of operations and what the template gets may change ----

function makeSetup({ os, Vue }) {
  // The function returned is the component's setup. All state is made inside it, so each mount has
  // its own.
  const { computed, onBeforeUnmount, onMounted, ref } = Vue;
  return () => {
    const tt = computed(() => textsOf(os));
    const [items, sel, draft] = [ref([]), ref(null), ref('')];
    // Adding is disabled in the template until this is true. Loading replaces the whole list, and
    // would wipe out an item added before it.
    const loaded = ref(false);
    const sideWidth = ref(SIDE_WIDTH);
    const [appEl, addEl, resizerEl] = [ref(null), ref(null), ref(null)];
    const dispose = createDispose();
    const stored = createStoredList({ os, items });
    const list = createListApi({ os, Vue, draft, items, sel, save: stored.save, dispose });
    const resize = createResizeApi({ os, sideWidth, appEl });
    const focusAdd = () => addEl.value?.focus();

    // The selection is set before loaded, so the first item shows at once and not the hint to pick
    // one. A width that cannot be read falls back to the default and does not keep the list from
    // loading.
    onMounted(async () => {
      sideWidth.value = await os.storage.get('sideWidth', SIDE_WIDTH).catch(() => SIDE_WIDTH);
      await stored.load();
      sel.value = items.value[0]?.id ?? null;
      loaded.value = true;
    });
    setupShell({ os, Vue, dispose, items, focusAdd, clearAll: list.clearAll });
    // Runs while the component's state is still there. The watchers stop first, and the save of an
    // unfinished edit, added earliest, comes last.
    onBeforeUnmount(dispose.run);
    const elements = { appEl, addEl, resizerEl };
    return { os, tt, items, sel, draft, loaded, sideWidth, focusAdd, ...elements, ...list, ...resize };
  };
}

export default {
  styles: STYLES,

  // The function returned closes the app. Unmounting sets off onBeforeUnmount, and with it the
  // clean-ups and the last save.
  mount({ el, os, Vue }) {
    const app = Vue.createApp({ setup: makeSetup({ os, Vue }), template: TEMPLATE });
    app.mount(el);
    return () => app.unmount();
  },

  // ==== 业务区：Self-test. `app verify` runs it, with storage in memory ====

  async selfTest({ os, assert }) {
    // Uses the same key and item shape as the app and replaces the list stored there. It covers
    // the storage alone, not the merge in mergeLists.
    await assert.case('storage-roundtrip', async () => {
      await os.storage.set('items', [{ id: 1, name: 'a', note: '' }]);
      const items = await os.storage.get('items', []);
      assert.equal(items.length, 1);
      assert.equal(items[0].name, 'a');
    });
  },
};
