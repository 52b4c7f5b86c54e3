/**
 * Supplies what a chat channel's host says while it connects, pairs a chat, asks for approval,
 * runs a turn or sets up a plugin. In pairing, the chat learns only the number of digits, while
 * the code itself stands in the desktop notice, and sending it back links the two. Placeholders in
 * braces are filled by the caller, and \n\n puts a blank line around the quoted request.
 */
export default {
  'plugins.connectionInUse':
    "Another VovazoRE process holds this channel's connection. This one takes over as soon as it is free.",
  'plugins.startFailed': 'The channel {name} could not start: {message}',
  'plugins.invalidPlugin': 'The plugin {name} could not be loaded: {message}',
  'plugins.pairPrompt':
    'This chat is not paired yet. A {digits}-digit code is waiting in the notification centre of your VovazoRE desktop: send it here within 10 minutes.',
  'plugins.pairNoticeTitle': 'A chat asks to be paired',
  'plugins.pairNotice':
    'Pairing code: {code}. Send it from the {plugin} chat {peer} within 10 minutes. Whoever sends it can instruct your agent, so ignore this if it was not you.',
  'plugins.paired': 'Paired. What can I do for you?',
  'plugins.pairCodeWrong': 'That is not the code. Please check the notification on your desktop and try again.',
  'plugins.pairLocked': 'Too many wrong codes. Please try again in 10 minutes.',
  'plugins.askPrompt':
    'Your approval is needed:\n{text}\n\nReply "yes" within {seconds} seconds to allow it. Any other reply denies it.',
  'plugins.askPromptInGroup':
    'Your approval is needed:\n{text}\n\nMention me and write "yes" within {seconds} seconds to allow it. Any other reply that mentions me denies it.',
  'plugins.askAllowed': 'Allowed.',
  'plugins.askDenied': 'Denied.',
  'plugins.askTimeout': 'No answer came in time, so the request was denied.',
  'plugins.pushUnavailable':
    'The plugin {name} cannot send messages by itself, so the approval could not be asked for.',
  'plugins.queueFull': 'I am still working through your earlier messages. Please send this one again in a moment.',
  'plugins.turnError': 'Something went wrong: {message}',
  'plugins.turnStopped': '(Stopped before it was finished.)',
  'plugins.turnLost':
    'I was restarted before I could answer your last message. Please send it again if you still need an answer.',
  'plugins.stepLimit': '(I have reached the step limit for one turn. Write "continue" and I will go on.)',
  'plugins.noReply': '(Finished, with nothing to add.)',
  'plugins.setupUnsupported': 'The plugin {name} has no set-up wizard. Enter its credentials in config.json instead.',
  'plugins.setupScan': 'To connect {name}, open or scan this link: {url}',
  'plugins.setupDone': '{name} is set up and switched on.',
  'plugins.setupFailed': '{name} could not be set up: {message}',
} as const;
