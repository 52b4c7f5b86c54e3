/*
 * Bundles the widget fixture in memory and serves it with a bare page from a local server, under
 * `/os/`. Requests for `api/` and `raw/` go to the test's handler, and other paths are read from
 * the built web folder. The bundle is made once per process, while each call gets a server and a
 * page of its own.
 */
import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join } from 'node:path';
import vue from '@vitejs/plugin-vue';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { ROOT, WEB_OUT } from '../../../scripts/build/tree.ts';
import { VUE_SCRIPT, vueGlobal } from '../../../scripts/build/vue-global.ts';
import { APP_CSP } from '../../../src/hosts/server/http/content-policy.ts';
import { serve } from '../loopback.ts';
import { openPage, type PageOptions } from './page.ts';

/**
 * The links are relative, so they resolve below `/os/`. The classic script runs before the module,
 * which is deferred.
 */
const PAGE = `<!doctype html><html lang="en" data-theme="light"><meta charset="utf-8"><title>Widgets</title>
<link rel="icon" href="data:,"><link rel="stylesheet" href="tokens.css">
<script src="${VUE_SCRIPT}"></script><script type="module" src="widgets.js"></script>
<body style="margin: 0; background: var(--bg-0); color: var(--fg); font: 13px var(--font)">`;

const TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml' };

let script: Promise<string> | undefined;

async function bundleFixture(): Promise<string> {
  const result = await build({
    configFile: false,
    root: ROOT,
    logLevel: 'error',
    plugins: [vueGlobal(), vue()],
    build: { write: false, minify: false, lib: { entry: 'test/support/browser/fixtures/widgets.js', formats: ['es'] } },
  });
  // Vite may return one result or an array; a watcher would have no `output`.
  const [bundle] = [result].flat();
  return bundle && 'output' in bundle ? bundle.output[0].code : '';
}

type FileApi = (url: URL, req: IncomingMessage, res: ServerResponse) => unknown;

/**
 * A page under a sub-path that holds the widgets and their services as the global `widgets`, without the
 * shell around them. It has the built sheets and libraries; the file routes are the test's own.
 */
export async function openWidgetPage(fileApi?: FileApi, options?: PageOptions): Promise<Page> {
  // The promise is kept, not the code, so calls that overlap share one build.
  const code = await (script ??= bundleFixture());
  const server = await serve((req, res) => {
    const url = new URL(req.url ?? '', 'http://localhost');
    // For example, `/os/widgets.js` becomes `widgets.js`, and `/os/` becomes the empty path that
    // gets the page.
    const path = url.pathname.replace(/^\/os\//, '');
    if (/^(api|raw)\//.test(path)) return fileApi?.(url, req, res);
    if (!path) return res.writeHead(200, { 'Content-Type': 'text/html', 'Content-Security-Policy': APP_CSP }).end(PAGE);
    res.setHeader('Content-Type', TYPES[extname(path)] ?? 'application/octet-stream');
    // Answered from memory before the disk is looked at, as the build writes no file.
    if (path === 'widgets.js') return res.end(code);
    const file = join(WEB_OUT, path);
    if (!existsSync(file)) return res.writeHead(404).end();
    return res.end(readFileSync(file));
  });
  const page = await openPage(options);
  await page.goto(`${server.url}/os/`);
  return page;
}
