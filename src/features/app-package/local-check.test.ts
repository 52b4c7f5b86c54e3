/*
 * Exercises the app check from its single rules up to whole folders on disk. Tests of single rules
 * pass source text or front matter straight to the function concerned. Tests of the whole check
 * build an app in a temporary folder with `check` and shorten the findings with `brief`. Most
 * comparisons are exact lists, so the order in which problems are reported is part of what is
 * tested.
 */
import { rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Files, soundApp } from '../../../test/support/app-package.ts';
import { tempDir, writeTree } from '../../../test/support/home.ts';
import { parseFrontmatter } from '../../common/frontmatter.ts';
import { createI18n, tEnglish } from '../../platform/foundation/i18n/i18n.ts';
import { patchSkillFrontmatter, readAppFiles } from './app-files.ts';
import { lintCssTier } from './check/css-tier.ts';
import { lintAppJs } from './check/lint.ts';
import { checkModuleImports, checkServiceJs, opensOwnService } from './check/modules.ts';
import { validateFrontmatter } from './frontmatter-rules.ts';
import { isAppPackagePath } from './layout.ts';
import { localCheckApp } from './local-check.ts';
import { describeProblem } from './problem-text.ts';
import { suggestId, suggestName } from './suggestions.ts';

/**
 * The field is preferred to the file, and a problem with neither is shown by its code alone.
 */
const brief = (found: { code: string; field?: string; file?: string }[]) =>
  found.map(({ code, field, file }) => [code, field ?? file].filter(Boolean).join(' '));

/**
 * A second app with the icon 🐙 lies beside the tested one, so that a test can provoke a conflict.
 * `prepare` runs after the files are written and before they are read, which lets it swap files
 * for links.
 */
function check(files: Files, forPublish = false, prepare?: (dir: string) => void) {
  const appsDir = tempDir();
  writeTree(join(appsDir, 'other'), soundApp('other', { icon: '🐙' }));
  const dir = writeTree(join(appsDir, 'notes'), files);
  prepare?.(dir);
  return localCheckApp({ ...readAppFiles(dir), appsDir, forPublish });
}

test('only the fixed layout gives package paths', () => {
  // A bare `app` is refused because a path of one segment must be a core file, and `/app.js`
  // because its first segment is empty.
  const refused = ['', 'README.md', 'app', 'app/', '/app.js', 'app//x.js', 'app/.x.js', 'app/../x.js', 'app/a\\b.js'];
  expect([...refused, `app/${'x'.repeat(509)}`].filter(isAppPackagePath)).toEqual([]);
  // `app/x.txt` passes, since this function judges only the place of a path. The scan of the
  // folder is what refuses files other than `.js` there.
  expect(['SKILL.md', 'assets/img/a.png', 'app/x.txt'].every(isAppPackagePath)).toBe(true);
});

test.each([
  ['app/ui.js', "import x from './x.js';\nexport { u } from '../shared/u.js';", []],
  ['service/a.js', "import fs from 'node:fs/promises';\nconst p = require('path');", []],
  ['app.js', "export const path = './x';\nconst m = import(`./${name}`);", []],
  ['app.js', "\n\n\n\nimport {\n a,\n} from './service/x.js';", ['IMPORT_BOUNDARY 5']],
  ['app.js', "import '../x.js';\nexport * from './app/x.json';", ['IMPORT_BOUNDARY 1', 'IMPORT_BOUNDARY 2']],
  ['shared/a.js', "import('../app/b.js');\nimport fs from 'fs';", ['EXTERNAL_IMPORT 2', 'IMPORT_BOUNDARY 1']],
  ['service.js', "export { x } from 'left-pad';\nrequire(name);", ['EXTERNAL_IMPORT 1', 'EXTERNAL_IMPORT 2']],
])('imports in %s: %j', (file, source, expected) => {
  expect(checkModuleImports(source, file).map(({ code, line }) => `${code} ${line}`)).toEqual(expected);
});

test('a service needs an entry, and a computed service name counts as the own one', () => {
  const entries = ['export default async () => {}', 'export default run', 'export { a, start }', 'export default {}'];
  expect(entries.map((source) => checkServiceJs(source).length)).toEqual([0, 0, 0, 1]);
  // The empty string stands for a call without arguments. Only the literal name of another service
  // is known not to be the app's own.
  const opens = ["'notes'", 'name', '', '"terminal", {}'].map((name) =>
    opensOwnService(`os.service.open(${name})`, 'notes'),
  );
  expect(opens).toEqual([true, true, true, false]);
});

