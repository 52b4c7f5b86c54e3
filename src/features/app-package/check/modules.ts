import { builtinModules } from 'node:module';
import type { CheckProblem } from '../../../common/app-check.ts';
import { DETAIL_MAX, lineFinder } from './source-search.ts';

type Role = 'front' | 'back' | 'shared';

/** `app.js` and `service.js` are entry points, which nobody imports. */
const PKG_IMPORT_ALLOW: Record<Role, readonly string[]> = {
  front: ['app/', 'shared/'],
  back: ['service/', 'shared/'],
  shared: ['shared/'],
};

const NODE_BUILTINS = new Set(builtinModules.map(moduleName));

// The first two match also where no specifier follows, so that no stretch of text is searched twice.
const SPECIFIERS = [
  /^[^\S\n\r\u2028\u2029]*import\s[^'"()=]*(?:['"]([^'"]+)['"])?/gm,
  /^[^\S\n\r\u2028\u2029]*export\b[^;'"{]*(?:(?:\{[^{}]*\}\s*from\s*)?(?<=\bfrom\s*)['"]([^'"]+)['"])?/gm,
  /\b(?:require|import)\s*\(\s*['"]([^'"]+)['"]\s*\)/g,
];
const COMPUTED_REQUIRE = /\brequire\s*\(\s*[^'"\s]/g;

const STARTABLE = [
  /\bexport\s+default(?:\s+[A-Za-z_$]|\s*\()/,
  /\bexport\s+(?:async\s+)?function\s+start\b/,
  /\bexport\s*\{[^{}]*\bstart\b/,
];

function moduleName(spec: string): string {
  return spec.replace(/^node:/, '').split('/', 1)[0] ?? '';
}

function pkgRoleOf(rel: string): Role {
  if (rel === 'service.js' || rel.startsWith('service/')) return 'back';
  return rel.startsWith('shared/') ? 'shared' : 'front';
}

/** Where an import leads within the package; null when the specifier is not relative. */
export function resolvePkgImport(fromRel: string, spec: string): { rel: string } | { escape: true } | null {
  if (!/^\.\.?\//.test(spec)) return null;
  const segments = fromRel.split('/').slice(0, -1);
  for (const segment of spec.split('/')) {
    if (segment === '' || segment === '.') continue;
    if (segment !== '..') segments.push(segment);
    else if (segments.pop() === undefined) return { escape: true };
  }
  return { rel: segments.join('/') };
}

function judgeImport(fromRel: string, spec: string): Pick<CheckProblem, 'code' | 'detail'> | null {
  const role = pkgRoleOf(fromRel);
  const target = resolvePkgImport(fromRel, spec);
  if (!target) {
    if (role === 'back' && NODE_BUILTINS.has(moduleName(spec))) return null;
    return { code: 'EXTERNAL_IMPORT', detail: spec.slice(0, DETAIL_MAX) };
  }
  const rel = 'rel' in target ? target.rel : '';
  if (rel.endsWith('.js') && PKG_IMPORT_ALLOW[role].some((folder) => rel.startsWith(folder))) return null;
  return { code: 'IMPORT_BOUNDARY', detail: `${fromRel} → ${spec}`.slice(0, DETAIL_MAX) };
}

/** The search is textual: comments and strings are read like code. */
export function checkModuleImports(code: string, fromRel = 'app.js'): CheckProblem[] {
  const lineAt = lineFinder(code);
  const problems: CheckProblem[] = [];
  for (const pattern of SPECIFIERS) {
    for (const { 1: spec, index } of code.matchAll(pattern)) {
      const problem = spec && judgeImport(fromRel, spec);
      if (problem) problems.push({ ...problem, line: lineAt(index), file: fromRel });
    }
  }
  for (const { index } of code.matchAll(COMPUTED_REQUIRE)) {
    problems.push({ code: 'EXTERNAL_IMPORT', detail: 'require(…)', line: lineAt(index), file: fromRel });
  }
  return problems;
}

export function checkAppJs(code: string): CheckProblem[] {
  const problems = checkModuleImports(code);
  if (!/export\s+default/.test(code)) problems.push({ code: 'NO_DEFAULT_EXPORT' });
  if (!/\bmount\b/.test(code)) problems.push({ code: 'NO_MOUNT' });
  return problems;
}

/** Whether the service runner would find something to call. */
export function checkServiceJs(code: string): CheckProblem[] {
  return code === '' || STARTABLE.some((entry) => entry.test(code)) ? [] : [{ code: 'SERVICEJS_NO_START' }];
}

/** A service that never opens its channel never becomes ready. */
export function opensServiceChannel(sources: readonly string[]): boolean {
  return sources.some((source) => /\bcreateService\s*\(/.test(source));
}

/** An app may open another app's service. A computed name cannot be judged, and counts as the app's own. */
export function opensOwnService(code: string, appId: string): boolean {
  return code.matchAll(/\bservice\s*\.\s*open\s*\(([^,)]*)/g).some(([, argument = '']) => {
    const named = /^(['"`])([^'"`]*)\1$/.exec(argument.trim());
    return !named || named[2] === appId;
  });
}
