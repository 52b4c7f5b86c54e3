/** In each list a folder may import only the folders before it. */
const towers = [
  [
    'src/common',
    'src/platform/foundation',
    'src/platform/security',
    'src/platform/net',
    'src/platform/llm',
    'src/agent',
    'src/features',
    'src/runtime',
    'src/hosts',
  ],
  ['web/widgets', 'web/office', 'web/core', 'web/services', 'web/chat', 'web/desktop', 'web/shell', 'web/app-kit'],
];

/**
 * Given as `pathNot`, it exempts files ending in `.test.ts` from a rule. Rules without it, such as
 * 'no cycles', hold for tests too.
 */
const TESTS = '\\.test\\.ts$';
/**
 * The group captures the app's folder, which 'office apps stand alone' reads back as `$1` so that
 * an app may import its own files.
 */
const OFFICE_APPS = '^web/office/(wrennal|corvel|dovrin)/';
/** The part of an app that runs in Node. */
const SERVICES = '^apps/[^/]+/(service(/|\\.ts$)|templates/.*service\\.js$)';
/**
 * Has neither `^` nor `src/`, because the rules splice it in behind `src/`: once inside a negative
 * lookahead, once after `^src/`.
 */
const SERVICE_SDK = 'features/app-services/runner/sdk\\.ts$';
const forbid = (name, from, to) => ({ name, severity: 'error', from, to });

/**
 * Gives each folder one rule against the folders listed after it: `src/runtime`, at level 7, may
 * not import `^(src/hosts)/`. The last folder of a list is cut off because nothing stands above
 * it. Imports from one list into the other are not covered here, but by the named rules below.
 */
const upwardImports = towers.flatMap((tower) =>
  tower
    .slice(0, -1)
    .map((folder, level) =>
      forbid(
        `${folder} imports only what is below it`,
        { path: `^${folder}/`, pathNot: TESTS },
        { path: `^(${tower.slice(level + 1).join('|')})/` },
      ),
    ),
);

/**
 * A `$1` in `to` stands for what the group in `from` captured: for a file in `apps/chat/`, 'apps
 * stand alone' excuses only `^apps/chat/`. `tsPreCompilationDeps` keeps type imports in the graph,
 * and the rules with `dependencyTypesNot: ['type-only']` need them there to tell a shared type
 * from shared code.
 */
export default {
  forbidden: [
    ...upwardImports,
    forbid('no cycles', {}, { circular: true }),
    forbid('common code runs anywhere', { path: '^src/common/', pathNot: TESTS }, { dependencyTypes: ['core'] }),
    forbid('the back end knows no front end', { path: '^src/' }, { path: '^(web|apps)/' }),
    forbid(
      'the browser takes only common code from src',
      { path: '^(web|apps)/', pathNot: [TESTS, SERVICES] },
      { path: '^src/(?!common/)' },
    ),
    forbid(
      'the browser has no Node',
      { path: '^(web|apps)/', pathNot: [TESTS, SERVICES] },
      { dependencyTypes: ['core'] },
    ),
    forbid(
      "an app's service takes only common code and the types of its SDK",
      { path: SERVICES, pathNot: TESTS },
      { path: `^(web|src/(?!common/|${SERVICE_SDK}))` },
    ),
    forbid(
      'the SDK is handed to a service, not bundled with it',
      { path: SERVICES, pathNot: TESTS },
      { path: `^src/${SERVICE_SDK}`, dependencyTypesNot: ['type-only'] },
    ),
    forbid(
      "an app's window and its service share types alone",
      { path: '^apps/', pathNot: [TESTS, SERVICES] },
      { path: SERVICES, dependencyTypesNot: ['type-only'] },
    ),
    forbid('the shell knows no app', { path: '^web/' }, { path: '^apps/' }),
    forbid('apps stand alone', { path: '^apps/([^/]+)/' }, { path: '^apps/', pathNot: '^apps/$1/' }),
    forbid(
      'the office pack is reached through its built module',
      { path: '^(web/(?!office/)|apps/)', pathNot: TESTS },
      { path: '^web/office/', dependencyTypesNot: ['type-only'] },
    ),
    forbid('what the office apps share knows none of them', { path: '^web/office/suite/' }, { path: OFFICE_APPS }),
    forbid(
      'office apps stand alone',
      { path: OFFICE_APPS, pathNot: TESTS },
      { path: OFFICE_APPS, pathNot: '^web/office/$1/' },
    ),
    forbid(
      "a feature's sub-folders are private",
      { path: '^src/features/([^/]+)/', pathNot: TESTS },
      { path: '^src/features/[^/]+/[^/]+/', pathNot: '^src/features/$1/' },
    ),
    forbid(
      'features are used through their faces',
      { path: '^src/(runtime|hosts)/', pathNot: TESTS },
      { path: '^src/features/[^/]+/[^/]+/' },
    ),
    forbid(
      'the product needs no test code',
      { path: '^(src|web|apps)/', pathNot: TESTS },
      { path: '^(test|bench|scripts)/' },
    ),
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '/(assets|fixtures|public)/' },
    tsPreCompilationDeps: true,
    skipAnalysisNotInRules: true,
  },
};
