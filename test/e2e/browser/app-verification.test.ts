/*
 * Drives the verification that the shell offers to its callers, through global functions in the
 * page and through events on its bus. Small apps are written as source text by the helpers, each
 * with one trait to be judged, and the reports are compared by phase, code and warnings. The tests
 * also look at what a verification leaves behind: stored data, open windows and requests for a
 * screenshot. Self-tests work on mocked data, which is why the real storage is read afterwards.
 */
import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import type { AppVerifyResult, VerifyOptions } from '../../../src/common/app-verify.ts';
import { loadShell, openShell, withOs } from '../../support/browser/shell.ts';
import { serve } from '../../support/loopback.ts';

/**
 * Both arguments are pasted in as code, not as strings. An omitted self-test still leaves an empty
 * selfTest function, which differs from an app that has none.
 */
const app = (mount: string, selfTest = '') =>
  `export default { async mount({ el, os, Vue }) { ${mount} }, async selfTest({ os, assert, mock }) { ${selfTest} } };`;
/**
 * JSON.stringify turns the HTML into a string literal, so quotation marks in it do not break the
 * generated code.
 */
const showing = (html: string, selfTest?: string) => app(`el.innerHTML = ${JSON.stringify(html)};`, selfTest);

const verify = (page: Page, id: string, options: VerifyOptions = {}) =>
  page.evaluate<AppVerifyResult>(`__ostrelVerify(${JSON.stringify(id)}, ${JSON.stringify(options)})`);
const openApps = (page: Page) => page.evaluate(() => shell.store.windows.map(({ appId }) => appId));
/**
 * Puts the event on the page's own bus under the 'ev:' prefix, without any message from the
 * server.
 */
const emit = (page: Page, e: string, fields: object) =>
  page.evaluate(`shell.bus.emit('ev:${e}', ${JSON.stringify(fields)})`);

test('a good app passes without touching its data, and is photographed on either road', async () => {
  const selfTest = `await assert.case('keeps a note', async () => {
    await os.storage.set('note', 'test');
    assert.equal((await os.invoke('llm')).text, 'mock reply');
  });`;
  const { page, workspace } = await openShell({ apps: { good: showing('<p>Hello</p>', selfTest) } });
  expect(await page.evaluate('[__ostrelHasApp("good"), __ostrelHasApp("nobody")]')).toEqual([true, false]);

  const result = await verify(page, 'good', {
    shot: true,
    keepOpen: true,
    sizes: [
      [100, 100],
      [9000, 9000],
    ],
  });
  expect(result).toMatchObject({ ok: true, selfTest: { passed: true, cases: [{ name: 'keeps a note', ok: true }] } });
  expect(Object.keys(result).sort()).toEqual(['ok', 'render', 'screenshot', 'selfTest']);
  // After the first entry there is just one more, 320 by 220, although 100 by 100 and 9000 by 9000
  // were requested, so the sizes are not taken literally.
  expect(result.render?.sizes?.slice(1)).toEqual([{ w: 320, h: 220, overflow: null }]);
  expect(result.screenshot?.via === 'snapdom' && existsSync(resolve(workspace, result.screenshot.path))).toBe(true);
  // The self-test wrote a note and passed, yet the window that was kept open finds none in the
  // real storage.
  expect(await withOs(page.locator('.window'), (os) => os.storage.get('note'))).toBeNull();

  // On this road the report names the rectangle to be photographed and leaves the window open. The
  // caller closes it with the token when the picture has been taken.
  const { closeToken, screenshot } = await verify(page, 'good', { shot: 'cdp' });
  const { width, height } = (await page.locator('.window .app-root').boundingBox()) ?? {};
  expect(screenshot).toMatchObject({ via: 'cdp', dpr: 1, rect: { width, height } });
  // A wrong token closes nothing, the right one works once, and using it again gives false.
  expect(await page.evaluate(`['wrong', '${closeToken}', '${closeToken}'].map(__ostrelVerifyClose)`)).toEqual([
    false,
    true,
    false,
  ]);
  expect(await openApps(page)).toEqual([]);
});

