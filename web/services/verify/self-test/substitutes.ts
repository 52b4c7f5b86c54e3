// The stand-ins that keep a self-test from costing a model call, running a tool or touching stored data.

import { codedError } from '../../../../src/common/errors.ts';
import { asRecord, asText } from '../../../../src/common/json.ts';
import { t } from '../../../core/i18n/translate.ts';
import type { AppStorage } from '../../storage.ts';
import { defaultLlmInvoke } from './llm-mock.ts';

/**
 * May answer at once or with a promise, as the members that call it are async.
 */
type Mock<Input> = (input: Input, options?: unknown) => unknown;

/** How a self-test scripts the answers that its app gets. */
export interface SelfTestMock {
  ask(answer: Mock<string>): void;
  /** A later mock for the same tool replaces the earlier one. */
  invoke(name: string, answer: Mock<Record<string, unknown>>): void;
}

/**
 * `mock` writes the answers and `members` looks them up at each call, so a script takes effect
 * from the next call on. Every call here builds new state, so nothing stored or scripted reaches
 * another self-test.
 */
export function createSubstitutes() {
  let askMock: Mock<string> = defaultAskStub;
  const toolMocks = new Map<string, Mock<Record<string, unknown>>>([['llm', defaultLlmInvoke]]);

  const mock: SelfTestMock = {
    ask(answer) {
      // Anything but a function is ignored, and the earlier answer stays in force.
      if (typeof answer === 'function') askMock = answer;
    },
    invoke(name, answer) {
      if (typeof answer === 'function') toolMocks.set(asText(name), answer);
    },
  };

  const members = {
    storage: memoryStorage(),
    // Being async, it turns an error thrown by the mock into a rejection.
    ask: async (prompt: string, options?: unknown) => askMock(prompt, options),
    async invoke(name: string, args: Record<string, unknown> = {}, options?: unknown) {
      const answer = toolMocks.get(asText(name));
      // Rejects instead of giving an empty result, so a self-test has to script each tool but
      // `llm`.
      if (!answer) throw codedError('UNMOCKED_INVOKE', t('appSelfTestInvokeUnmocked', { name: asText(name) }));
      return answer(args, options);
    },
  };
  return { mock, members };
}

/**
 * Quotes at most 80 characters of the prompt. A listener gets the full text and the end of the
 * turn before the promise resolves.
 */
function defaultAskStub(prompt: string, options: unknown) {
  const text = `selfTest mock reply for: ${asText(prompt).slice(0, 80)}`;
  const { onEvent } = asRecord(options);
  if (typeof onEvent === 'function') {
    onEvent({ e: 'delta', text, kind: 'text' });
    onEvent({ e: 'turn_end' });
  }
  return { sid: 'selftest', text, files: [], tools: [] };
}

function memoryStorage(): AppStorage {
  const values = new Map<string, unknown>();
  return {
    // Asks `has` instead of testing the value, so a stored 0, null or undefined is not mistaken
    // for a missing key.
    get: async (key, fallback = null) => (values.has(key) ? values.get(key) : fallback),
    set: async (key, value) => void values.set(key, value),
    remove: async (key) => void values.delete(key),
  };
}
