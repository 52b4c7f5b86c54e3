/*
 * Runs the static checks on an app's folder and sorts the findings into problems, which make the
 * result not ok, and warnings, which do not. The texts of the core files come in with the options,
 * while the modules in the package's folders are scanned and read here. Each text then goes
 * through the syntax, import and style rules, and front matter, layout and logo are judged beside
 * them. Only the syntax check starts a process, and it blocks until that ends.
 */
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { AppCheckResult, CheckProblem } from '../../common/app-check.ts';
import type { MarketMeta } from '../../common/market.ts';
import type { AppFiles } from './app-files.ts';
import { lintCssTier } from './check/css-tier.ts';
import { lintAppJs } from './check/lint.ts';
import {
  checkAppJs,
  checkModuleImports,
  checkServiceJs,
  opensOwnService,
  opensServiceChannel,
} from './check/modules.ts';
import { nodeSyntaxCheck } from './check/syntax.ts';
import { listPeerApps, validateFrontmatter } from './frontmatter-rules.ts';
import { checkMivoAppLayout, coreFilesIn, type PackageFile, scanAppPackage, sizeProblems } from './layout.ts';
import { normalizeCssTier } from './manifest-values.ts';
import { isSvg } from '../../common/svg.ts';

const APPJS_MAX_BYTES = 10 * 1024 ** 2;
const SERVICEJS_MAX_BYTES = 10 * 1024 ** 2;

/**
 * The texts were read beforehand; an empty `skill`, `appJs` or `serviceJs` is treated as a missing
 * file.
 */
export interface CheckOptions extends Pick<
  AppFiles,
  'dir' | 'skill' | 'frontmatter' | 'appJs' | 'logo' | 'hasLogo' | 'serviceJs'
> {
  /** The user's apps, whose titles and icons are taken. Without it only the built-in ones count. */
  appsDir?: string;
  /** Adds the market's stricter rules. */
  forPublish?: boolean;
  /**
   * When given, its id and version are compared with the front matter even if `forPublish` is off.
   */
  meta?: MarketMeta;
}

/**
 * `file` is relative to the package with forward slashes, which the prefix tests below depend on.
 */
interface Module {
  file: string;
  source: string;
}

/**
 * Any falsy value means no problem, so an empty error message can be passed straight in.
 */
const when = (broken: unknown, problem: CheckProblem): CheckProblem[] => (broken ? [problem] : []);

/**
 * Each call may start a runtime and wait for it, so the time taken grows with the number of
 * modules. Without a runtime the check yields nothing.
 */
function syntaxProblems(source: string, problem: CheckProblem): CheckProblem[] {
  const detail = nodeSyntaxCheck(source);
  return when(detail, { ...problem, detail });
}

/**
 * The size is in UTF-8 bytes, so a Chinese character counts as three. Exactly 10 MB passes; one
 * byte more is reported as `>10240KB`.
 */
function overSize(source: string, max: number, code: CheckProblem['code']): CheckProblem[] {
  return when(Buffer.byteLength(source) > max, { code, detail: `>${max / 1024}KB` });
}

function checkEntries({ appJs, serviceJs, forPublish }: CheckOptions): CheckProblem[] {
  const front: CheckProblem[] = appJs
    ? [
        ...syntaxProblems(appJs, { code: 'SYNTAX' }),
        ...checkAppJs(appJs),
        ...overSize(appJs, APPJS_MAX_BYTES, 'APPJS_TOO_LARGE'),
      ]
    : [{ code: 'APPJS_MISSING' }];
  // An app needs no service, so its absence is no problem here, unlike that of `app.js`.
  if (!serviceJs) return front;
  return [
    ...front,
    ...syntaxProblems(serviceJs, { code: 'SERVICEJS_SYNTAX' }),
    ...checkModuleImports(serviceJs, 'service.js'),
    ...(forPublish ? checkServiceJs(serviceJs) : []),
    ...overSize(serviceJs, SERVICEJS_MAX_BYTES, 'SERVICEJS_TOO_LARGE'),
  ];
}

function readModules(dir: string, files: readonly PackageFile[]): Module[] {
  return files.flatMap(({ rel: file }) => {
    try {
      // Assets may be binary and are not read, though they still count towards the package's size.
      return file.startsWith('assets/') ? [] : [{ file, source: readFileSync(join(dir, file), 'utf8') }];
    } catch {
      // The author is at work, and the file has gone since the scan.
      return [];
    }
  });
}

