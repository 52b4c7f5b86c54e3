/**
 * Forms the text side of a command tool: a short description sends the model to the help page, and
 * the other entries answer its commands. Facts stated twice must change together: the four
 * settable keys stand in the help and in the refusal for other keys, and the help spells out the
 * wallpaper presets that the usage text takes from {presets}. Some values are built from smaller
 * entries, so an idle flag of "yes" gives "No restart is pending. System idle: yes." The escaped
 * backticks in the QR text yield a real "qr" code block, which the web chat prompt says is drawn
 * as a code.
 */
export default {
  'ostrel.toolDescription':
    "Administers the system you are running in: the model, language, settings, desktop appearance, apps, channel plugins, diagnostics, restart and updates. Use it rather than editing config.json or running ostrel in a shell. Run help first for the syntax. Approval rules, the sandbox, providers, keys and full access are the user's alone to change. For scheduled tasks use tasks.",
  'ostrel.paramCommand': 'One command, such as help, model list or appearance set theme light.',
  'ostrel.help': `Commands (* may ask the user for approval):

Model and language
  model                     The model of this session
  model list                The models that can be chosen
  model <query>             Switch this session only; a unique part of an id is enough
  model default <query> *   Switch this session and make it the default for new ones
  language [auto|en|zh-CN]  Show or set the interface language

Settings
  config                    The whole configuration, secrets masked; long, so prefer get
  config get <a.b.c>        One value or section
  config set <key> <value> *  Only ui.language, ui.stream, agent.maxIterations, llm.defaultModel; the value is JSON or plain text
  reload                    Read config.json again after the user has edited it
  auto-run off              Give up full access; only the user can turn it on
  appearance                The desktop's theme, accent and wallpaper
  appearance set theme dark|light|auto
  appearance set accent #rrggbb|default
  appearance set wallpaper wave|mesh|aurora|nebula|forest|mono|color:#hex|gradient:#hex,#hex|image:<file>|default

This session and this installation
  usage                     Tokens used in this session
  messages                  Everything the user has said in this session, compacted parts included
  skills                    Rescan and list the skills
  mcp                       The state of the MCP servers
  doctor                    Configuration and environment problems; start here when something is wrong
  version, update           The running version; whether a newer one exists (installs nothing)

Apps (verify, open, close and restart need the web server)
  app list, app info <name>
  app new <name> [title]    Create a working skeleton to edit
  app check <name>          Static checks; run it after every edit
  app verify <name> [--shot] [--keep] [--desktop|--cdp]  Run the app and its self-test, with a screenshot if asked
  app open|close|restart <name>  Control its window on the desktop
  app export <name> [--out <path>]
  app import <file.opx> [--force] *
  app remove <name> *

Scheduled tasks
  task list, task get <id>
  task add <schedule> | <name> | <prompt> *  Schedule: "every 30m" or five cron fields
  task update <id> [--schedule "…"] [--name "…"] [--prompt "…"] [--notify on|off] [--enabled on|off] *
  task on|off|run|rm <id> *

Only under the web server
  plugin list               The messaging channels and their state
  plugin setup <name> *     Start a QR-code sign-in; show the user the qr block it returns
  plugin status|cancel <name>
  restart *                 Restart once everything is idle; needed for runtime.env changes
  restart force *           Restart now, cutting off running work, this turn included
  restart status`,
  'ostrel.emptyCommand': 'The command is empty. Run "help" for the list.',
  'ostrel.unknownCommand': 'Unknown command: {command}. Run "help" for the list.',
  'ostrel.unsupportedCommand': '{command} cannot be run from inside a turn. The user can type it in the terminal chat.',
  'ostrel.currentModel': 'This session uses {model}.',
  'ostrel.modelList': 'Models ({count}; this session uses {current}):\n{models}',
  'ostrel.modelMatches': '{count} models match, so nothing was changed. Repeat the command with one full id:\n{models}',
  'ostrel.modelDefaultUsage': 'Usage: model default <query>. "model list" shows the choices.',
  'ostrel.modelChangedDefault': '{model} is now the default model, and the model of this session.',
  'ostrel.modelChangedSessionOnly':
    'This session now uses {model}. New sessions still start with {defaultModel}; "model default <query>" changes that.',
  'ostrel.modelSwitchFailed': 'The model was not changed: {message}',
  'ostrel.availableModels': 'Available models:\n{models}',
  'ostrel.languageCurrent': 'Language: {language} (setting: {configured}, from: {source})',
  'ostrel.languageChanged': 'The language is now {language} (setting: {configured}, from: {source}).',
  'ostrel.reloadDone': 'Configuration reloaded. Model: {model}',
  'ostrel.reloadUnchanged': 'The configuration has not changed.',
  'ostrel.reloadFailed': 'The configuration was not reloaded, and the previous one stays in force: {error}',
  'ostrel.autoRunUsage': 'Usage: auto-run [on|off]',
  'ostrel.autoRunDisabled': 'Full access is off.',
  'ostrel.accessRequiresUser':
    "Only the user can turn full access on: in the desktop's chat, or with /auto-run in the terminal.",
  'ostrel.usage': 'Tokens in this session: {prompt} in, {completion} out, {total} in all.',
  'ostrel.messagesNone': 'The user has said nothing in this session yet.',
  'ostrel.messagesHeader': "The user's messages in this session:",
  'ostrel.skillsTotal': 'Skills in all: {count}',
  'ostrel.configCurrent': 'Configuration from {path}, with defaults filled in and secrets masked:\n{config}',
  'ostrel.configGetValue': '{key} = {value}',
  'ostrel.configGetMissing': '{key} is not set.',
  'ostrel.configUsage': 'Usage: config | config get <key> | config set <key> <value>',
  'ostrel.configInvalidModelKey':
    'There is no setting "model". Use "model <query>" for this session, or "model default <query>" for new ones too.',
  'ostrel.configRequiresUser':
    'Only the user can change {key}, in config.json. You can set ui.language, ui.stream, agent.maxIterations and llm.defaultModel.',
  'ostrel.configSetDone': '{key} is now {value}.',
  'ostrel.configSetFailed': 'The setting was not saved: {message}',
  'ostrel.configSetReloadFailed':
    '{key} was saved but is not in force, because the configuration could not be reloaded: {error}',
  'ostrel.appearanceCurrent': 'Theme: {theme}\nAccent: {accent}\nWallpaper: {wallpaper}',
  'ostrel.appearanceDefault': '(default)',
  'ostrel.appearanceUsage':
    'Usage: appearance set theme <dark|light|auto>, appearance set accent <#rrggbb|default>, or appearance set wallpaper <{presets} | color:#hex | gradient:#hex,#hex | image:<file> | default>',
  'ostrel.appearanceInvalidField': '"{field}" is not part of the appearance. Use theme, accent or wallpaper.',
  'ostrel.appearanceInvalidTheme': '"{value}" is not a theme. Use dark, light or auto.',
  'ostrel.appearanceInvalidAccent':
    '"{value}" is not an accent colour. Use # and six hexadecimal digits, such as #3b82f6, or default.',
  'ostrel.appearanceInvalidWallpaper':
    '"{value}" is not a wallpaper. Use a preset ({presets}), color:#hex, gradient:#hex,#hex, image:<file> or default.',
  'ostrel.appearanceSetDone': 'The {field} is now {value}.',
  'ostrel.appearanceSetReloadFailed':
    'The {field} was saved but is not in force, because the configuration could not be reloaded: {error}',
  'ostrel.updateAvailable':
    'Version {latest} is available; this is {version}. To update: npm install -g @hollum/ostrel',
  'ostrel.updateLatest': '{version} is the latest version.',
  'ostrel.updateCheckFailed': 'Could not check for updates: {message}',
  'ostrel.restartUsage': 'Usage: restart | restart force | restart status',
  'ostrel.restartUnsupported': 'This host cannot restart itself. Ask the user to quit and start it again.',
  'ostrel.restartAcceptedResult': 'The restart begins in a moment. Open desktops reconnect by themselves.',
  'ostrel.restartQueuedResult':
    'The restart is queued until every session, job and sub-agent is idle. That includes this turn: finish your answer now, and do not wait or poll.',
  'ostrel.restartProxyInfo': 'Proxy after the restart: {proxy}',
  'ostrel.restartAlreadyPending': 'A restart is already queued or under way.',
  'ostrel.restartLocked': 'Another process is restarting the server. Try again shortly.',
  'ostrel.restartFailed': 'The restart could not be requested: {message}',
  'ostrel.restartStatusExecuting': 'A restart is under way.',
  'ostrel.restartStatusQueued': 'A restart has been waiting for {seconds} s for the system to become idle.',
  'ostrel.restartStatusIdle': 'No restart is pending. System idle: {idle}.',
  'ostrel.restartIdleYes': 'yes',
  'ostrel.restartIdleNo': 'no',
  'ostrel.pluginUsage': 'Usage: plugin list | plugin setup <name> | plugin status <name> | plugin cancel <name>',
  'ostrel.pluginUnsupported': 'Channel plugins run only under the web server ("ostrel web").',
  'ostrel.pluginListEmpty': 'No channel plugins are installed.',
  'ostrel.pluginList': 'Channel plugins ({count}):\n{items}',
  'ostrel.pluginListItem': '- {name} ({title}): {flags}',
  'ostrel.pluginFlagRunning': 'running',
  'ostrel.pluginFlagEnabled': 'enabled',
  'ostrel.pluginFlagOff': 'off',
  'ostrel.pluginFlagConfigured': 'configured',
  'ostrel.pluginFlagUnconfigured': 'not configured',
  'ostrel.pluginFlagQr': 'QR setup',
  'ostrel.pluginSetupQr': `Ask the user to scan this code to connect {name}; it is valid for about {minutes} min. Put the block into your answer exactly as it is, so that it is shown as a QR code:

\`\`\`qr
{url}
\`\`\`

The credentials are stored automatically. Once the user has scanned it, check with "plugin status {name}".`,
  'ostrel.pluginSetupStarting':
    'The setup of {name} is starting. Run "plugin status {name}" in a moment to get its QR code.',
  'ostrel.pluginSetupDone': '{name} is set up, and its credentials are stored.',
  'ostrel.pluginSetupError': 'The setup of {name} failed: {message}. "plugin setup {name}" starts it again.',
  'ostrel.pluginSetupCancelled': 'The setup of {name} was cancelled.',
  'ostrel.pluginSetupNone': '{name} has no setup to cancel.',
  'ostrel.pluginSetupIdle': 'No setup of {name} is running. "plugin setup {name}" starts one.',
  'ostrel.pluginSetupFailed': '{name} could not be set up: {message}',
} as const;
