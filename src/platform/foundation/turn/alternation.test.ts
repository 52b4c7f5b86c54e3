/*
 * Runs short conversations through the alternation check and compares the violations, in order,
 * with the positions they name.
 */
import { expect, test } from 'vitest';
import {
  assistantMessage,
  noticeMessage,
  systemMessage,
  toolMessage,
  userMessage,
} from '../../../common/message/record.ts';
import type { Translate } from '../i18n/i18n.ts';
import { validateAlternation } from './alternation.ts';

const [system, user, notice] = [systemMessage(''), userMessage(''), noticeMessage('')];
const calling = assistantMessage('', [{ id: 'a', name: 'grep' }]);
const result = toolMessage({ toolCallId: 'a', name: 'grep' });
/**
 * Turns a key and its variables into text such as `consecutiveUser 2`, so that no wording is
 * tested.
 */
const keyAndIndex: Translate = (key, ...[vars]) => `${key.split('.').at(-1)} ${Object.values(vars ?? {}).join()}`;

// A skipped notice still counts as a position, hence 2 for the second user message. A call at the
// very end may stay unanswered.
test.each([
  [[system, user, calling, notice, result, result, calling], []],
  [
    [user, notice, user, system],
    ['consecutiveUser 2', 'systemNotAtStart 3'],
  ],
  [
    [calling, calling],
    ['consecutiveAssistant 1', 'toolResultExpected 1'],
  ],
])('broken alternation is reported by position (%#)', (messages, violations) => {
  expect(validateAlternation(messages, keyAndIndex)).toEqual(violations);
});