test.each([
  ['LINT_FIXED', 'position : fixed', 'position: sticky'],
  ['LINT_VIEWPORT_UNIT', 'height: calc(99.5vh - 1px)', 'const a100vh = 1'],
  ['LINT_TELEPORT_BODY', '<Teleport to="body">', '<Teleport :to="os.sideTarget">'],
  ['LINT_GLOBAL_LISTENER', 'document.addEventListener ("x")', 'el.addEventListener("x")'],
  ['LINT_LOCALSTORAGE', 'localStorage.x', 'myLocalStorage'],
  ['LINT_BG_HARDCODED', 'background: rgba(0, 0, 0, .1)', 'background: none; box-shadow: 0 0 rgba(0,0,0,.1)'],
  [
    'LINT_OVERLAY_WEAK_BG',
    '.m { background: var(--bg-soft); position: absolute }',
    '.m { background: var(--bg-soft) }',
  ],
  ['LINT_VA_PREFIX', '.va-fill > p { top: 0 }', '<p class="va-fill"> {'],
  ['LINT_LLM_NO_MODEL', 'os.invoke("llm", { prompt })', "os.invoke('llm', { model, prompt })"],
  ['LINT_MODEL3D_BARE', 'm.capability === "model3d"', 'm.capability === "model3d" && m.input'],
  ['LINT_ERROR_CLASS', '.err, .bad { top: 0 }', '.errors { top: 0 } catch (error) {'],
  ['LINT_SERVICE_JSON_STRING', 'JSON.parse(String(data))', 'JSON.parse(decoder.decode(data))'],
])('%s', (code, hit, harmless) => {
  expect(lintAppJs(`\n${hit}`)).toMatchObject([{ code, line: 2 }]);
  // Nine hits give eight warnings, the limit set by `MAX_WARNINGS`.
  expect(lintAppJs(`${hit};\n`.repeat(9))).toHaveLength(8);
  expect(lintAppJs(harmless)).toEqual([]);
});

// The tier `fll` is misspelt and still gets findings, and ` NONE ` shows that spaces and case do
// not matter. `.btn-row` must not be taken for `.btn`.
test.each([
  ['fll', '.btn:hover, .tag.busy { a: b }', ['LINT_CSS_REDEFINE .btn', 'LINT_CSS_REDEFINE .tag']],
  ['full', '.card .btn {} .panel.center .chips {} .md {} .btn-row {}', []],
  [
    'minimal',
    '<a class="btn tag md va-fill"> os.md(x) {; .btn:hover {}',
    ['LINT_CSS_MISSING_CLASS .tag', 'LINT_CSS_MISSING_CLASS .md'],
  ],
  [' NONE ', '<a :class="{ \'va-fill\': on }">', ['LINT_CSS_NO_UTILS .va-fill']],
])('tier %s: %s', (tier, source, expected) => {
  expect(lintCssTier(source, tier).map(({ code, detail }) => `${code} ${detail}`)).toEqual(expected);
});

test('hostile source is searched in linear time', () => {
  // A quadratic search would take minutes for each, and so run into the test's time limit.
  for (const piece of ['import \n', 'export\n', 'export {\n', '.va-a ', '\n', ' ', '.a ', '.err,', ',.btn', '{', '1']) {
    // Depending on the piece, this makes between 300,000 and 2,700,000 characters.
    const source = piece.repeat(300_000);
    expect(checkModuleImports(source)).toEqual([]);
    // None of the pieces contains a default export or a `start`, so the one problem is the missing
    // entry.
    expect(checkServiceJs(source)).toHaveLength(1);
    expect([...lintAppJs(source), ...lintCssTier(source), ...lintCssTier(source, 'none')].length).toBeLessThan(9);
  }
});

// Each row changes a sound front matter. It is validated without options, so folder name, peers
// and publishing rules play no part, yet a version that is given must still be well formed: `1.2`
// is refused.
test.each<[Record<string, string>, string[]]>([
  [{ type: 'skill', title: '', icon: '' }, ['SKILL_NOT_APP', 'FM_MISSING title', 'FM_MISSING icon']],
  [{ name: 'Chat' }, ['FM_BAD_ID name']],
  [{ name: 'mivo.notes' }, ['FM_RESERVED_PREFIX name']],
  [{ name: 'chat', system: 'TRUE' }, []],
  [{ name: 'about', system: 'true' }, ['NAME_CONFLICT_BUILTIN name']],
  [{ icon: 'svg:other.svg', version: '1.2' }, ['FM_BAD_ICON icon', 'FM_BAD_VERSION version']],
  [{ icon: 'SVG:LOGO.SVG', description: 'x'.repeat(201) }, ['LOGO_MISSING', 'SUMMARY_TOO_LONG description']],
])('front matter %j', (changes, expected) => {
  const { meta } = parseFrontmatter(String(soundApp('notes', changes)['SKILL.md']));
  expect(brief(validateFrontmatter(meta))).toEqual(expected);
});