function checkModule({ file, source }: Module): CheckProblem[] {
  return [...syntaxProblems(source, { code: 'MODULE_SYNTAX', file }), ...checkModuleImports(source, file)];
}

function lintModule({ file, source }: Module): CheckProblem[] {
  if (file.startsWith('service/')) return [];
  // A shared module is meant for both sides, and a service has no page. `window.localStorage`
  // matches, while `typeof window` does not, as no `.`, `[` or `(` follows the word.
  const touchesPage = file.startsWith('shared/') && /\b(?:document|window)\s*[.[(]/.test(source);
  return [
    ...lintAppJs(source).map((warning) => ({ ...warning, file })),
    ...when(touchesPage, { code: 'LINT_SHARED_DOM', file }),
  ];
}

/**
 * An unknown tier gives a warning and is still passed on to the style rules. An absent one gives
 * no such warning. The front end is joined first, so that the rules see it as one text.
 */
function lintStyles(frontEnd: readonly string[], css = ''): CheckProblem[] {
  const tier = css.trim();
  return [
    ...when(tier && tier.toLowerCase() !== normalizeCssTier(tier), {
      code: 'LINT_CSS_VALUE',
      detail: tier.slice(0, 40),
    }),
    ...lintCssTier(frontEnd.join('\n'), tier),
  ];
}

/**
 * A version is compared only when both sides have one. An id is compared even with a missing name,
 * which then counts as different.
 */
function checkMeta({ id, version }: MarketMeta, { name = '', version: declared }: CheckOptions['frontmatter']) {
  return [
    ...when(id && id !== name, { code: 'FM_BAD_NAME', detail: `${id} ≠ ${name}` }),
    ...when(version && declared && version !== declared, {
      code: 'FM_BAD_VERSION',
      detail: `${version} ≠ ${declared}`,
    }),
  ];
}

/** Everything that can be told of an app without running it. It writes nothing into the app's folder. */
export function localCheckApp(options: CheckOptions): AppCheckResult {
  const { dir, skill, frontmatter, appJs, serviceJs, logo, hasLogo, appsDir = '', forPublish = false, meta } = options;
  const dirName = basename(dir);
  const id = frontmatter.name || dirName;
  const scan = scanAppPackage(dir);
  const modules = readModules(dir, scan.files);
  const frontEnd = [appJs, ...modules.filter(({ file }) => file.startsWith('app/')).map(({ source }) => source)];
  // Everything outside `app/` counts as back end, so a channel opened in `shared/` satisfies the
  // pairing rule.
  const backEnd = [serviceJs, ...modules.filter(({ file }) => !file.startsWith('app/')).map(({ source }) => source)];

  // With a service, some back-end source must open a channel; without one, no front-end source may
  // open the app's own service.
  const checkPairing = () =>
    serviceJs
      ? when(!opensServiceChannel(backEnd), { code: 'SERVICEJS_NO_CHANNEL' })
      : when(
          frontEnd.some((source) => opensOwnService(source, id)),
          { code: 'SERVICE_MISSING' },
        );
  // The scan measures the folders alone. If they are too large by themselves, measuring again with
  // the core files would report the same thing twice.
  const sizeReported = scan.problems.some(({ code }) => code === 'PKG_TOO_LARGE');
  const peers = listPeerApps(appsDir, id);

  const problems = [
    ...when(!skill, { code: 'SKILL_MISSING' }),
    ...checkEntries(options),
    ...scan.problems,
    ...(sizeReported ? [] : sizeProblems([...coreFilesIn(dir), ...scan.files])),
    ...(forPublish ? checkMivoAppLayout(dir) : []),
    ...modules.flatMap(checkModule),
    ...(forPublish ? checkPairing() : []),
    ...validateFrontmatter(frontmatter, { dirName, hasLogo, forPublish, metaForPublish: meta, peers }),
    ...(meta ? checkMeta(meta, frontmatter) : []),
    ...when(logo && !isSvg(logo), { code: 'LOGO_NOT_SVG' }),
  ];
  // Warnings from `app.js` carry no file, whereas `lintModule` adds one to those from modules.
  const warnings = [...lintAppJs(appJs), ...modules.flatMap(lintModule), ...lintStyles(frontEnd, frontmatter.css)];
  return { ok: problems.length === 0, problems, warnings, hasService: serviceJs !== '' };
}
