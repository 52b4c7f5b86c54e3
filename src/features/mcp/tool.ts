/*
 * Gives the model one tool with an action argument to inspect and change the MCP servers. The
 * handler checks the action and the name, then runs the matching entry of a table. Changing
 * actions write the configuration file first and then have it reloaded, and do not touch the
 * running manager themselves. The manager is fetched anew for each action that needs it, because
 * it may have been replaced.
 */
import { withDetails } from '../../agent/tools/describe.ts';
import type { ToolContext } from '../../agent/tools/context.ts';
import { fail, ok, type ToolResult } from '../../agent/tools/result.ts';
import { defineTool, type Tool } from '../../agent/tools/tool.ts';
import { errorMessage } from '../../common/errors.ts';
import { asList, asRecord, asText, isOneOf, type JsonObject } from '../../common/json.ts';
import { validateMcpServer } from '../../platform/foundation/config/checks/extensions.ts';
import { MASK } from '../../platform/foundation/config/redact.ts';
import { removeMcpServer, saveMcpServer, setMcpServerEnabled } from '../../platform/foundation/config/store.ts';
import { createI18n, type Translate } from '../../platform/foundation/i18n/i18n.ts';
import { defineTraits } from '../../platform/foundation/tool-traits.ts';
import type { McpManager } from './manager.ts';
import type { GetI18n } from './server-tools.ts';
import { renderMcpStatus } from './status.ts';

/**
 * These count as safe and work without a name; those in CHANGING have to be confirmed and need
 * one, so the list a new action joins decides both.
 */
const READING = ['list', 'tools', 'reload'] as const;
const CHANGING = ['enable', 'disable', 'add', 'remove'] as const;

function title({ action, name }: JsonObject, t: Translate): string {
  return t('tools.describeMcp', { action: asText(action), name: name ? ` ${asText(name)}` : '' });
}

// Runs when the module is loaded, not when a tool is created.
defineTraits('mcp', { title, describe: title, described: ['action', 'name', 'server'] });

export interface McpToolOptions {
  getManager: () => McpManager | null;
  getI18n?: GetI18n;
  configPath: string;
  reloadConfig: (options: { force: boolean }) => { error?: string };
}

type Action = (name: string, server: JsonObject | undefined, ctx: ToolContext) => ToolResult | Promise<ToolResult>;

/** What a server will run or reach, and with what freedom. Its environment may hold secrets, so only the names show. */
function serverDetails({ command, args, url, cwd, env, sandbox, autoApprove }: JsonObject): JsonObject {
  // Command and arguments are joined for reading: node with a.js and --fast shows as node a.js
  // --fast.
  return {
    command: [command, ...asList(args)].map(asText).join(' '),
    url,
    cwd,
    env: Object.keys(asRecord(env)).join(', '),
    sandbox,
    autoApprove,
  };
}

/** Lets the model look after the MCP servers. */
export function createMcpTool({ getManager, getI18n, configPath, reloadConfig }: McpToolOptions): Tool {
  const i18n = () => getI18n?.() ?? createI18n('en');
  const t: Translate = (key, ...vars) => i18n().t(key, ...vars);

  /** `save` gives null when the file has no such server. */
  function applyConfigChange(name: string, done: string, save: () => string | null): ToolResult {
    try {
      // Null is told apart from a throw: the first is a wrong name, the second a change that could
      // not be saved.
      if (save() === null) return fail(t('mcp.serverNotFound', { name }));
    } catch (error) {
      return fail(t('mcp.saveFailed', { message: errorMessage(error) }));
    }
    // The file is already saved at this point, so a failing reload reports its error but leaves
    // the change in the file.
    const { error } = reloadConfig({ force: true });
    return error ? fail(t('mcp.configReloadFailed', { error })) : ok(done);
  }

  const actions: Record<(typeof READING | typeof CHANGING)[number], Action> = {
    list(_name, _server, { omittedTools = [] }) {
      const names = omittedTools.join(', ');
      const omitted = names && `\n${t('mcp.omittedTools', { names })}`;
      return ok(renderMcpStatus(getManager()?.status() ?? [], i18n()) + omitted);
    },

    tools(name) {
      const manager = getManager();
      // An empty name passes and lists the tools of every server.
      if (name && !manager?.getServer(name)) return fail(t('mcp.serverNotFound', { name }));
      const lines = manager?.listTools(name).map(({ inputSchema: _, ...tool }) => t('mcp.toolLine', tool));
      return ok(lines?.join('\n') || t('mcp.noTools'));
    },

    async reload(name) {
      try {
        const servers = await getManager()?.reconnect(name);
        // Without a manager the throw leads to the same kind of failure message as a name that
        // reconnect does not know.
        if (!servers) throw new Error(t('mcp.none'));
        // The total counts disabled servers too, and the others when one was named: one connected,
        // one failed and one disabled give 1 of 3.
        const connected = servers.filter(({ status }) => status === 'connected').length;
        return ok(`${t('mcp.reloaded', { connected, total: servers.length })}\n${renderMcpStatus(servers, i18n())}`);
      } catch (error) {
        return fail(t('mcp.reloadFailed', { message: errorMessage(error) }));
      }
    },

    enable: (name) =>
      applyConfigChange(name, t('mcp.enabledDone', { name }), () => setMcpServerEnabled(configPath, name, true)),

    disable: (name) =>
      applyConfigChange(name, t('mcp.disabledDone', { name }), () => setMcpServerEnabled(configPath, name, false)),

    add(name, server) {
      if (!server) return fail(t('mcp.addNeedsServer'));
      const issues = validateMcpServer(name, server, t);
      // Checked before saving, so that a definition with issues does not get into the file.
      if (issues.length > 0) return fail(issues.join('; '));
      // The model has seen the settings with their secrets masked, and may hand them back so.
      const values = [server.env, server.headers].flatMap((group) => Object.values(asRecord(group)));
      if (values.includes(MASK)) return fail(t('mcp.addMasked'));
      return applyConfigChange(name, t('mcp.added', { name }), () => saveMcpServer(configPath, name, server));
    },

    remove: (name) => applyConfigChange(name, t('mcp.removed', { name }), () => removeMcpServer(configPath, name)),
  };

  return defineTool({
    name: 'mcp',
    description: t('mcp.toolDescription'),
    parameters: {
      type: 'object',
      properties: {
        action: { type: 'string', enum: [...READING, ...CHANGING] },
        name: { type: 'string', description: t('mcp.paramName') },
        server: { type: 'object', description: t('mcp.paramServer') },
      },
      required: ['action'],
    },
    danger: ({ action }) => (isOneOf(READING, action) ? 'safe' : 'confirm'),
    describe: ({ action, name = '', server }) =>
      action === 'add' ? withDetails(t('tools.describeMcpAdd', { name }), serverDetails(asRecord(server))) : undefined,
    handler({ action, name = '', server }, ctx) {
      // An own-property check, because a name such as toString would otherwise be found on the
      // prototype of the table.
      if (!Object.hasOwn(actions, action)) return fail(t('mcp.unknownAction', { action }));
      if (!name.trim() && isOneOf(CHANGING, action)) return fail(t('mcp.needsName'));
      // The name is trimmed, so a blank one reaches the reading actions as the empty name that
      // means every server.
      return actions[action](name.trim(), server, ctx);
    },
  });
}
