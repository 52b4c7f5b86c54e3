/**
 * Words the complaints about message order, where {index} names the offending message: a late
 * system message, a repeated role, or a missing tool result.
 */
export default {
  'message.alternation.systemNotAtStart': 'Message {index} is a system message, which may only come first.',
  'message.alternation.consecutiveAssistant': 'Message {index} is a second assistant message in a row.',
  'message.alternation.consecutiveUser': 'Message {index} is a second user message in a row.',
  'message.alternation.toolResultExpected': 'Message {index} follows tool calls, so it should be a tool result.',
} as const;
