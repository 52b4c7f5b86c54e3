/*
 * Puts the browser tool through its actions in a real Chromium on small loopback sites, and checks
 * the answers, the files written and the requests that the sites receive. `open` and `act` give
 * the text of an answer; `call` gives the whole result and serves where an error or an attached
 * image matters. References are read from a snapshot by `refOf` and passed to later actions, and
 * `filesOf` finds the written files in an answer. Two of the tests wrap a method of the sessions
 * to bring about a race at an exact moment.
 */
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { createBrowserTool } from '../../../src/features/browser/tool.ts';
import { browserBench, type Site } from '../../support/browser-tool.ts';
import { sendJson, serve } from '../../support/loopback.ts';
import { needs } from '../../support/needs.ts';
import { toolBench } from '../../support/tool-context.ts';

beforeEach((context) => needs(context, 'chromium'));

/**
 * The tall block puts `Send` far out of view, and smooth scrolling keeps it moving for a while
 * once it is scrolled to. A click that aimed too early would miss it.
 */
const FORM = `<title>Sign up</title><style>html { scroll-behavior: smooth }</style>
  <form action="/sent">
    <label>Name <input name="name" value="old"></label>
    <label>Size <select name="size"><option value="s">Small<option value="l">Large</select></label>
    <label><input type="checkbox" name="news"> News</label>
    <div style="height: 3000px; width: 3000px"></div>
    <button>Send</button>
  </form>`;

const SITE: Site = { '/form': FORM, '/sent': '<title>Sent</title><h1>Thanks</h1>' };

/**
 * Gives the digits of the first reference that stands directly before `line`, or `undefined` if
 * there is none: `[ref=12] button "Send"` gives `12` for `button "Send"`. `line` becomes part of a
 * pattern, so special characters in it have their meaning there.
 */
const refOf = (snapshot: string, line: string) => new RegExp(String.raw`\[ref=(\d+)\] ${line}`).exec(snapshot)?.[1];
/**
 * Takes each line that begins with two spaces, a dash and a space as a path, so `  - /tmp/a.png`
 * gives `/tmp/a.png`. An answer without such lines gives an empty list.
 */
const filesOf = (answer: string) => [...answer.matchAll(/^ {2}- (.+)$/gm)].map(([, file = '']) => file);
/**
 * Width and height, which a PNG stores as big-endian numbers at bytes 16 and 20.
 */
const pngSize = (file = '') => [readFileSync(file).readUInt32BE(16), readFileSync(file).readUInt32BE(20)];

test('a form is filled in and sent by reference, and each answer shows only what changed', async () => {
  const { url, visits, open, act, call } = await browserBench(SITE);
  const page = await open('/form');
  expect(page).toMatch(`url: ${url}/form\ntitle: Sign up\nbrowser: kind=chromium profile=explicit spawned`);
  const [name, size, news, send] = ['textbox "Name"', 'combobox "Size"', 'checkbox "News"', 'button "Send"'].map(
    (line) => refOf(page, line),
  );

  // The reference goes in as a number here and as a string further down; both forms have to work.
  await act('fill', { fields: [{ ref: Number(name), value: 'Ada' }] });
  // Keys go to whatever has the focus, which filling left in the name field. `Home` moves the
  // caret to the front, so the dot lands before the name and the server is sent `.Ada`.
  await act('press', { key: 'Home' });
  await act('press', { key: '.' });
  await act('select', { ref: size, value: 'l' });
  // `Small` is the label and not the value. The answer lists the values, which gives the model
  // what it needs to try again.
  expect((await call('select', { ref: size, value: 'Small' })).content).toMatch(
    'no option has the value "Small"; the values are: "s" (Small)',
  );
  expect(await act('check', { ref: news })).toMatch(
    /^snapshot:\n\+\+ added \+\+\n.*"News" checked\n-- removed --\n.*"News"$/,
  );
  // A second check must leave the box as it is, whereas a plain click would clear it.
  expect(await act('check', { ref: news })).toBe('snapshot:\n(no snapshot changes)');

  await act('click', { ref: send, observe: false });
  await act('wait', { for: 'url', matches: '**/sent?*', observe: false });
  expect(visits).toContain('/sent?name=.Ada&size=l&news=on');
  expect(await call('click', { ref: '999' })).toMatchObject({
    isError: true,
    content: expect.stringContaining('unknown or stale ref: 999'),
  });
  expect(await act('back')).toMatch('button "Send"');
  expect(await act('forward')).toMatch('heading "Thanks"');
  expect((await call('forward')).content).toBe('This tab has no page to go forward to.');

  const box = refOf(await open('/form'), 'checkbox "News"');
  // The box leaves the document but stays alive through `window.kept`. The tool therefore has to
  // notice that the element is detached; that it still exists is not enough.
  await act('eval', { expression: "(window.kept = document.querySelector('[name=news]')).remove()" });
  expect(await call('check', { ref: box })).toMatchObject({ isError: true, content: `unknown or stale ref: ${box}` });

  // The references of the page before are gone with it.
  await open('/form', { observe: false });
  expect((await call('click', { ref: send })).content).toMatch(`Nothing was clicked`);
});

