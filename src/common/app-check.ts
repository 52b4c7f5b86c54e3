/** What makes the check of an app fail. */
type ProblemCode =
  | 'SKILL_MISSING'
  | 'SKILL_NOT_APP'
  | 'FM_MISSING'
  | 'FM_BAD_ID'
  | 'FM_RESERVED_PREFIX'
  | 'FM_BAD_NAME'
  | 'FM_BAD_ICON'
  | 'FM_BAD_VERSION'
  | 'SUMMARY_TOO_LONG'
  | 'NAME_CONFLICT_BUILTIN'
  | 'NAME_CONFLICT_TITLE'
  | 'NAME_CONFLICT_ICON'
  | 'LOGO_MISSING'
  | 'LOGO_NOT_SVG'
  | 'APPJS_MISSING'
  | 'APPJS_TOO_LARGE'
  | 'SYNTAX'
  | 'MODULE_SYNTAX'
  | 'NO_DEFAULT_EXPORT'
  | 'NO_MOUNT'
  | 'IMPORT_BOUNDARY'
  | 'EXTERNAL_IMPORT'
  | 'SERVICEJS_SYNTAX'
  | 'SERVICEJS_TOO_LARGE'
  | 'SERVICEJS_NO_START'
  | 'SERVICEJS_NO_CHANNEL'
  | 'SERVICE_MISSING'
  | 'PKG_BAD_FILE'
  | 'PKG_EXTRA_FILE'
  | 'PKG_TOO_LARGE'
  | 'NESTED_SKILL';

/** What the check only advises against, so that apps older than a rule keep working. */
export type WarningCode =
  | 'LINT_FIXED'
  | 'LINT_VIEWPORT_UNIT'
  | 'LINT_TELEPORT_BODY'
  | 'LINT_GLOBAL_LISTENER'
  | 'LINT_LOCALSTORAGE'
  | 'LINT_BG_HARDCODED'
  | 'LINT_OVERLAY_WEAK_BG'
  | 'LINT_VA_PREFIX'
  | 'LINT_LLM_NO_MODEL'
  | 'LINT_MODEL3D_BARE'
  | 'LINT_ERROR_CLASS'
  | 'LINT_SERVICE_JSON_STRING'
  | 'LINT_CSS_REDEFINE'
  | 'LINT_CSS_MISSING_CLASS'
  | 'LINT_CSS_NO_UTILS'
  | 'LINT_CSS_VALUE'
  | 'LINT_SHARED_DOM';

export interface CheckProblem {
  code: ProblemCode | WarningCode;
  /** A key of the front matter. */
  field?: string;
  /** Relative to the package. */
  file?: string;
  line?: number;
  detail?: string;
}

export interface DescribedProblem extends CheckProblem {
  text: string;
}

export interface AppCheckResult {
  /** There are no problems. Warnings don't count. */
  ok: boolean;
  problems: CheckProblem[];
  warnings: CheckProblem[];
  hasService: boolean;
}
