/**
 * Console wording for starting, stopping and restarting the web server. The restart texts follow
 * the possible outcomes: no server running, request written or not, server up again, still busy,
 * slow to start, or not answering. `pidMismatch` is for a process that is not the program and was
 * left alone, `unresponsive` for one that is about to be stopped, so swapping them would misinform
 * the user. "Open:" is followed by two spaces and "Token:" by one, which puts both values in the
 * same column; a changed label needs its padding adjusted.
 */
export default {
  'web.securityBlocked': 'The web server was not started, because these security settings are invalid:',
  'web.setupInBrowser': 'No model is set up yet. Finish the set-up in the browser.',
  'web.listenFailed':
    'Could not start the web server: {error}\nIf the port is in use, VovazoRE may be running already; otherwise choose another with --port.',
  'web.started': 'VovazoRE {version} is running',
  'web.url': '  Open:  {url}',
  'web.tokenGenerated': '  Token: {token} (made for this run; set web.token to keep one)',
  'web.tokenRequired': '  Token: {token}',
  'web.stopHint': 'Press Ctrl+C to stop.',
  'web.shuttingDown': 'Received {signal}. Saving sessions and shutting down…',
  'web.restartingLog':
    'Restarting. The server goes on in the background, and this command ends here.\nTo stop it later, end the process whose pid is in {file}',

  'index.restart.notRunning': 'No web server is running.',
  'index.restart.coldStart': 'Starting one in the background: {command}',
  'index.restart.requested': 'Asked the web server (pid {pid}) to restart…',
  'index.restart.requestFailed':
    'Could not write the restart request. Check the free space and the permissions of {dir}.',
  'index.restart.done': 'The web server is up (pid {pid}).',
  'index.restart.accepted':
    'The server has taken the request and will restart once it is idle. If it does not come back, see {log}.',
  'index.restart.slowStart':
    'The server has not come up yet. If it stays down, see {log}, or run "ostrel web" to see why.',
  'index.restart.pidMismatch':
    'Process {pid} does not answer and is not VovazoRE, so it was left alone. Start the server with "ostrel web".',
  'index.restart.unresponsive': 'The web server (pid {pid}) does not answer. Stopping it…',
  'index.restart.stillAlive': 'Process {pid} did not stop. End it yourself, then run "ostrel restart" again.',
} as const;
