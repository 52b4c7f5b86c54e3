/*
 * Reports the state of the MCP servers, reconnects one of them and lists its tools. The state in
 * each reply is fetched anew from `mcp`, so after a reconnect it shows the result.
 */
import { errorMessage } from '../../../common/errors.ts';
import { asText } from '../../../common/json.ts';
import { WS_OPS } from '../../../common/protocol/names.ts';
import type { OpHandlers } from '../bus/dispatch.ts';
import type { Core } from '../core.ts';
import type { ServerMcp } from '../extensions/mcp.ts';

/** The MCP servers, for the settings page. */
export function mcpOps({ bus }: Core, mcp: ServerMcp): OpHandlers {
  return {
    [WS_OPS.mcpStatus]: (conn, msg) => bus.reply(conn, msg, mcp.mcpEvent()),

    async [WS_OPS.mcpReconnect](conn, msg) {
      try {
        await mcp.reconnect(asText(msg.server));
      } catch (error) {
        // A failed attempt is answered with the current state and the error, and is not announced.
        return bus.reply(conn, msg, { ...mcp.mcpEvent(), error: errorMessage(error) });
      }
      bus.reply(conn, msg, mcp.mcpEvent());
      mcp.announce();
    },

    async [WS_OPS.mcpTools](conn, msg) {
      // Waits for the servers first, as their tools may not be known earlier. Without a manager
      // the list is empty.
      await mcp.ready();
      const server = asText(msg.server);
      const tools = (mcp.getManager()?.listTools(server) ?? []).map(({ name, description }) => ({ name, description }));
      bus.reply(conn, msg, { e: 'mcp_tools', server, tools });
    },
  };
}
