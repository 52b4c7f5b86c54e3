/**
 * Holds what the model reads about managing MCP servers: the tool's description and parameters,
 * the lines that list tools, and the outcome of each action. In the description, "The last four"
 * means add, enable, disable and remove by their position, so a new action placed after them would
 * make that sentence wrong; the unknown-action text repeats all seven names. A tool line filled
 * with mcp__files__read, files and read begins "- mcp__files__read (files: read)". Two failures
 * stay distinct: in one the configuration was not saved, in the other it was saved but is not in
 * force. Line breaks inside the backticks are part of the text.
 */
export default {
  'mcp.omittedTools':
    'Left out of this turn, because there are more tools than a model takes at once: {names}. They come back as others go longer unused; disabling a server makes room now.',
  'mcp.toolDescription': `Manage the MCP servers that give you extra tools. Call those tools directly, as mcp__<server>__<tool>, never through this one.
- list: every server with its state and last error.
- tools: those of a server, or all.
- reload: reconnects a server, or all; nothing reconnects by itself.
- add: saves the definition server under name, replacing an earlier one whole.
- enable, disable, remove.
The last four need the user's approval and return before the server has connected: check with list. New tools are available from the next turn.`,
  'mcp.paramName': 'The server.',
  'mcp.paramServer':
    'A local program: command, and args, env, cwd. A remote service: url, and headers. Also transport (stdio, http, sse), timeoutMs, enabled, and autoApprove (true or tool names; only when the user asks). Write secrets as env:NAME.',
  'mcp.toolPrefix': '[MCP server {server}] {description}',
  'mcp.callFailed':
    "The call of {tool} on the MCP server {server} failed: {message}. If the server is down, the mcp tool's reload action reconnects it.",
  'mcp.toolLine': '- {fullName} ({server}: {name}) {description}',
  'mcp.noTools': 'No tools are available. The list action shows whether the servers are enabled and connected.',
  'mcp.serverNotFound': 'There is no MCP server named "{name}". The list action shows the configured ones.',
  'mcp.needsName': "This action needs the server's name in `name`.",
  'mcp.addNeedsServer': 'add needs `server`: an object with a command (local program) or a url (remote service).',
  'mcp.unknownAction': 'Unknown action "{action}". Use list, tools, reload, enable, disable, add or remove.',
  'mcp.reloaded': 'Reloaded: {connected} of {total} MCP servers are connected.',
  'mcp.reloadFailed': 'Could not reload the MCP servers: {message}',
  'mcp.addMasked':
    '"***" only stands for a value that is hidden from you, and would be saved in its place. Write the value as env:NAME, or ask the user to change the server in config.json.',
  'mcp.added': 'Saved the MCP server "{name}". It connects in the background; the list action shows how that went.',
  'mcp.enabledDone':
    'Enabled the MCP server "{name}". It connects in the background; the list action shows how that went.',
  'mcp.disabledDone': 'Disabled the MCP server "{name}".',
  'mcp.removed': 'Removed the MCP server "{name}".',
  'mcp.saveFailed': 'Could not save the configuration: {message}',
  'mcp.configReloadFailed':
    'The change is saved in config.json, but is not in force because the configuration was refused: {error}',
  'web.proc.mcp': 'MCP server: {name}',
  'web.proc.mcpRole': 'Gives the agent extra tools',
} as const;
