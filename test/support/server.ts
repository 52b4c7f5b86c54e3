import { join } from 'node:path';
import type { ClientOptions } from 'ws';
import type { Config } from '../../src/common/config.ts';
import { deepMerge, type DeepPartial } from '../../src/common/json.ts';
import type { WebServerOptions } from '../../src/hosts/server/options.ts';
import { createWebServer } from '../../src/hosts/server/server.ts';
import { loadConfig } from '../../src/platform/foundation/config/store.ts';
import { Logger } from '../../src/platform/foundation/log/logger.ts';
import { ensureDir, ensurePaths, getPaths } from '../../src/platform/foundation/paths.ts';
import { tempDir, tempHome } from './home.ts';
import { whenDone } from './lifetime.ts';
import { loggedLines } from './logs.ts';
import { scriptedModel, type Step } from './model.ts';
import { connectSocket } from './socket.ts';

export interface ServerSetup {
  /** What the model answers. */
  steps?: Step[];
  /** Its answer to requests without tools: titles and summaries. */
  aside?: Step;
  /** Laid over a configuration in English with the scripted model and an empty workspace. */
  config?: DeepPartial<Config>;
  /** Called before the server is created, when the home exists. */
  options?: (base: WebServerOptions) => Partial<WebServerOptions> | void;
}

/** What a server is created from: a home, a workspace and a model, all of them the test's own. */
export async function serverSetting({ steps, aside, config = {}, options }: ServerSetup = {}) {
  const model = await scriptedModel(steps, { aside });
  const workspace = join(tempDir(), 'workspace');
  ensureDir(workspace);
  // A knowledge service for every server would cost each test a process.
  const usual = {
    ui: { language: 'en' },
    security: { workspaceRoot: workspace },
    knowledge: { service: { enabled: false } },
  };
  const home = tempHome(deepMerge({ ...model.config, ...usual }, config));
  const paths = getPaths();
  ensurePaths(paths);
  const base = { config: loadConfig(paths.config).config, paths, logger: new Logger({ dir: paths.logs }), port: 0 };
  return { model, home, paths, workspace, options: { ...base, ...options?.(base) } };
}

/** A web server in this process, listening on a free port until the test ends. */
export async function startServer(setup?: ServerSetup) {
  const setting = await serverSetting(setup);
  const server = createWebServer(setting.options);
  whenDone(() => server.close());
  const address = await server.listen();
  const { token } = address;
  const origin = `http://127.0.0.1:${address.port}`;
  const authorization = `Bearer ${token}`;

  /** A client that has been greeted. */
  async function connect(socketOptions?: ClientOptions) {
    const socket = await connectSocket(`ws://127.0.0.1:${address.port}/ws`, {
      headers: { authorization },
      ...socketOptions,
    });
    await socket.next('state');
    return socket;
  }

  return {
    ...setting,
    server,
    address,
    origin,
    token,
    connect,

    /** A client that watches a new session. */
    async openSession() {
      const socket = await connect();
      const { sid } = await socket.ask('session_new', {}, 'session');
      return {
        socket,
        sid,
        chat: (content: string, fields?: object) => socket.ask('chat', { sid, content, ...fields }, 'chat_done'),
      };
    },

    /** An HTTP request that carries the token. */
    fetch: (path: string, init: Omit<RequestInit, 'headers'> & { headers?: Record<string, string> } = {}) =>
      fetch(origin + path, { ...init, headers: { authorization, ...init.headers } }),

    /** The details of the log lines with that event. */
    logged: (event: string) =>
      loggedLines(setting.paths.logs).flatMap((line) => (line.event === event ? [line.detail] : [])),
  };
}

export type TestServer = Awaited<ReturnType<typeof startServer>>;
