import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { deepMerge, type JsonObject } from '../../../src/common/json.ts';
import type { WindowOptions } from '../../../web/core/records/window.ts';
import type { wsRequest } from '../../../web/core/socket/client.ts';
import type { store } from '../../../web/core/store.ts';
import type { openWindow } from '../../../web/core/windows/open.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { tempDir, tempHome, writeTree } from '../home.ts';
import { scriptedModel, type Step } from '../model.ts';
import { startWebProgram } from '../program.ts';
import { openPage, type PageOptions } from './page.ts';

declare global {
  /** In the page: the exports of the shell's module. */
  var shell: { store: typeof store; openWindow: typeof openWindow; wsRequest: typeof wsRequest };
}

/** A user's app: the source of its `app.js`, or that with lines for its manifest and further files. */
export type TestApp = string | { code: string; manifest?: string; files?: Record<string, string> };

export interface ShellSetup extends PageOptions {
  /** What the model answers. */
  steps?: Step[];
  /** What it answers when it is asked for a title or a summary. */
  aside?: Step;
  /** Laid over a configuration that has the scripted model, a workspace of its own and an empty desktop. */
  config?: JsonObject;
  apps?: Record<string, TestApp>;
  /** The workspace's files. */
  files?: Record<string, string | Uint8Array>;
  /** Parameters for the page's address, such as "app=notes". */
  query?: string;
}

/** Starts the built program in a temporary home, without a browser. */
export async function startShellServer({ steps, aside, config = {}, apps = {}, files = {} }: ShellSetup = {}) {
  const model = await scriptedModel(steps, { aside });
  const workspace = writeTree(tempDir(), files);
  // With no saved layout to restore, the desktop starts empty.
  const base = { ...model.config, security: { workspaceRoot: workspace }, web: { restoreWindows: true } };
  const home = tempHome(deepMerge(base, config));
  for (const [id, app] of Object.entries(apps)) writeTree(join(home.dataRoot, 'apps', id), appFiles(id, app));
  return { model, workspace, home, server: await startWebProgram(home) };
}

/** The real shell in Chromium, served by the built program and booted. */
export async function openShell(setup: ShellSetup = {}) {
  const { steps: _steps, aside: _aside, config: _config, apps: _apps, files: _files, query, ...pageOptions } = setup;
  const [started, page] = await Promise.all([startShellServer(setup), openPage(pageOptions)]);
  await loadShell(page, query ? `${started.server.url}&${query}` : started.server.url);
  return { ...started, page, openApp: (id: string, options?: WindowOptions) => openApp(page, id, options) };
}

/** Loads the shell, by default again, and waits for the end of its boot. */
export async function loadShell(page: Page, url = page.url()): Promise<void> {
  await page.goto(url);
  await page.waitForFunction('globalThis.__ostrelBooted');
  await page.evaluate(`import(document.querySelector('script[type=module]').src).then((module) => {
    globalThis.shell = module;
  })`);
}

/** Opens an app and gives its window, once the app has mounted and the window has come to rest. */
export async function openApp(page: Page, id: string, options?: WindowOptions): Promise<Locator> {
  const winId = await page.evaluate(([id, options]) => shell.openWindow(id, options)?.id, [id, options] as const);
  if (!winId) throw new Error(`There is no app "${id}"`);
  // A truth value, as the page would keep all of the window for as long as the test holds a function of it. After a while,
  // a locator would look only twice a second.
  await page.waitForFunction((winId) => {
    const isMounted = !!shell.store.windows.find((win) => win.id === winId)?.cleanup;
    return isMounted && !!document.querySelector(`.window.ready[data-win-id="${winId}"]`);
  }, winId);
  const window = page.locator(`.window[data-win-id="${winId}"]`);
  await window.evaluate((element) => Promise.allSettled(element.getAnimations().map(({ finished }) => finished)));
  return window;
}

/** Runs `work` in the page with the `os` and the root element of the app in `window`. */
export async function withOs<Result>(
  window: Locator,
  work: (os: Os, el: HTMLElement) => Result,
): Promise<Awaited<Result>> {
  const id = await window.getAttribute('data-win-id');
  const os = `shell.store.windows.find((win) => win.id === '${id}').appOs`;
  const el = `document.querySelector('.window[data-win-id="${id}"] .win-body').shadowRoot.querySelector('.app-root')`;
  return window.page().evaluate<Awaited<Result>>(`(${work.toString()})(${os}, ${el})`);
}

function appFiles(id: string, app: TestApp): Record<string, string> {
  const { code, manifest = '', files }: Exclude<TestApp, string> = typeof app === 'string' ? { code: app } : app;
  const frontMatter = [`name: ${id}`, 'description: An app for a test', 'type: ostrel-app', manifest].filter(Boolean);
  return { 'SKILL.md': `---\n${frontMatter.join('\n')}\n---\n`, 'app.js': code, ...files };
}
