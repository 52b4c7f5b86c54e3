// The self-test runs in the mounted window when the app is verified. All but the cases about that window also run in
// Vitest (`self-test.test.ts`), so that a case is written once. A file of cases exports `Suite`s, which get a place here.

import { selfTestBrowseApi } from './browse-api.ts';
import { selfTestConversationApi } from './conversation.ts';
import { selfTestDocument } from './document.ts';
import { selfTestDrafts } from './drafts.ts';
import { selfTestEditorApi } from './editing.ts';
import { selfTestExport } from './exporting.ts';
import { selfTestGraph } from './graph.ts';
import { selfTestImportApi } from './import-api.ts';
import { selfTestKnowledgeApi } from './knowledge-api.ts';
import { selfTestPlanet } from './planet.ts';
import { selfTestResize } from './resizing.ts';
import { selfTestSearch } from './search.ts';
import { selfTestStats } from './statistics.ts';
import type { Suite, WindowSuite } from './suite.ts';
import { selfTestTree } from './tree.ts';
import { selfTestPlanetApi, selfTestRelatedApi, selfTestSearchApi, selfTestStatsApi } from './views.ts';
import { selfTestWindow } from './window.ts';

/** In the order in which they run. The first failure ends the run. */
export const SUITES: readonly Suite[] = [
  selfTestGraph,
  selfTestPlanet,
  selfTestStats,
  selfTestSearch,
  selfTestTree,
  selfTestDocument,
  selfTestExport,
  selfTestKnowledgeApi,
  selfTestResize,
  selfTestStatsApi,
  selfTestImportApi,
  selfTestPlanetApi,
  selfTestSearchApi,
  selfTestEditorApi,
  selfTestDrafts,
  selfTestConversationApi,
  selfTestRelatedApi,
  selfTestBrowseApi,
];

export const runSelfTest: WindowSuite = async (context) => {
  for (const suite of SUITES) await suite({ assert: context.assert });
  await selfTestWindow(context);
};
