// @vitest-environment happy-dom
import { test } from 'vitest';
import { createSelfTestAssert } from '../../../web/services/verify/self-test/assert.ts';
import { SUITES } from './self-test.ts';

// Pairs each suite with its function name, because `%s` prints the first item as the title.
test.each(SUITES.map((suite) => [suite.name, suite] as const))('%s', (_, suite) =>
  suite({ assert: createSelfTestAssert([]) }),
);
