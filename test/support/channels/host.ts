/*
 * Starts the real plugin host with a single channel from the source tree and replaces what
 * surrounds it: configuration, logger, notices and the agent. A message that the channel takes in
 * reaches `runTurn`, which notes its content, calls the test's `turn` and hands the result back to
 * the host. The returned arrays are the ones the host's callbacks fill, so a test sees entries as
 * they arrive.
 */
import { join } from 'node:path';
import type { PluginTurnRequest, PluginTurnResult } from '../../../src/features/channels/contract.ts';
import { createPluginHost } from '../../../src/features/channels/plugin-host.ts';
import type { PluginConfig } from '../../../src/common/config.ts';
import { withDefaults } from '../../../src/platform/foundation/config/defaults.ts';
import { createI18n } from '../../../src/platform/foundation/i18n/i18n.ts';
import { getPaths } from '../../../src/platform/foundation/paths.ts';
import { tempDir, writeTree } from '../home.ts';
import { whenDone } from '../lifetime.ts';

const PLUGINS = join(import.meta.dirname, '../../../src/features/channels/plugins');

/**
 * A bare string is short for a result with just that text.
 */
export type Turn = (request: PluginTurnRequest) => string | Partial<PluginTurnResult> | Promise<string>;

/** Runs one shipped channel in the real host. The agent's turns are the given function. */
export async function startChannel(
  name: string,
  section: PluginConfig,
  turn: Turn = ({ content }) => `re: ${content}`,
  paths = getPaths(tempDir()),
) {
  const bundledDir = tempDir();
  const entry = join(PLUGINS, name, `${name}.entry.ts`);
  // The built entry is the `plugin.js` itself, which every start evaluates anew.
  const loader = `export default (await import(${JSON.stringify(entry)} + '?' + Math.random())).default;`;
  // The random query gives the module a new address each time, so the module cache can't return an
  // instance with old state.
  writeTree(bundledDir, { [`${name}/plugin.js`]: loader });
  const config = withDefaults({ plugins: { [name]: { enabled: true, ...section } } });
  config.security.workspaceRoot = paths.root;
  const notices: { title: string; body: string; type: string }[] = [];
  const log: { level: string; event: string; data: Record<string, unknown> }[] = [];
  const turns: string[] = [];
  const logger = Object.fromEntries(
    ['debug', 'info', 'warn', 'error'].map((level) => [
      level,
      (event: string, data: Record<string, unknown>) => log.push({ level, event, data }),
    ]),
  );

  const host = createPluginHost({
    paths,
    bundledDir,
    logger: logger as never,
    // The same object each time, so values saved through `applyPluginConfig` show up in the next
    // read and in the returned `section`.
    getConfig: () => config,
    getI18n: () => createI18n('en'),
    notify: (title, body = '', type = 'info') => notices.push({ title, body, type }),
    applyPluginConfig: (plugin, values) => Object.assign(config.plugins[plugin] ?? {}, values),
    retryMs: 20,
    async runTurn(request) {
      // Noted before the turn runs, so a turn that throws is listed too.
      turns.push(request.content);
      const result = await turn(request);
      const given = typeof result === 'string' ? { text: result } : result;
      return { sid: 's1', text: '', files: [], error: '', errorScene: '', suppressEmptyReply: false, ...given };
    },
  });
  // Registered before the start, so that a start that fails halfway is still cleaned up.
  whenDone(() => host.stop());
  await host.start();
  return {
    host,
    paths,
    notices,
    log,
    turns,
    section: config.plugins[name] ?? {},
    info: () => host.list().find((item) => item.name === name)?.info,
    /** The pairing code that the desktop shows. */
    code: () => /\d{6}/.exec(notices.at(-1)?.body ?? '')?.[0] ?? '',
  };
}
