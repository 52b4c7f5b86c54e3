export default {
  'mcp.omittedTools':
    'Left out of this turn, because there are more tools than a model takes at once: {names}. They come back as others go longer unused; disabling a server makes room now.',
  'mcp.toolDescription':
    'Manage the MCP (Model Context Protocol) servers that give you extra tools. Their tools are called directly, under names like mcp__<server>__<tool>, never through this tool.\n- list: every server with its transport, state, number of tools and last error.\n- tools: the tools of the server `name`, or of all servers.\n- reload: reconnect the server `name`, or all enabled ones, and report the outcome. Use it when a server shows "error" or "closed"; nothing reconnects by itself.\n- add: save the definition `server` under `name`, replacing any definition of that name whole.\n- enable, disable, remove: switch or delete the server `name`.\nThe last four change config.json and need the user\'s approval. They return before the servers have connected, so check with list; new tools are available from the next turn.',
  'mcp.paramName': "The server's name. Needed for add, enable, disable and remove; optional for tools and reload.",
  'mcp.paramServer':
    'For add. A local program: command, with optional args, env and cwd. A remote service: url, with optional headers. Also optional: transport ("stdio", "http" or "sse"; follows from url when absent), timeoutMs, enabled, and autoApprove (true, or a list of the server\'s own tool names; set it only when the user asks). Write secrets as "env:NAME".',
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