test('a run does the same by selector, and stops at the first step that fails', async () => {
  const { url, visits, act, call } = await browserBench(SITE);
  // `GOTO` has no address of its own and takes that of the run, and its capitals do not matter.
  // Smooth scrolling is switched off before the scroll, because the position is read in the very
  // next step and must already be the final `200,0`.
  const answer = await act('run', {
    url: `${url}/form`,
    steps: [
      { do: 'GOTO' },
      { do: 'type', selector: '[name=name]', text: '艾达', clear: true },
      { do: 'eval', code: "document.documentElement.style.scrollBehavior = 'auto'" },
      { do: 'scroll', dx: 200, dy: 0 },
      { do: 'eval', code: '`${scrollX},${scrollY}`' },
      { do: 'click', selector: 'button' },
      { do: 'wait', for: 'text', text: 'Thanks' },
      { do: 'extract', what: 'markdown' },
    ],
  });
  expect(answer).toMatch('scroll\neval → 200,0\nclick\nwait text\n{\n  "markdown": "# Thanks"\n}\n\nsnapshot:');
  expect(visits).toContain(`/sent?name=${encodeURIComponent('艾达')}&size=s`);

  const steps = [
    { do: 'click', selector: '#none' },
    { do: 'eval', code: 'window.reached = true' },
  ];
  expect(await call('run', { steps })).toMatchObject({ isError: true, content: 'selector not found: #none' });
  expect(await act('eval', { expression: 'window.reached' })).toBe('undefined');
  // Every plain object inherits a `constructor`, so a simple lookup in a table of steps would find
  // something under this name.
  expect((await call('run', { steps: [{ do: 'constructor' }] })).content).toBe('unknown step: constructor');
  expect((await call('wait', { for: 'selector', selector: '#none', timeout_ms: 50 })).content).toBe(
    'wait selector timeout: #none',
  );
});

test.each(['Runtime.callFunctionOn', 'DOM.getContentQuads'])(
  'a step whose page is replaced just before %s is done on the new page',
  async (overtaken) => {
    const { url, visits, sessions, open, act } = await browserBench(SITE);
    await open('/form');
    const { sendToTab } = sessions;
    // The real method is taken out beforehand, so the wrapper can still call it. The list of
    // visits serves as the flag: once the server has seen `/form?again`, calls pass straight
    // through and the page is not replaced again.
    vi.spyOn(sessions, 'sendToTab').mockImplementation(async (method, ...rest) => {
      if (method === overtaken && !visits.includes('/form?again')) await sessions.navigate(`${url}/form?again`);
      return sendToTab(method, ...rest);
    });
    const steps = [
      { do: 'click', selector: 'button' },
      { do: 'wait', for: 'text', text: 'Thanks' },
    ];
    expect(await act('run', { steps })).toMatch('title: Sent');
    // Doing the step again on the new page must not send the form twice.
    expect(visits.filter((path) => path.startsWith('/sent'))).toHaveLength(1);
  },
);

