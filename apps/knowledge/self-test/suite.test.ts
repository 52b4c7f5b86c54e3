// @vitest-environment happy-dom
import { test } from 'vitest';
import { createSelfTestAssert } from '../../../web/services/verify/self-test/assert.ts';
import { SUITES } from './suite.ts';

test.each(SUITES)('%o', (suite) => suite({ assert: createSelfTestAssert([]) }));
