// The self-test runs in the mounted window when the app is verified, and in Vitest (`suite.test.ts`), so that a case is
// written once. A new file of cases exports one function like those below, which gets a place in `SUITES`.

import type { SelfTestContext } from '../../../web/services/verify/self-test/harness.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';
import { selfTestAssembly } from './assembly.ts';
import { selfTestKnowledgeApi } from './knowledge-api.ts';

/** A suite needs no window: it makes its own stand-ins. */
export type Suite = (context: Pick<SelfTestContext<Os>, 'assert'>) => Promise<void>;

/** In the order in which they run. The first failure ends the run. */
export const SUITES: readonly Suite[] = [selfTestKnowledgeApi, selfTestAssembly];

export async function runSelfTest({ assert }: Pick<SelfTestContext<Os>, 'assert'>): Promise<void> {
  for (const suite of SUITES) await suite({ assert });
}