test('a page that has only begun to arrive is read once it is there', async () => {
  let finish = () => {};
  const { sessions, open, act } = await browserBench({
    '/': (_req, res) => {
      // Sends the head and the title but leaves the response open; the paragraph comes only when
      // `finish` is called.
      res.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).write('<title>Slow</title>');
      finish = () => void res.end('<p>Arrived');
    },
  });
  await open('/', { wait: 'commit', observe: false });
  const { evaluate } = sessions;
  // Starts the first evaluation on the unfinished page, then makes a round trip with `0`, and only
  // then lets the rest arrive. The reading has thus begun before the paragraph exists, and must
  // report it nevertheless. Later evaluations are not touched.
  vi.spyOn(sessions, 'evaluate').mockImplementationOnce((...call) => {
    const reading = evaluate(...call);
    return evaluate('0').then(() => (finish(), reading));
  });
  expect(await act('extract')).toMatch('"text": "Arrived"');
});

test('dialogs and pop-ups are reported once, and tabs can be switched, opened and closed', async () => {
  const site = {
    ...SITE,
    '/': `<button onclick="alert('Hi'); window.sure = confirm('Sure?'); window.open('/sent')">Go</button>`,
  };
  const { url, visits, open, act, call } = await browserBench(site, { config: { browser: { maxTabs: 3 } } });
  await open('/');
  let told = await act('click', { ref: refOf(await act('find', { text: 'Go', role: 'button' }), 'button') });
  // The new tab may be noticed later than the click returns, so snapshots are added to `told`
  // until it turns up. As all answers are kept, a dialog that was reported twice would show up in
  // the match below.
  await expect.poll(async () => (told += await act('snapshot'))).toMatch('new_tab');
  expect(told.match(/event: dialog.*/g)).toEqual([
    'event: dialog[alert] "Hi" → auto-accepted',
    'event: dialog[confirm] "Sure?" → auto-dismissed',
  ]);

  const popup = /new_tab targetId=(\w+)/.exec(told)?.[1];
  await act('wait', { for: 'text', text: 'Thanks', target_id: popup });
  // The dismissed `confirm` returned false. No target is named here, yet the opener answers: a
  // pop-up does not become the current tab until it is switched to.
  expect(await act('eval', { expression: 'sure' })).toBe('false');
  await act('tabs', { op: 'switch', target_id: popup });
  expect(await act('snapshot')).toMatch('heading "Thanks"');

  expect(await act('tabs', { op: 'new', url: `${url}/form` })).toMatch('title: Sign up');
  // One request only: the new tab loads its address once.
  expect(visits.filter((path) => path === '/form')).toHaveLength(1);
  // The first tab, the pop-up and the form make three, the limit set for this test.
  expect((await call('tabs', { op: 'new' })).content).toBe('max tabs reached (3)');
  // Closing the last tab leaves a blank one in its place, so there is still a tab to work in.
  for (let left = 3; left > 0; left--) await act('tabs', { op: 'close' });
  expect(JSON.parse(await act('tabs'))).toMatchObject([{ url: 'about:blank', active: true }]);
});

test('a cross-origin frame can be read, and pages do not see the automation', async () => {
  const other = await serve((_req, res) => res.end('<!doctype html><button>Inside</button>'));
  const site = { '/': `<iframe src="http://localhost:${other.port}/frame"></iframe>` };
  const { open, act, call } = await browserBench(site, {
    config: { security: { fetchAllowHosts: ['127.0.0.1', 'localhost'] } },
  });
  await open('/');
  await expect.poll(() => act('snapshot', { frame: 'localhost' })).toMatch(/frame: http.*\/frame\n[^]*button "Inside"/);
  // A frame can be picked by its index, as here, or by a part of its address, as above.
  expect(await act('extract', { frame: '0' })).toMatch('"text": "Inside"');
  expect((await call('snapshot', { frame: 'nope' })).content).toMatch(
    'frame not found: nope; available: [0] http://localhost',
  );
  expect(await act('eval', { expression: '`${navigator.webdriver} ${typeof chrome.runtime}`' })).toBe(
    'undefined object',
  );
});

