/**
 * Supplies the English wording for proxy settings taken from runtime.env and for the stages of a
 * restart. Names in braces are slots, so {minutes} filled with 5 gives "still busy after 5
 * minutes", and a renamed slot has to change wherever its value is passed in. The proxy texts tell
 * apart a refused variable, a missing NO_PROXY, an unset switch, a Node.js that ignores the switch
 * and a failed setup, because each has a different remedy. `as const` keeps keys and texts as
 * readonly literal types for the type checker only; it does not freeze the object at run time.
 */
export default {
  'runtime.envKeyRejected':
    'Ignored runtime.env.{key}: only proxy variables and names that begin with OSTREL_ are allowed.',
  'runtime.noProxyFallback':
    'A proxy is set without NO_PROXY, so NO_PROXY={value} now keeps local traffic away from it.',
  'runtime.proxyFlagMissing':
    'A proxy is set but not used. Set runtime.env.NODE_USE_ENV_PROXY to "1" and restart to use it.',
  'runtime.nodeNoEnvProxy':
    'Node.js {version} ignores NODE_USE_ENV_PROXY, so the proxy is not used. Upgrade to Node.js 24 or later.',
  'runtime.proxyUnusable':
    'The proxy could not be set up, so requests go out directly. Check that its address is an http:// or https:// URL, and that Node.js is 24.14 or later.',
  'web.restartingTitle': 'Restarting',
  'web.restartingBody': 'VovazoRE will be back in a few seconds. This page reconnects by itself.',
  'web.restartQueuedTitle': 'Restart queued',
  'web.restartQueuedBody': 'VovazoRE will restart as soon as the work in progress has finished.',
  'web.restartCancelledTitle': 'Restart cancelled',
  'web.restartCancelledBody':
    'The system was still busy after {minutes} minutes. Try again later, or force the restart.',
  'web.restartFailedTitle': 'Restart failed',
} as const;
