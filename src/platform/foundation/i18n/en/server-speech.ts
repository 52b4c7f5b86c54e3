/**
 * Supplies the English wording for speech recognition: refusals, failures of the service, and the
 * label and role of a running transcription. The busy text spells out "Two" instead of using a
 * slot, so it must be edited whenever the number of recognitions allowed at once changes. The
 * ffmpeg text applies to transcribing a file, and what it reports missing is a program on the
 * server, not on the user's device.
 */
export default {
  'web.asrBusy': 'Two recognitions are running already. Wait for one to finish.',
  'web.asrNoProvider':
    'Speech recognition needs an OpenAI-compatible provider with an address and a key. Set one up in config.json.',
  'web.asrUpstreamFailed': 'The speech recognition service could not be reached: {error}',
  'web.asrChunkInvalid': 'The audio could not be passed on to the speech recognition service.',
  'web.asrFileUnsupported': 'This is not an audio file that can be transcribed: {path}',
  'web.asrFileNeedFfmpeg': 'Transcribing a file needs ffmpeg, which is not installed on the server.',
  'web.proc.asr': 'Transcription: {name}',
  'web.proc.asrRole': 'Feeds an audio file to the speech recognition service',
} as const;