test('frames of the page’s own origin are part of it', async () => {
  const inner = `<title>In</title><a href="/sent">More</a><p>Inner words</p>
    <button onclick="document.querySelector('p').textContent = 'Pressed'" style="margin-top: 2000px">Deep</button>`;
  const { url, open, act } = await browserBench({
    '/': '<h1>Outer</h1><iframe src="/mid" width="400" height="300"></iframe><iframe src="/mid" hidden></iframe>',
    '/mid': '<h2>Middle</h2><iframe src="/in"></iframe>',
    '/in': inner,
    '/sent': '<h1>Thanks</h1>',
  });
  const page = await open('/');
  expect(page).toMatch(/heading "Outer"[^]*heading "Middle"[^]*link "More"[^]*button "Deep"/);
  // `/mid` is framed twice, but the second frame is hidden and must add nothing to the snapshot.
  expect(page.match(/heading "Middle"/g)).toHaveLength(1);
  // The button sits 2000 pixels down in a frame within a frame. Its place on the screen depends on
  // the offsets of both frames and on scrolling the inner one.
  await act('click', { ref: refOf(page, 'button "Deep"') });
  await act('wait', { for: 'text', text: 'Pressed' });
  expect(await act('extract')).toMatch(String.raw`"text": "Outer\n\nMiddle\n\nMore\n\nPressed`);
  expect(await act('extract', { what: 'markdown' })).toMatch(/# Outer[^]*## Middle[^]*\[More\]/);
  expect(await act('extract', { what: 'links' })).toMatch(`${url}/sent`);
  expect(await act('find', { text: 'Deep' })).toMatch('button "Deep"');
  await act('click', { selector: 'a[href="/sent"]', observe: false });
  await act('wait', { for: 'text', text: 'Thanks' });
});

test('a page with unsaved input can be left, but only when that was asked for', async () => {
  const form = `<title>Draft</title><textarea></textarea><a href="/sent">Away</a>
    <script>addEventListener('beforeunload', (event) => event.preventDefault())</script>`;
  const { open, act } = await browserBench({ ...SITE, '/': form, '/form': form });
  // Chromium heeds `beforeunload` only on a page that the user has interacted with, so text is
  // typed again before each attempt to leave.
  const write = async () => act('type', { selector: 'textarea', text: 'unsaved' });
  await open('/');
  await write();
  // Following a link does not say that the input may be lost, so the page stays. `open`, `reload`
  // and `forward` do say so, and leave it.
  await act('click', { selector: 'a' });
  expect(await act('snapshot')).toMatch('textbox value="unsaved"');
  expect(await open('/sent')).toMatch('heading "Thanks"');
  await act('back');
  await write();
  await act('reload');
  expect(await act('eval', { expression: "document.querySelector('textarea').value" })).toBe('');
  await write();
  await act('forward');
  expect(await act('extract')).toMatch('Thanks');
});

test('fields in which a value is picked take it, or say what they take', async () => {
  const types = {
    date: '2026-03-05',
    time: '14:30',
    'datetime-local': '2026-03-05T14:30',
    color: '#3366ff',
    range: '70',
  };
  const fields = Object.keys(types).map((type) => `<input type="${type}" id="${type}">`);
  // Records the value at each `change` event. Comparing the whole list shows that every field
  // fired once and in order; a value set without the event would be missing.
  const log = `<script>addEventListener('change', ({ target }) => (window.seen ??= []).push(target.value))</script>`;
  const others =
    '<input readonly id="fixed"><input type="number" id="number"><select id="choice"></select><input maxlength="3" id="short">';
  const { open, act, call } = await browserBench({ '/': `${fields.join('')}${others}${log}` });
  await open('/');
  await act('fill', { fields: Object.entries(types).map(([type, value]) => ({ selector: `#${type}`, value })) });
  expect(JSON.parse(await act('eval', { expression: 'seen' }))).toEqual(Object.values(types));
  // Each value breaks the rule of its own field: a date and a colour have a fixed form, a range
  // ends at 100 by default, `fixed` is read-only, a number takes no decimal comma, `choice` has no
  // options, and `four` is one character too long.
  for (const [type, value] of [
    ['date', '5 March'],
    ['color', 'red'],
    ['range', '700'],
    ['fixed', 'x'],
    ['number', '12,5'],
    ['choice', 'x'],
    ['short', 'four'],
  ]) {
    expect(await call('type', { selector: `#${type}`, text: value })).toMatchObject({ isError: true });
  }
  // The refused `5 March` must not have cleared the date that was there.
  expect(await act('eval', { expression: "document.querySelector('#date').value" })).toBe(types.date);

  // All that a snapshot shows of a date.
  const ref = /ref=(\d+)\] spinbutton/.exec(await act('snapshot'))?.[1];
  // The reference belongs to one part of the date field, and filling through it still sets the
  // whole date. The pair has to stand inside `fields`; beside the action it is an error.
  expect(await call('fill', { ref, value: '2027-01-02' })).toMatchObject({ isError: true });
  await act('fill', { fields: [{ ref, value: '2027-01-02' }] });
  expect(await act('eval', { expression: "document.querySelector('#date').value" })).toBe('2027-01-02');
});

