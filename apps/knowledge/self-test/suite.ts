import type { SelfTestContext } from '../../../web/services/verify/self-test/harness.ts';
import type { Os } from '../../../web/shell/api/app-api.ts';

export type SuiteContext = Pick<SelfTestContext<Os>, 'assert'>;

/** Some cases of the self-test. They need no window, but make their own stand-ins. */
export type Suite = (context: SuiteContext) => Promise<void>;

/** Cases about the window that is being verified, and the shell around it. */
export type WindowSuite = (context: SelfTestContext<Os>) => Promise<void>;