test('what is wrong with an app is named', async () => {
  // A server of its own gives the image an address outside the shell, so that loading it counts as
  // an external request.
  const outside = await serve((_, res) => res.end());
  const apps = {
    overflowing: showing('<div class="list wide dark" style="height: 3000px">Long</div>'),
    throwing: app('throw new Error("no database")'),
    blank: showing('x'),
    hanging: app('await new Promise(() => {})'),
    untested: 'export default { mount({ el }) { el.textContent = "Hello"; } };',
    failing: showing('Hello', 'await os.invoke("exec")'),
    untidy: {
      manifest: 'window: 700x500',
      code: app(`el.innerHTML = '<div style="width: 650px">Wide</div><img src="${outside.url}/a.png">';
        for (let n = 0; n < 25; n++) console.error('untidy', { n });`),
    },
  };
  const { page } = await openShell({ apps, expectedErrors: [/no database|untidy|a\.png/] });
  // This mount never finishes and has to run into the time limit, so it is started first and
  // awaited last while the other apps are verified.
  const hanging = verify(page, 'hanging');

  expect(await verify(page, 'overflowing')).toMatchObject({
    phase: 'render',
    code: 'RENDER_OVERFLOW',
    warnings: [{ code: 'OVERFLOW_OUT_OF_BOUNDS', detail: 'div.list.wide' }],
  });
  expect(await verify(page, 'throwing')).toMatchObject({
    ok: false,
    phase: 'mount',
    message: 'no database',
    prompt: expect.stringMatching(/no database.*apps.throwing/s),
  });
  expect(await verify(page, 'blank')).toMatchObject({ phase: 'render', render: { empty: true, textLen: 1 } });
  expect(await verify(page, 'untested')).toMatchObject({ phase: 'selftest', code: 'SELFTEST_MISSING' });
  // The self-test calls a tool for which it has set up no mock, and that is reported instead of
  // the tool being run.
  expect(await verify(page, 'failing')).toMatchObject({ phase: 'selftest', code: 'UNMOCKED_INVOKE' });
  expect(await verify(page, 'nobody')).toEqual({ ok: false, phase: 'mount', message: 'app not found: nobody' });

  const untidy = await verify(page, 'untidy');
  // The block of 650 pixels fits into the window of 700, so its width costs a warning but not the
  // pass.
  expect(untidy).toMatchObject({ ok: true, network: { external: [`${outside.url}/a.png`] } });
  expect(untidy.warnings?.map(({ code }) => code)).toEqual([
    'CONSOLE_ERROR',
    'RUNTIME_EXTERNAL_REQUEST',
    'OVERFLOW_SMALL',
  ]);
  // The app logs 25 errors, of which the first 20 are kept. Objects among the arguments appear as
  // JSON.
  expect([untidy.console?.length, untidy.console?.[0]?.text]).toEqual([20, 'untidy {"n":0}']);

  expect(await hanging).toMatchObject({ ok: false, phase: 'mount', message: expect.stringContaining('8 seconds') });
  // Failed verifications must clear up too, including the one whose mount never ended.
  expect(await openApps(page)).toEqual([]);
});

test('a self-test that has timed out never reaches real data or tools, and its window is replaced', async () => {
  // The self-test stops at its first line until goOn is called, which the test does long after the
  // time limit. What follows that line is then the late code that must stay confined to the mocks.
  const selfTest = `await new Promise((resolve) => (globalThis.goOn = resolve));
    await os.storage.set('note', 'late');
    globalThis.late = [await os.invoke('exec').catch(({ code }) => code), (await os.pickModel()).model];`;
  const { page } = await openShell({ apps: { slow: showing('Hello', selfTest) } });
  expect(await verify(page, 'slow', { keepOpen: true })).toMatchObject({ ok: false, code: 'SELFTEST_TIMEOUT' });

  // Waits until the window now in the store has its cleanup, so that the late code runs while the
  // replacement is in place.
  await page.waitForFunction(() => shell.store.windows[0]?.cleanup);
  await page.evaluate('goOn()');
  // Even after the timeout the old os object refuses the unmocked tool and offers the mock model.
  expect(await (await page.waitForFunction('globalThis.late')).jsonValue()).toEqual(['UNMOCKED_INVOKE', 'mock/text']);
  expect(await withOs(page.locator('.window'), (os) => os.storage.get('note'))).toBeNull();
});

test('the server’s events verify, restart and close an app', async () => {
  const { page, server } = await openShell({ apps: { good: showing('Hello') } });
  const answers: string[] = [];
  // Records what the page sends to the server. The listener hears of sockets opened after it was
  // added, so the shell is loaded again below.
  page.on('websocket', (socket) => socket.on('framesent', ({ payload }) => answers.push(String(payload))));
  await loadShell(page, server.url);

  await emit(page, 'app_verify', { app: 'good', reqId: 'v1' });
  await expect.poll(() => answers.join()).toContain('{"op":"app_verify_result","reqId":"v1","ok":true');
  // Restarting twice must still leave a single window, so a restart replaces the open one instead
  // of adding another.
  for (const [action, expected] of [
    ['restart', ['good']],
    ['restart', ['good']],
    ['close', []],
  ] as const) {
    await emit(page, 'app_control', { action, app: 'good' });
    expect(await openApps(page)).toEqual(expected);
  }
});
