/**
 * Gathers English refusals and warnings from several areas, from a busy agent to withheld output.
 * The prefix of a key does not tell its file: "knowledge." keys also stand in the knowledge
 * tables. Setting names and accepted values, such as auto, en and zh-CN, are literal and must
 * match the configuration.
 */
export default {
  'harness.busy': 'The agent is busy ({phase}). Wait for it to finish, or stop it first.',
  'harness.workspaceNotDir': 'There is no folder at {dir}. Choose an existing folder as the workspace.',
  'cli.sessionBusyWarn': 'That session is open in another window or process. Close it there first, or take it over.',
  'index.chat.sessionNotFound': 'There is no session "{id}".',
  'cli.language.invalid': '"{language}" is not a language setting. Use auto, en or zh-CN.',
  'knowledge.kbNotFound': 'Knowledge base not found: {kb}',

  'builtin.inputGuardBlocked':
    'A tool result was withheld and the turn stopped, because the result looked like an attempt to take control of the agent. If you trust its source, set security.inputGuard to "log" and try again.',
  'builtin.outputBlocked':
    'The answer was withheld because it copied a knowledge-base passage almost word for word. Ask for a summary, or open the source.',
} as const;
