/**
 * English texts for a microphone or speech recognition that cannot be used. Each cause has its own
 * text because the remedy differs: another address, a browser permission or an entry in
 * config.json.
 */
export default {
  voiceUnsupported: 'This browser can’t use a microphone.',
  voiceInsecure: 'The microphone only works over HTTPS or on localhost.',
  voiceMicDenied: 'The microphone couldn’t be opened ({error}). Check that this page may use it.',
  voiceBrowserUnsupported:
    'This browser has no speech recognition of its own. Choose a speech model under “asr” in config.json.',
  voiceNotConfigured: 'Speech recognition isn’t set up yet. Choose a provider and a model under “asr” in config.json.',
  disconnected: 'The connection to the server was lost.',
} as const;
