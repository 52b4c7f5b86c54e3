// The self-test runs in the mounted window when the app is verified, and in Vitest (`self-test.test.ts`), so that a case
// is written once. A file of cases exports one `Suite`, which gets a place in `SUITES`.

import { selfTestAssembly } from './assembly.ts';
import { selfTestBrowseApi } from './browse-api.ts';
import { selfTestBrowsing } from './browsing.ts';
import { selfTestCitations } from './citations.ts';
import { selfTestClosing } from './closing.ts';
import { selfTestConversation } from './conversation.ts';
import { selfTestDrafts } from './drafts.ts';
import { selfTestEntries } from './entries.ts';
import { selfTestExporting } from './exporting.ts';
import { selfTestImportApi } from './import-api.ts';
import { selfTestKnowledgeApi } from './knowledge-api.ts';
import { selfTestLinks } from './links.ts';
import { selfTestPlanet } from './planet.ts';
import { selfTestSearch } from './search.ts';
import { selfTestStats } from './statistics.ts';
import type { Suite, SuiteContext } from './suite.ts';
import { selfTestTree } from './tree.ts';

/** In the order in which they run. The first failure ends the run. */
export const SUITES: readonly Suite[] = [
  selfTestEntries,
  selfTestTree,
  selfTestDrafts,
  selfTestClosing,
  selfTestBrowsing,
  selfTestLinks,
  selfTestSearch,
  selfTestStats,
  selfTestPlanet,
  selfTestConversation,
  selfTestCitations,
  selfTestExporting,
  selfTestKnowledgeApi,
  selfTestImportApi,
  selfTestBrowseApi,
  selfTestAssembly,
];

export async function runSelfTest({ assert }: SuiteContext): Promise<void> {
  for (const suite of SUITES) await suite({ assert });
}
