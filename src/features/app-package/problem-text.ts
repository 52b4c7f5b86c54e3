import type { CheckProblem, DescribedProblem } from '../../common/app-check.ts';
import type { Translate } from '../../platform/foundation/i18n/i18n.ts';

/** The broken rule and how to mend it, then where it is broken. */
export function describeProblem({ code, field, file, line, detail }: CheckProblem, t: Translate): string {
  const place = [field && `: ${field}`, file && ` [${file}]`, line && ` (L${line})`, detail && ` — ${detail}`];
  return t(`appCheck.${code}`) + place.filter(Boolean).join('');
}

export function describeProblems(problems: readonly CheckProblem[], t: Translate): string {
  return problems.map((problem) => describeProblem(problem, t)).join('; ');
}

export function localizeProblems(problems: readonly CheckProblem[], t: Translate): DescribedProblem[] {
  return problems.map((problem) => ({ ...problem, text: describeProblem(problem, t) }));
}

/** A refusal for which the check's findings are the reason. */
export class ProblemsError extends Error {
  readonly problems: readonly CheckProblem[];

  constructor(message: string, problems: readonly CheckProblem[]) {
    super(message);
    this.problems = problems;
  }
}

export function problemsOf(error: unknown): readonly CheckProblem[] {
  return error instanceof ProblemsError ? error.problems : [];
}