test('a private address opens only with the consent of the user, and no page reaches one by itself', async () => {
  const inner: string[] = [];
  const secret = await serve((req, res) => (inner.push(req.url ?? ''), res.end('secret')));
  const target = `http://localhost:${secret.port}`;
  // `confirm` reads this each time it is asked, so the test can change the user's answer midway.
  let consent = false;
  const site: Site = {
    '/': `<img src="${target}/pixel"><script>console.error('broken', 7)</script>`,
    '/hop': (_req, res) => res.writeHead(302, { location: `${target}/hopped` }).end(),
  };
  const { url, sessions, open, act, call } = await browserBench(site, {
    confirm: (text) => consent || !text.includes('private network'),
  });

  expect((await call('open', { url: 'file:///etc/passwd' })).isError).toBe(true);
  expect((await call('open', { url: target })).isError).toBe(true);
  // Both addresses were turned down before a browser was even started.
  expect(sessions.status().running).toBe(false);

  expect(await open('/', { errors: true })).toMatch(
    /console:\n {2}\[error\] broken 7\nnetwork_errors:\n[^]*ERR_BLOCKED_BY_CLIENT.*pixel/,
  );
  await act('eval', { expression: `void open('${target}/popup')` });
  await expect.poll(() => act('tabs')).toMatch('/popup');
  await act('tabs', { op: 'new', url: `${url}/hop` });
  // By now an image, a pop-up and a redirect have each aimed at the address without the tool being
  // given it. None of them got as far as the server.
  expect(inner).toEqual([]);

  consent = true;
  expect(await act('open', { url: target })).toMatch('"secret"');
});

