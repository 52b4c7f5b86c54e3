import type { RequestListener } from 'node:http';
import { join } from 'node:path';
import { deepMerge } from '../../src/common/json.ts';
import { sleep } from '../../src/common/time.ts';
import { createBrowserSessions } from '../../src/features/browser/sessions.ts';
import { createBrowserTool } from '../../src/features/browser/tool.ts';
import { confinedChromium, processesNaming } from './chromium.ts';
import { tempDir } from './home.ts';
import { whenDone } from './lifetime.ts';
import { serve } from './loopback.ts';
import { toolBench, type ToolSetup } from './tool-context.ts';

/** By path: a page's HTML, or a handler. Anything else is not found. */
export type Site = Record<string, string | RequestListener>;

/** The browser tool on a headless Chromium of its own, beside a loopback site that it may visit unasked. */
export async function browserBench(site: Site = {}, setup: ToolSetup = {}) {
  const visits: string[] = [];
  const { url, port } = await serve((req, res) => {
    visits.push(req.url ?? '');
    const page = site[new URL(req.url ?? '', url).pathname];
    if (typeof page === 'function') return page(req, res);
    res
      .writeHead(page ? 200 : 404, { 'content-type': 'text/html; charset=utf-8' })
      .end(page && `<!doctype html>${page}`);
  });

  const profile = join(tempDir(), 'profile');
  const browser = { executablePath: confinedChromium(), userDataDir: profile, headless: true };
  const config = deepMerge({ browser, security: { fetchAllowHosts: ['127.0.0.1'] } }, setup.config ?? {});
  const bench = toolBench([], { answer: true, ...setup, config });
  const getConfig = () => bench.config.browser;
  const sessions = createBrowserSessions({ getConfig });
  const tool = createBrowserTool({ sessions, getConfig });
  bench.registry.registerAll([tool]);
  whenDone(async () => {
    sessions.stopAllSync();
    while (processesNaming(profile).length > 0) await sleep(20);
  });

  /** The tool's own result, without the pipeline's remark on the approval. */
  async function call(action: string, args: object = {}) {
    const result = await bench.run('browser', { action, ...args });
    return { ...result, content: result.content.replace(/^\[The user approved this call\.\]\s+/, '') };
  }

  /** The answer of a call that has to succeed. */
  async function act(action: string, args: object = {}): Promise<string> {
    const { content, isError } = await call(action, args);
    if (isError) throw new Error(`${action} failed: ${content}`);
    return content;
  }

  const open = (path: string, args: object = {}) => act('open', { url: url + path, ...args });
  return { ...bench, url, port, visits, profile, sessions, tool, call, act, open };
}
