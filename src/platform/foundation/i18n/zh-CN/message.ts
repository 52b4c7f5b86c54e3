/*
 * Supplies the Chinese messages for a conversation whose roles come in a wrong order, each naming
 * the offending message by its position.
 */
import type { Translation } from '../../../../common/placeholders.ts';
import type en from '../en/message.ts';

/**
 * {index} is printed as given, so the caller decides whether counting starts at 0 or 1.
 */
export default {
  'message.alternation.systemNotAtStart': '消息 {index} 是系统消息，但系统消息只能放在开头。',
  'message.alternation.consecutiveAssistant': '消息 {index} 与上一条同为助手消息。',
  'message.alternation.consecutiveUser': '消息 {index} 与上一条同为用户消息。',
  'message.alternation.toolResultExpected': '消息 {index} 紧跟在工具调用之后，应为工具结果。',
} satisfies Translation<typeof en>;
