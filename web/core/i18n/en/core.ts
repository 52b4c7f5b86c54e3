/**
 * English texts for a lost or slow server, a changed access token and apps that are off or
 * reloaded. The keys here are the ones the Chinese area is type-checked against, so adding or
 * renaming one means editing both.
 */
export default {
  error: 'Error',
  urlTokenSwitch:
    'This link carries a different access token from the one saved in this browser, as it does after the server has been started anew. Switch to it? Only continue if you trust where the link came from.',
  notConnected: 'Not connected to the server',
  connectionLost: 'The connection to the server was lost. Try again once it is back.',
  requestIdleTimeout: 'The server took too long to answer',
  appDisabledEnablePrompt: '“{name}” is turned off. Turn it on and open it?',
  appReloaded: '“{title}” was updated and has reloaded',
  chatQuoteNoWindow: 'No chat window could take the quote',
} as const;
