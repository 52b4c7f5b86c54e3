// Error messages are read back by their wording (see `formatImTurnError`): detail lines begin with "- ", a link is
// followed by nothing but white space, and the key and network texts keep their telling phrases.
export default {
  'llm.httpFailedTitle': 'The model request failed (HTTP {status})',
  'llm.streamFailedTitle': 'The provider broke off the answer',
  'llm.emptyBody': 'The provider gave no reason.',
  'llm.networkFailed': '📡 Unable to reach the model. Check your network, your proxy and the provider’s base URL.',
  'llm.connectionLost': '📡 The connection to the model broke before the answer was complete. Please try again.',
  'llm.networkFailedIm': '📡 I can’t reach the model right now. Please try again in a moment.',
  'llm.detailProvider': '- Provider: {provider} ({api})',
  'llm.detailModel': '- Model: {model}',
  'llm.detailCode': '- Code: {code}',
  'llm.detailRequestId': '- Request ID: {id}',
  'llm.detailUrl': '- URL: {url}',
  'llm.detailRaw': '- Response: {raw}',

  'llm.genericRetry': '⚠️ The model could not answer. Try again in a moment, or switch to another model.',
  'llm.insufficientCredits': '💳 You have run out of credits. Top up to continue: {url}',
  'llm.keyLimitExhausted': '🔑 This API key has reached its usage limit. Raise the limit or use another key: {url}',
  'llm.invalidKeyPrefix': '🔑 Incorrect key format: this is not a Kessam API key. Copy one from the console: {url}',
  'llm.invalidCredentials': '🔑 The API key is invalid or has been revoked. Sign in again, or create a new key: {url}',
  'llm.managementKey': '🔑 A management key cannot call models. Create an ordinary API key: {url}',
  'llm.workspace':
    '🚧 A rule of your Kessam workspace blocked this request. Choose another model, or ask the workspace’s administrator.',
  'llm.noChannel': '🔌 No provider can serve this request with this model at the moment. Switch to another model.',
  'llm.contextLength':
    '📏 The conversation is too long for this model. Compact it, start a new one, or choose a model with a larger context window.',
  'llm.safety': '🛡️ The request did not pass the provider’s safety checks. Rephrase it and try again.',
  'llm.rateLimit': '⏳ Too many requests in a short time. Wait a moment and try again.',
  'llm.modelTimeout': '⏱️ The model took too long to answer. Try again, or switch to a faster model.',
  'llm.tooLarge': '📦 The request is too large. Send fewer or smaller attachments.',
  'llm.busy': '⏳ The model is busy. Try again in a moment, or switch to another model.',

  'llm.imCreditsTitle': '💳 Out of credits',
  'llm.imCreditsBody': 'Top up the account, then send your message again.',
  'llm.imCreditsGo': 'Top up: {url}',
  'llm.imKeyLimitTitle': '🔑 Usage limit reached',
  'llm.imKeyLimitBody': 'This API key has used up its allowance. Raise its limit or switch to another key.',
  'llm.imKeyLimitGo': 'Manage keys: {url}',
  'llm.imKeyPrefixTitle': '🔑 Incorrect key format',
  'llm.imKeyPrefixBody': 'The configured key is not a Kessam API key. Run "ostrel config" and paste the whole key.',
  'llm.imKeyPrefixGo': 'Find your keys: {url}',
  'llm.imInvalidKeyTitle': '🔑 Invalid API key',
  'llm.imInvalidKeyBody':
    'The key is wrong or has been revoked. Sign in again, or enter a new key with "ostrel config".',
  'llm.imInvalidKeyGo': 'Create a key: {url}',
  'llm.imManagementKeyTitle': '🔑 Wrong kind of key',
  'llm.imManagementKeyBody': 'A management key cannot call models. Enter an ordinary API key with "ostrel config".',
  'llm.imManagementKeyGo': 'Create a key: {url}',

  'llm.responsesUnavailable':
    'This endpoint does not seem to offer the Responses API. Check the base URL, or set the API type to "openai".',
  'llm.responsesInvalidStream':
    'The provider’s answer was incomplete or inconsistent, so none of its tool calls were run. Please try again.',
  'llm.responsesFailed': 'The model did not finish its answer: {reason}',
  'llm.embeddingsUnsupported':
    'The provider {provider} offers no embeddings or transcription. Choose a model of an OpenAI-compatible provider.',

  'llm.emptyAnswer': 'The provider sent no answer',
  'llm.noAnswer': '⚠️ The model gave no answer ({reason}). Ask again, or choose another model.',
  'llm.tooManyTools':
    '⚠️ There are more tools than a model takes at once ({max}), so these MCP tools, the longest unused, are left out for now: {names}',
  'llm.waiting': 'The provider asks for a pause. Trying again in {seconds} s.',
  'llm.refusedTools': '{model} does not accept how these tools are described, so it works without them: {names}',
  'llm.withoutTools':
    '{model} cannot use tools here, so it can only talk: it reads no files, runs nothing and looks nothing up. For that, choose another model.',
  'llm.answerCut': 'The answer was cut off at the model’s output limit. Say “go on” to get the rest.',

  'llm.imageSavedLocally':
    '[An image stood here, but you cannot see images. It is saved at {path}. To learn what it shows, pass that file to the ask action of the llm tool, with a model that takes images.]',
  'llm.imageOmitted': '[An image stood here. It was left out because you cannot see images.]',
} as const;
