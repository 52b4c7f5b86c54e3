import type { CheckProblem } from '../../../common/app-check.ts';
import { normalizeCssTier } from '../manifest-values.ts';
import { lineFinder, MAX_WARNINGS } from './source-search.ts';

/** The control layer, which only the full tier provides. */
const PLATFORM_CLASSES = [
  'btn',
  'btn-ico',
  'field',
  'switch',
  'panel',
  'list-item',
  'li-icon',
  'li-main',
  'li-title',
  'li-sub',
  'li-side',
  'tag',
  'kv',
  'form-row',
  'form-hint',
  'md',
];

const UTILITY_PREFIX = 'va-';

/** A control's class as a whole selector. Restyling Markdown is what apps are expected to do. */
const REDEFINITION = new RegExp(
  `\\.(?<=(?:^|[,{};\`])\\s*\\.)(?:${PLATFORM_CLASSES.filter((name) => name !== 'md').join('|')})(?![\\w-])` +
    '(?=[^,{}\\s]{0,200}\\s*[,{])',
  'gm',
);

/** Words of binding expressions are among them; they do no harm, as only known names are looked up. */
function usedClassNames(source: string): Set<string> {
  return new Set(
    source
      .matchAll(/\bclass\s*=\s*("[^"]*"|'[^']*')/g)
      .flatMap(([, value = '']) => value.match(/[A-Za-z][\w-]*/g) ?? []),
  );
}

function definedClassNames(source: string): Set<string> {
  return new Set(
    source
      .matchAll(/[^{}'"`;]+\{?/g)
      .flatMap(([head]) => (head.endsWith('{') && head.match(/(?<=(?<![\w)\]])\.)[A-Za-z][\w-]*/g)) || []),
  );
}

/** Holds an app's classes against what its style tier provides. `source` is its whole front end. */
export function lintCssTier(source: string, cssTier?: string): CheckProblem[] {
  const tier = normalizeCssTier(cssTier);
  if (tier === 'full') {
    const lineAt = lineFinder(source);
    return source
      .matchAll(REDEFINITION)
      .take(MAX_WARNINGS)
      .map(({ 0: detail, index }): CheckProblem => ({ code: 'LINT_CSS_REDEFINE', line: lineAt(index), detail }))
      .toArray();
  }

  const warn = (code: CheckProblem['code'], names: string[]) =>
    names.slice(0, MAX_WARNINGS).map((name) => ({ code, detail: `.${name}` }));
  const used = usedClassNames(source);
  const defined = definedClassNames(source);
  const unstyled = PLATFORM_CLASSES.filter((name) => used.has(name) && !defined.has(name));
  const utilities = tier === 'none' ? [...used].filter((name) => name.startsWith(UTILITY_PREFIX)) : [];
  return [...warn('LINT_CSS_MISSING_CLASS', unstyled), ...warn('LINT_CSS_NO_UTILS', utilities)];
}