test('what the user allowed one session opens nothing to the pages of another', async () => {
  const inner: string[] = [];
  const secret = await serve((req, res) => (inner.push(req.url ?? ''), res.end('secret')));
  const target = `http://localhost:${secret.port}`;
  const { config, sessions, open, act } = await browserBench({ '/': `<img src="${target}/pixel">` });
  await act('open', { url: `${target}/allowed` });
  // Kept because other tabs are opened later, and the request at the end has to come from this
  // very one.
  const { targetId } = sessions.status().tabs[0] ?? {};

  // A second tool on the same sessions, and so in the same browser, but with its own context, in
  // which the user refuses private addresses.
  const other = toolBench([createBrowserTool({ sessions, getConfig: () => config.browser })], {
    config,
    confirm: (text) => !text.includes('private network'),
  });
  const otherOpens = await other.run('browser', { action: 'tabs', op: 'new', url: sessions.status().tabs[0]?.url });
  expect(otherOpens.isError).toBe(true);
  const pixel = `new Image().src = '${target}/other-pixel?' + performance.now()`;
  // Keeps trying every 20 ms, so some attempts fall into the time in which the first session's tab
  // is loading from the same address. The changing query keeps the cache from answering in the
  // server's place.
  const page = await serve((_req, res) =>
    res.end(`<!doctype html><script>setInterval(() => { ${pixel} }, 20)</script>`),
  );
  await other.run('browser', { action: 'tabs', op: 'new', url: page.url });
  for (const features of ['', 'noopener']) {
    // With `noopener` the new tab has no link back to the page that opened it. It must be held to
    // the rules of the second session all the same.
    const expression = `void open('${target}/other-popup', '', '${features}')`;
    await other.run('browser', { action: 'eval', expression });
  }
  // The allowed tab, the page of the second session and its two pop-ups; the refused `new` left no
  // tab behind.
  await expect.poll(() => sessions.status().tabs.length).toBe(4);

  const again = `fetch('/again').then(() => new Promise((resolve) => setTimeout(resolve, 200)))`;
  // The 200 ms after the answer leave room for about ten more attempts of the other page, none of
  // which may show up in `inner`.
  await act('eval', { target_id: targetId, expression: again });
  expect(inner.filter((path) => path !== '/favicon.ico')).toEqual(['/allowed', '/again']);
  // The consent covers more than the tab it was given for: another page of the same session can
  // now load its image from there.
  await open('/');
  expect(inner).toContain('/pixel');
});

test('files are uploaded, and downloads of one name are all kept', async () => {
  const site: Site = {
    '/': '<input type="file"><a href="/file?n=1">One</a><a id="two" href="/file?n=2">Two</a>',
    '/file': (req, res) =>
      res.writeHead(200, { 'content-disposition': 'attachment; filename=report.txt' }).end(req.url),
    '/cut': (_, res) => {
      // Promises 99 bytes and drops the connection after 4, so the browser has to see the download
      // as broken off.
      res.writeHead(200, { 'content-disposition': 'attachment; filename=cut.txt', 'content-length': 99 });
      res.write('half', () => res.destroy());
    },
  };
  const { open, act, call } = await browserBench(site, { files: { 'note.txt': 'hello' } });
  await open('/');
  await act('upload', { selector: 'input', files: ['note.txt'] });
  expect(await act('eval', { expression: "document.querySelector('input').files[0].text()" })).toBe('hello');
  expect((await call('upload', { selector: 'input', path: 'gone.txt' })).content).toMatch(/^file not found: /);

  expect((await call('download', { op: 'wait' })).content).toMatch('"prepare" first');
  await act('download');
  await act('click', { selector: 'a' });
  expect(filesOf(await act('download', { op: 'wait' })).map((file) => basename(file))).toEqual(['report.txt']);
  await act('click', { selector: '#two' });
  await expect.poll(() => act('download', { op: 'list' })).toMatch(/completed.*n=2/);
  // Waiting does not use up the list, so the second turn gives the same files. Both were offered
  // as `report.txt`; their contents, which are the requested paths, tell them apart.
  for (const _time of ['first', 'again']) {
    const files = filesOf(await act('download', { op: 'wait' }));
    expect(files.map((file) => readFileSync(file, 'utf8'))).toEqual(['/file?n=1', '/file?n=2']);
  }

  // A download that begins slowly is waited for, whatever was downloaded before.
  await act('download');
  // Not awaited yet, so the wait begins while no download is running. Preparing again has emptied
  // the list, which is why only the new file comes back.
  const waiting = act('download', { op: 'wait' });
  await act('click', { selector: 'a' });
  expect(filesOf(await waiting).map((file) => readFileSync(file, 'utf8'))).toEqual(['/file?n=1']);

  await act('download');
  await act('eval', { expression: "location.href = '/cut'" });
  expect(await act('download', { op: 'wait' })).toBe('Downloaded 0 file(s). Broken off before the end: cut.txt.');
});

