/**
 * Supplies the English wording of an interactive terminal chat: its help screen, approval prompts,
 * notices, the pickers for models, sessions and languages, and the questions an agent puts to the
 * user. It is plain data without logic: a text is found by its key, and names in braces such as
 * {count} mark where the caller's values belong. Several texts work in sequence, as when a title
 * introduces a numbered list and a prompt then asks for the number. The const assertion makes the
 * properties readonly and keeps their literal types, so a type checker can compare placeholders
 * and keys exactly.
 */
export default {
  'cli.banner': 'VovazoRE',
  'cli.intro': 'Say what you need. /help lists the commands; Ctrl+C stops a reply, or leaves.',
  'cli.goodbye': 'Goodbye. "ostrel resume" continues this session.',
  'cli.help.text': `Sessions
  /new, /reset        Start a new session
  /sessions           Switch to another session
  /messages           List what you have said in this session
  /retry              Send your last message again
  /compact            Summarise older messages to free up context
  /usage              Show the tokens used so far
  /exit, /quit        Save and leave

Settings
  /model [name]       Choose the model for this session
  /language [code]    Set the language: auto, en or zh-CN
  /auto-run [on|off]  Full access: act without asking, in this session
  /reload             Read config.json again

More
  /skills             List the installed skills
  /kb [use <id>…]     List knowledge bases or bind some; /kb clear unbinds
  /task [command]     Scheduled tasks: list, get, add, update, on, off, rm

Keys
  Tab completes commands and paths; ↑ and ↓ recall earlier lines.
  Ctrl+C clears the line, stops a reply or leaves; Ctrl+L clears the screen.
  You can type while the agent works: your lines wait their turn.`,
  'cli.unknownSlash': 'Unknown command /{cmd}. /help lists the commands.',
  'cli.invalidChoice': 'That is not one of the numbers. Nothing was changed.',
  'cli.pasteLabel': 'Pasted text',
  'cli.cacheHit': 'cache {pct}%',
  'cli.restored': 'Continuing session {id} (messages: {count})',
  'cli.error': 'Error: {message}',
  'cli.runtimeError': 'Something went wrong: {message}',
  'cli.maxIterations': 'The step limit for one turn was reached. Say "continue" to go on.',
  'cli.interruptRequested': 'Stopping…',
  'cli.aborted': 'Stopped.',
  'cli.confirmMessage': 'Approval needed:',
  'cli.confirmPrompt': 'Allow? [y/N] ',
  'cli.confirmPromptSessionDir': 'Allow? y = once, a = all of {dir} in this session [y/a/N] ',
  'cli.fullAccessConfirm':
    'Turn on full access? For the rest of this session the agent will run commands and change files without asking you, also outside the workspace. /auto-run off ends it.',
  'cli.autoRunDisabled': 'Full access is off.',
  'cli.newSession': 'Started a new session.',
  'cli.retryNone': 'There is nothing to retry yet.',
  'cli.compactRunning': 'Summarising older messages…',
  'cli.compactDone': 'The context has been compacted.',
  'cli.compactNothing': 'The conversation is too short to compact.',
  'cli.compactFailed': 'Compaction failed, and the conversation is unchanged: {error}',
  'cli.usage': 'Tokens in this session: {prompt} in, {completion} out, {total} in all.',
  'cli.messagesNone': 'You have not said anything in this session yet.',
  'cli.messagesHeader': 'Your messages in this session:',
  'cli.reloadDone': 'Configuration reloaded. Model: {model}',
  'cli.reloadUnchanged': 'The configuration has not changed.',
  'cli.reloadFailed': 'The configuration was not reloaded: {error}',
  'cli.skillsNone': 'No skills found.',
  'cli.skillsColName': 'Name',
  'cli.skillsColVersion': 'Version',
  'cli.skillsColDesc': 'Description',
  'cli.skillsTotal': 'Skills in all: {count}',
  'cli.currentModel': 'Current model: {model}',
  'cli.modelListTitle': 'Models:',
  'cli.modelRefreshing': 'Asking the providers for their latest models…',
  'cli.modelFetchFailed': '{name} could not be asked: {message}',
  'cli.modelListUpdated': 'The list has changed:',
  'cli.chooseModelSwitch': 'Number (1-{count}) or model id; Enter keeps it: ',
  'cli.modelMatched': '{count} models match:',
  'cli.chooseModel': 'Number (1-{count}), or Enter to cancel: ',
  'cli.modelChanged': 'This session now uses {model}.',
  'cli.modelSwitchFailed': 'The model was not changed: {message}',
  'cli.searchableModels': 'You can choose from:',
  'cli.sessionsNone': 'There are no sessions yet.',
  'cli.sessionsTitle': 'Sessions, the most recent first:',
  'cli.sessionStatusCurrent': 'current',
  'cli.sessionStatusBusy': 'in use ',
  'cli.sessionStatusIdle': 'idle   ',
  'cli.chooseSession': 'Number (1-{count}), or Enter to stay: ',
  'cli.sessionAlreadyCurrent': 'You are in that session already.',
  'cli.sessionSwitchFailed': 'The session could not be opened: {message}',
  'cli.language.autoLabel': 'Follow the system (auto)',
  'cli.language.current': 'Language: {language} (setting: {configured}, from: {source})',
  'cli.language.choose': 'Number (1-{count}), or Enter to keep it: ',
  'cli.language.changed': 'The language is now {language} (setting: {configured}, from: {source}).',
  'cli.kbBound': 'Bound to this session: {ids}',
  'cli.kbCleared': 'No knowledge base is bound to this session now.',
  'cli.kbHint': '* marks a bound base. /kb use <id>… binds bases, /kb clear unbinds them.',
  'knowledge.disabled': 'Knowledge bases are turned off (knowledge.enabled in config.json).',
  'knowledge.noKbs': 'There are no knowledge bases yet.',
  'knowledge.kbLine': '{id}  {title} (entries: {count}; {modes}){visibility}',
  'cli.clarify.header': 'The agent has questions for you ({count}). Answer q to skip them all.',
  'cli.clarify.countHint': 'Questions: {count}. Answer q to skip them all.',
  'cli.clarify.optionalMark': ' (optional)',
  'cli.clarify.otherOption': 'Something else',
  'cli.clarify.skipSuffix': ', or Enter to skip',
  'cli.clarify.inputText': 'Your answer{skip}: ',
  'cli.clarify.choose': 'Choose 1-{count}{skip}: ',
  'cli.clarify.chooseMulti': 'Choose any of 1-{count}, as in 1,2{skip}: ',
  'cli.clarify.otherInput': 'In your own words: ',
  'cli.clarify.noteInput': 'A note, or Enter for none: ',
  'cli.clarify.invalid': 'That is not a valid answer. Try again, or answer q to skip the questions.',
  'cli.clarify.cancelledNotice': 'The questions were skipped.',
} as const;