test('the check gathers everything that is wrong with a folder, and keeps warnings apart', () => {
  // The title collides with the built-in `chat` and the icon with the neighbour `other`. Two files
  // must leave no trace: `.DS_Store` is hidden, and `deep.txt` lies in a folder at depth 9, where
  // the walk stops after 8. Were it reached, it would be reported, as it is no `.js` file.
  const { ok, problems, warnings } = check(
    soundApp(
      'notes',
      { title: '对话', icon: '🐙', css: 'tiny' },
      {
        'app.js': 'export default { Error: {',
        'logo.svg': 'png',
        'app/.DS_Store': '',
        'app/1/2/3/4/5/6/7/8/9/deep.txt': '',
        'app/broken.js': 'const = 1',
        'service/readme.md': '',
        'shared/page.js': 'export const size = () => window.localStorage;',
        'assets/SKILL.md': '',
      },
    ),
  );
  expect(ok).toBe(false);
  expect(problems[0]?.detail).toMatch(/^SyntaxError/);
  // The order is that in which `localCheckApp` joins its parts: entries, folders, modules, front
  // matter, logo.
  expect(brief(problems)).toEqual([
    'SYNTAX',
    'NO_MOUNT',
    'PKG_BAD_FILE service/readme.md',
    'NESTED_SKILL assets/SKILL.md',
    'MODULE_SYNTAX app/broken.js',
    'NAME_CONFLICT_TITLE title',
    'NAME_CONFLICT_ICON icon',
    'LOGO_NOT_SVG',
  ]);
  expect(brief(warnings)).toEqual([
    'LINT_LOCALSTORAGE shared/page.js',
    'LINT_SHARED_DOM shared/page.js',
    'LINT_CSS_VALUE',
  ]);
});

test('links are refused at every level', () => {
  const outside = writeTree(tempDir(), { 'secret.svg': '<svg>' });
  const { problems } = check(soundApp('notes', {}, { 'app/a.js': '' }), false, (dir) => {
    symlinkSync(join(outside, 'secret.svg'), join(dir, 'logo.svg'));
    symlinkSync(outside, join(dir, 'assets'));
    // A link cannot be made where a file exists, so the file goes first. It was written only so
    // that the folder `app` exists.
    rmSync(join(dir, 'app/a.js'));
    symlinkSync(outside, join(dir, 'app/a.js'));
  });
  // Core files are looked at before the folders, hence `logo.svg` comes first although the front
  // end's link lies in `app`.
  expect(brief(problems)).toEqual(['PKG_BAD_FILE logo.svg', 'PKG_BAD_FILE app/a.js', 'PKG_BAD_FILE assets']);
});

test('publishing is stricter than the everyday check', () => {
  const files = soundApp('notes', { changelog: '' }, { README: '', 'docs/a': '', 'service.js': 'export default {};' });
  // The same files pass here: stray files, an empty changelog and a service without an entry count
  // only for publishing.
  expect(check(files)).toMatchObject({ ok: true, hasService: true });
  expect(brief(check(files, true).problems)).toEqual([
    'SERVICEJS_NO_START',
    'PKG_EXTRA_FILE README',
    'PKG_EXTRA_FILE docs/',
    'SERVICEJS_NO_CHANNEL',
    'FM_MISSING changelog',
  ]);
  // The front end opens a service under the app's own id, but there is no `service.js` to answer
  // it.
  const opener = soundApp('notes', {}, { 'app/a.js': 'export const open = (os) => os.service.open("notes");' });
  expect(brief(check(opener, true).problems)).toEqual(['SERVICE_MISSING']);
});

test('patched front matter reads back as it was written', () => {
  // These values would be misread if written plainly: quotes, a lone `|`, and a changelog whose
  // `---` and `name:` lines could end the front matter or replace the name.
  const values = { title: '"Quoted"', a: '|', changelog: 'One\n\n---\nname: evil', b: "it's" };
  const text = patchSkillFrontmatter(
    '---\nname: x\nsummary: old\nicon: i\n---\nBody\n\n',
    { ...values, icon: '' },
    { omit: ['summary'] },
  );
  // `icon` is gone because its new value is empty, and `summary` because it was omitted. `name`
  // was not mentioned and stays.
  expect(parseFrontmatter(text)).toEqual({ meta: { name: 'x', ...values }, body: 'Body' });
  expect(text).toMatch(/\n---\n\nBody\n$/);
});

test('a problem is told with its place, in either language', () => {
  const problem = { code: 'FM_MISSING', field: 'category', file: 'app/ui.js', line: 7, detail: 'misc' } as const;
  // The field follows the colon, then come the file in brackets, the line and the detail.
  expect(describeProblem(problem, tEnglish)).toMatch(/^A required .*: category \[app\/ui\.js] \(L7\) — misc$/);
  expect(describeProblem(problem, createI18n('zh-CN').t)).toContain('必填');
});

test('a taken id is counted on, and then drawn at random', () => {
  // The number at the end is replaced, not added to: `notes-3` becomes `notes-4`, not `notes-3-2`.
  expect(suggestId('notes-3', ['notes-2', 'notes-3'])).toBe('notes-4');
  // With 2 to 9 all taken, four random hex digits take the place of the number, so only the
  // pattern can be tested.
  expect(
    suggestId(
      'notes',
      [2, 3, 4, 5, 6, 7, 8, 9].map((n) => `notes-${n}`),
    ),
  ).toMatch(/^notes-[0-9a-f]{4}$/);
  expect(suggestName('Notes', 'en')).toBe('Notes (new)');
});