test('screenshots and PDFs land in the workspace, and none replaces another', async () => {
  const noise = `<canvas width="780" height="900"></canvas><script>
    const pen = document.querySelector('canvas').getContext('2d'), image = pen.createImageData(780, 900);
    image.data.forEach((_, at) => (image.data[at] = at % 4 === 3 ? 255 : Math.random() * 256));
    pen.putImageData(image, 0, 0);</script>`;
  const site = {
    '/': '<div style="height: 17000px"></div><div id="box" style="width: 40px; height: 30px; background: red"></div>',
    '/noise': noise,
  };
  const { workspace, home, open, act, call } = await browserBench(site);
  await open('/');
  const shots = await act('run', { steps: [{ do: 'screenshot' }, { do: 'screenshot' }, { do: 'screenshot' }] });
  // Three shots in quick succession must not end up under one name.
  expect(new Set(filesOf(shots)).size).toBe(3);

  const [box = ''] = filesOf(await act('screenshot', { selector: '#box', format: 'PNG', path: 'shots/box.png' }));
  expect([box, ...pngSize(box)]).toEqual([join(workspace, 'shots/box.png'), 40, 30]);
  // Decodes the picture in the page and reads its middle pixel, at 20, 15 of 40 by 30. Size alone
  // would not show that the box, 17,000 pixels down, had been painted.
  const colour = `(async () => {
    const pen = new OffscreenCanvas(40, 30).getContext('2d');
    pen.drawImage(await createImageBitmap(await (await fetch('data:image/png;base64,${readFileSync(box, 'base64')}')).blob()), 0, 0);
    return pen.getImageData(20, 15, 1, 1).data.join();
  })()`;
  expect(await act('eval', { expression: colour })).toBe('255,0,0,255');

  // The page is more than 17,000 pixels high, so the picture is cut at this limit. The line after
  // it checks that the window has not kept the height of the full picture.
  expect(pngSize(filesOf(await act('screenshot', { full_page: true, format: 'png' }))[0])[1]).toBe(16_384);
  expect(Number(await act('eval', { expression: 'innerHeight' }))).toBeLessThan(2000);
  expect((await call('screenshot', { path: join(home, '.ostrel/config.json') })).isError).toBe(true);

  await open('/noise');
  // Random pixels hardly compress, which makes the PNG very large. The image for the model then
  // comes as JPEG, although PNG was asked for.
  expect((await call('screenshot', { format: 'png', vision: true })).media).toMatchObject([{ mimeType: 'image/jpeg' }]);
  expect(readFileSync(filesOf(await act('pdf'))[0] ?? '', 'latin1')).toMatch(/^%PDF-/);
});

test('content, images, responses and cookies are read from the page', async () => {
  const svg = (id = '') => `<svg xmlns="http://www.w3.org/2000/svg" width="5" height="5" id="${id}"/>`;
  const site: Site = {
    '/': `<nav>Menu</nav><h2>Intro</h2><p>See  <a href="next">the rest</a></p>
      <img src="/img.svg?id=1"><img src="/img.svg?id=2"><img src="data:image/a\\..\\x;base64,AAEC">`,
    '/long': `<p>${'word '.repeat(3000)}`,
    '/img.svg': (req, res) => res.writeHead(200, { 'content-type': 'image/svg+xml' }).end(svg(req.url?.at(-1))),
    '/data': (_req, res) => sendJson(res, { filler: 'x'.repeat(20_000) }),
  };
  const { url, open, act, call } = await browserBench(site);
  await open('/');
  expect(await act('extract', { what: 'markdown' })).toMatch(
    String.raw`"## Intro\n\nSee [the rest](next)\n![](/img.svg?id=1)`,
  );
  expect(await act('extract', { what: 'links' })).toMatch(`"href": "${url}/next"`);
  expect((await call('extract', { selector: '#none' })).content).toBe('selector not found');

  // Sorting gives a fixed order for the comparison. The type of the third image contains
  // backslashes and dots, and must not find its way into the file name, which ends in `bin`
  // instead.
  const images = filesOf(await act('save_images')).sort();
  expect(images.map((file) => [basename(file), readFileSync(file, 'utf8')])).toEqual([
    ['img-000.svg', svg('1')],
    ['img-001.svg', svg('2')],
    ['img-002.bin', '\0\x01\x02'],
  ]);

  await act('eval', { expression: "fetch('/data').then((response) => response.text()).then(() => 0)" });
  await expect.poll(() => act('network')).toMatch(/200 GET \S+\/data \(application\/json, \d+B\)/);
  const id = Number(/\[(\d+)\] 200 GET \S+\/data/.exec(await act('network'))?.[1]);
  // The 20,000 letters and the 13 characters of `{"filler":""}` around them make 20,013 bytes.
  expect(await act('network', { op: 'body', id })).toMatch(
    /^20013 bytes → .*response-\d+-\d{8}-\d{6}\.json\n\{"filler"/,
  );

  await act('cookies', { op: 'set', cookies: [{ name: 'sid', value: 'hush', url, httpOnly: true }] });
  // The pattern runs to the end of the line, so the value of the cookie cannot be there. It is
  // shown only when `full` is set.
  expect(await act('cookies')).toMatch(/\nsid domain=127.0.0.1 path=\/ httpOnly session$/);
  expect(await act('cookies', { full: true })).toMatch('hush');

  await open('/long');
  // 3000 times `word ` makes 15,000 characters, less the space at the end. That is too long for
  // the answer, so the text has to be read from the file.
  expect(readFileSync(filesOf(await act('extract', { what: 'markdown' }))[0] ?? '', 'utf8')).toHaveLength(14_999);
});

test('an expression runs exactly once, whatever becomes of it, and a long result goes to a file', async () => {
  const site: Site = {
    ...SITE,
    '/count': 'counted',
    '/strict': (_req, res) =>
      res
        .writeHead(200, { 'content-security-policy': "script-src 'none'; require-trusted-types-for 'script'" })
        .end('<!doctype html>'),
  };
  const { visits, open, act, call } = await browserBench(site);
  await open('/form');
  expect(await act('eval', { expression: 'Promise.resolve({ a: 1 })' })).toBe('{\n  "a": 1\n}');
  expect(await act('eval', { expression: "'x'.repeat(2400)" })).toHaveLength(2400);
  // Each emoji takes two UTF-16 units, which gives 1 + 2 × 200,000 = 400,001. The `a` in front
  // moves every pair to an odd offset, so cutting the text into pieces of even length would split
  // one.
  const long = await act('eval', { expression: "'a' + '😀'.repeat(200_000)" });
  const file = /truncated 400001 chars, full output: (.+)\)$/.exec(long)?.[1] ?? '';
  expect(readFileSync(file, 'utf8') === `a${'😀'.repeat(200_000)}`).toBe(true);
  // Whatever the tool needs for evaluating must not stay behind as a global of the page.
  expect(await act('eval', { expression: "'__ostrelEval' in window" })).toBe('false');

  // The error imitates a page that forbids evaluation. If the tool believed it and tried another
  // way, `/count` would be requested once more.
  const failing = "fetch('/count').then(() => { throw new EvalError('Refused to evaluate') })";
  expect(await call('eval', { expression: failing })).toMatchObject({ isError: true, content: 'Refused to evaluate' });
  // The page leaves while its expression is still pending, so no result can come; running it again
  // on the new page would be wrong.
  const leaving = "fetch('/count').then(() => new Promise(() => (location.href = '/sent')))";
  expect((await call('eval', { expression: leaving })).isError).toBe(true);
  // One request from each of the two expressions; a repeated run would make a third.
  expect(visits.filter((path) => path === '/count')).toHaveLength(2);

  // The policy of this page forbids scripts and the use of plain strings as code, and the
  // expression still has to run.
  await open('/strict');
  expect(await act('eval', { expression: '6 * 7' })).toBe('42');
});
